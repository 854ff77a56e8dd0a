/** Many approvals decided at once, with one comment for all. */
import { onScopeDispose, ref, shallowRef } from 'vue'
import { approvalOf, type Approval } from '@/composables/approvals/actions'
import { recordIdOf } from '@/composables/approvals/approvals'
import { decideAll, type BatchOutcome, type Decision } from '@/composables/approvals/batch'
import { confirm } from '@/composables/asking/confirm'
import { useBusy } from '@/composables/screen/busy'
import { useTicks } from '@/composables/screen/ticks'
import { settleNotices } from '@/notices/settled'
import { toast } from '@/platform/messages/toast'
import type { ApprovalRecord } from '@/types'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { failureText, isRefusal, statusOf } from '@/utils/server/failure'

/**
 * Keys, not texts: they are translated when the question opens, in the language of that moment.
 */
const texts = {
  approve: { title: 'approval.batch.approveN', comment: 'approval.batch.commentsOptional' },
  reject: { title: 'approval.batch.rejectN', comment: 'approval.batch.rejectReasonRequired' },
} as const

/**
 * `ask` opens the question, its answer goes through `run` to `send`, and what `send` returns tells
 * the question whether it is settled. False leaves it open with comment and ticks as they were.
 */
export function useBatch(rows: () => readonly ApprovalRecord[]) {
  // Once the screen is gone nobody can read `result`, so `tell` puts a partial outcome in a toast
  // instead.
  let isOver = false
  onScopeDispose(() => (isOver = true))
  const isOn = ref(false)
  // A row without an id can't be named to the server, so it can't be ticked.
  const ticks = useTicks(() => rows().filter((row) => recordIdOf(row)), recordIdOf)
  const { busy, run } = useBusy()
  /** What the server has refused, to be read through. */
  const result = shallowRef<BatchOutcome | null>(null)

  /** Counts how often it was begun. */
  let round = 0
  /** Outlive a question that a stray tap has closed, until another one is about none of the same requests. */
  const typed = { approve: ref(''), reject: ref('') }
  // What the last question of each decision was about.
  const asked: Record<Decision, readonly string[]> = { approve: [], reject: [] }
  function begin() {
    round += 1
    typed.approve.value = typed.reject.value = ''
    isOn.value = true
  }
  function end() {
    isOn.value = false
    ticks.none()
  }

  function tell(outcome: BatchOutcome) {
    const { succeeded, failed } = outcome
    if (!failed) toast(translate('approval.batch.resultAllSuccess', { n: succeeded }), { icon: 'success' })
    else if (isOver) toast(translate('approval.batch.resultPartial', { ok: succeeded, fail: failed }))
    else result.value = outcome
  }

  async function send(
    decision: Decision,
    approvals: readonly Approval[],
    comments: string,
  ): Promise<boolean> {
    // Compared after the reply: if `begin` has run meanwhile, the ticks belong to a new round and
    // are left alone.
    const own = round
    try {
      const outcome = await decideAll(decision, approvals, comments)
      tell(outcome)
      // Not awaited, so the question needn't wait for the notices.
      void settleNotices(outcome.decided)
    } catch (error) {
      writeLog('error', 'pages/approval', '[Approval] batch', error)
      const fallback = translate('approval.batch.submitFailed')
      toast(failureText(error, fallback, { server: isRefusal(statusOf(error)) }))
      return false
    }
    // Whoever didn't wait may have begun anew, or ticked others meanwhile.
    if (own !== round) return true
    // Built from the ids that were sent, since the rows themselves may have left the list by now.
    const answered = approvals.map(({ recordId }) => ({ record_id: recordId }))
    // Only ticked ones are toggled, as a toggle would tick the others. If R1 and R2 were sent and
    // R3 was ticked since, R3 remains and the mode stays on.
    answered.filter(ticks.isTicked).forEach(ticks.toggle)
    if (!ticks.count) end()
    return true
  }

  return {
    isOn,
    ticks,
    busy,
    result,
    end,
    toggle: () => (isOn.value ? end() : begin()),
    async ask(decision: Decision) {
      const shown = new Map(rows().map((row) => [recordIdOf(row), row]))
      // The `!` holds only as long as each ticked id belongs to a current row.
      const approvals = ticks.ids.map((id) => approvalOf(id, shown.get(id)!))
      if (!approvals.length) return toast(translate('approval.batch.noSelection'))
      // Has to come before `asked` is replaced, or the ids would match themselves. After a
      // question about R1, ticking R1 and R2 keeps the text, while R3 alone clears it.
      if (!ticks.ids.some((id) => asked[decision].includes(id))) typed[decision].value = ''
      asked[decision] = ticks.ids
      const { title, comment } = texts[decision]
      await confirm({
        title: translate(title),
        message: translate('approval.batch.selectedCount', { n: approvals.length }),
        ok: translate('approval.batch.confirm'),
        busyText: translate('common.loading'),
        danger: decision === 'reject',
        leaveAtOnce: true,
        input: {
          placeholder: translate(comment),
          required: decision === 'reject' && translate(comment),
          max: 200,
          text: typed[decision],
        },
        // When `run` gives nothing back, the question takes it as not done.
        run: async (given) => (await run(() => send(decision, approvals, given))) ?? false,
      })
    },
  }
}
