/** The buttons at the foot of the screen, or the outcome in their place. */
import { faCheck, faClock, faRotateLeft, faXmark } from '@fortawesome/free-solid-svg-icons'
import type { FootAction, Outcome } from '@/components/base/OutcomeFoot.vue'
import type { Action } from '@/composables/approvals/actions'
import { translate } from '@/utils/i18n'
import type { Decisions } from './decisions'
import type { Foot } from './rights'

/**
 * Buttons and outcome don't exclude each other: a returned request shows both.
 */
interface FootContent {
  actions: FootAction[]
  outcome?: Outcome
}

/** `blocked`: the text key that tells what else waits for a returned request to be handed in again. */
export function footContent(decisions: Decisions, blocked: string): FootContent {
  const t = (key: string) => translate(`approval.${key}`)
  const acting = decisions.acting.value
  // `name` is compared with the action under way, so only the button of that action turns busy.
  // While 'reject' runs, the approve button keeps its plain text.
  const action = (kind: 'main' | 'plain' | 'danger', name: Action, key: string, run: () => unknown) => ({
    kind,
    text: t(key),
    busy: acting === name,
    busyText: translate('common.submitting'),
    run,
  })
  // Handing in again has the same action name after a return as otherwise; just the text differs.
  const submitAgain = (key: string) => action('main', 'resubmit', key, decisions.resubmit)
  // The record type demands an entry for each foot, the empty one included, so a new foot doesn't
  // compile until it is given content here. The entries are functions, so only the chosen one is
  // built.
  const contents: Record<Foot, () => FootContent> = {
    decide: () => ({
      actions: [
        action('main', 'approve', 'approve', decisions.approve),
        {
          ...action('plain', 'return', 'return', decisions.returning.open),
          // The others can be tapped while it is asked where to.
          ...(decisions.returning.isAsking.value && { text: translate('common.loading'), disabled: true }),
        },
        action('danger', 'reject', 'reject', decisions.reject),
      ],
    }),
    // The action name is 'cancel' although the method is `withdraw`; the name has to match what
    // `acting` reports.
    withdraw: () => ({
      actions: [{ ...action('plain', 'cancel', 'cancelApply', decisions.withdraw), icon: faRotateLeft }],
    }),
    waiting: () => ({
      actions: [],
      outcome: { text: t('waitingForApprover'), tone: 'neutral', icon: faClock },
    }),
    done: () => ({
      actions: [],
      outcome: { text: t('operationCompleted'), tone: 'success', icon: faCheck },
    }),
    resubmit: () => ({ actions: [submitAgain('resubmit')] }),
    // The outcome tells what else has to be done first, if `blocked` names a text, and otherwise
    // gives the general hint. The button is offered in both cases.
    revise: () => ({
      actions: [submitAgain('resubmitAfterReturn')],
      outcome: { text: blocked ? translate(blocked) : t('returnedHint'), tone: 'warning' },
    }),
    rejected: () => ({ actions: [], outcome: { text: t('statusRejected'), tone: 'danger', icon: faXmark } }),
    approved: () => ({ actions: [], outcome: { text: t('statusApproved'), tone: 'success', icon: faCheck } }),
    '': () => ({ actions: [] }),
  }
  // Foot and busy state are read at each call, so the result is a snapshot; to follow changes,
  // call it where Vue tracks what is read, as in a computed.
  return contents[decisions.foot.value]()
}
