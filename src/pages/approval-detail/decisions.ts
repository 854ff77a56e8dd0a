/** What the foot of the screen does: decide, take back, hand in again. */
import { computed, ref, shallowRef, watch } from 'vue'
import {
  actionUnderWay,
  approvalOf,
  approve,
  reject,
  resubmit,
  sendBack,
  submitAnew,
  withdraw,
  type Approval,
} from '@/composables/approvals/actions'
import { forgetComment } from '@/composables/approvals/comments'
import { confirm, openQuestion } from '@/composables/asking/confirm'
import { useBusy } from '@/composables/screen/busy'
import { backOr } from '@/composables/screen/leave'
import { useBus } from '@/platform/bus'
import { useDraft } from '@/composables/writing/drafts'
import { settleNotices } from '@/notices/settled'
import { routePath, type Page } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { currentReader, mayDecide } from '@/records/approvals'
import { getReturnTargets } from '@/utils/api'
import { labelled, translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { switchToMainTab } from '@/utils/main-tab'
import { failureText, isRefusal, statusOf } from '@/utils/server/failure'
import { formatTime } from '@/utils/text/format'
import { approvalStatus } from '@/vocabulary/approval-status'
import { serverText } from '@/vocabulary/server-texts'
import { mayHandInAgain } from './business'
import type { ShownRecord } from './record'
import { footOf, type Foot } from './rights'

interface Target {
  value: string
  label: string
  level: number
  hint: string
}

interface CommentDraft {
  record_id: string
  action: 'approve' | 'reject'
  comments: string
  business_title: string
  business_type: string
  saved_at: string
}

/**
 * The foots that offer a button. After a refusal, `lookAgain` leaves the open question alone only
 * if the foot is unchanged and in this list; with 'waiting' or 'done' there is nothing left to
 * ask.
 */
const canAct: Foot[] = ['decide', 'withdraw', 'resubmit', 'revise']

export const leave = () => backOr(() => switchToMainTab(routePath('approval')))

export function useDecisions(page: Page, shown: ShownRecord) {
  /** Maybe begun on the same record before, or in a batch. */
  const acting = computed(() => actionUnderWay(shown.id))
  // Once true it stays true for this screen. It goes into `footOf` and silences the watch below,
  // which then neither opens nor forgets a draft.
  const isDone = ref(false)
  // The event counts only while an action on this record is under way and its id is among those
  // sent.
  useBus('approvals-acted', (ids) => {
    if (acting.value && ids.includes(shown.id)) isDone.value = true
  })
  // One text for each decision, so that what was typed for a rejection doesn't turn up as the
  // comment of an approval.
  const comments = { approve: ref(''), reject: ref('') }
  const note = ref('')

  // A comment is kept from when it is sent until the server has answered.
  let kept: 'approve' | 'reject' = 'approve'
  // `read` and `isStarted` both look at the comment that `kept` points to. So `kept` has to be set
  // before `draft.keep` is called, or the other decision's text is stored.
  const draft = useDraft<CommentDraft>({
    type: 'approval',
    typing: false,
    read: () => ({
      record_id: shown.id,
      action: kept,
      comments: comments[kept].value,
      business_title: shown.record.value?.business_title ?? '',
      business_type: shown.record.value?.business_type ?? '',
      saved_at: new Date().toISOString(),
    }),
    isStarted: () => Boolean(comments[kept].value.trim()),
    // Stored data with an unknown action is ignored. Otherwise `kept` moves along with the text,
    // so that the draft and the field it was restored into belong together.
    show(data) {
      if (data.action !== 'approve' && data.action !== 'reject') return
      kept = data.action
      comments[kept].value = data.comments
      toast(`${t('approval.draftRestored')} (${formatTime(data.saved_at, 'minute')})`, { duration: 3000 })
    },
  })
  const foot = computed(() =>
    shown.record.value
      ? footOf(shown.record.value, currentReader(), isDone.value, shown.isFollowed.value)
      : '',
  )
  // The one opening of the draft. `keepComment` waits for it before it sets `kept`, as a restore
  // still running could point `kept` to the other decision.
  let opening: Promise<unknown> | undefined
  const mayAct = () => shown.record.value && mayDecide(shown.record.value, currentReader())
  // Three answers are told apart: undefined while something is under way, done or not loaded yet
  // does nothing; true opens the draft, once only thanks to `??=`; a strict false forgets the
  // stored comment. A loose test would forget it before the record has arrived.
  watch(
    () => (acting.value || isDone.value ? undefined : mayAct()),
    (may) => {
      if (may) opening ??= draft.open(shown.id)
      else if (may === false) void forgetComment(shown.id)
    },
  )

  /** Whoever has left the screen hears which request it is about. */
  const tell = (text: string, options = {}) => {
    const title = page.isTop() ? '' : serverText(shown.record.value?.business_title)
    toast(title ? labelled(title, text) : text, options)
  }

  /** Stored while it is sent: the app may be closed before an answer comes. An earlier one stays if there is none. */
  const keepComment = async (decision?: 'approve' | 'reject') => {
    // Actions without a comment of their own, such as withdrawing, pass no decision and store
    // nothing; neither does a comment of blanks.
    if (!decision || !comments[decision].value.trim()) return false
    await opening
    kept = decision
    return draft.keep()
  }

  /** A colleague may have been faster: then nothing is left to confirm. */
  async function lookAgain() {
    // Another screen's question is none of this one's business.
    const [asked, offered] = [page.isTop() ? openQuestion.value : null, foot.value]
    // `foot` is computed from the record, so it may differ after this. If 'decide' was offered and
    // is now 'rejected', the return sheet and the question are closed; if it is still 'decide',
    // both stay.
    await shown.renew()
    // It may have been read since the question was opened.
    if (foot.value === offered && canAct.includes(offered)) return
    isReturning.value = false
    // Only the question that was open before the reload is answered. One opened meanwhile is a
    // different object and stays.
    if (asked && openQuestion.value === asked) void asked.answer(false)
  }

  // Runs one action and turns its outcome into true or false, so the questions can use it as the
  // result of `run`. A failure of `work` is logged and told here and not thrown on.
  async function act(
    work: (approval: Approval) => Promise<unknown>,
    texts: { done: string; failed: string; draft?: 'approve' | 'reject' },
  ): Promise<boolean> {
    // It may have gone from below its question: the server tells why.
    const approval = approvalOf(shown.id, shown.record.value ?? {})
    // Started before the request but not awaited, so that storing doesn't hold up the sending.
    // Both ways out below wait for it where they need its result.
    const keeping = keepComment(texts.draft)
    try {
      await work(approval)
    } catch (error) {
      writeLog('error', 'pages/approval-detail', '[Approval]', texts.failed, error)
      const status = statusOf(error)
      // The message depends on whether the comment was really stored: only then, and only if the
      // error carries no status, is it said that a draft was saved.
      const isKept = await keeping
      tell(
        isKept && status === undefined
          ? t('approval.offlineDraftSaved')
          : failureText(error, t(texts.failed)),
        { duration: 3000 },
      )
      // The server has answered with a refusal, so the stored comment is of no more use and the
      // record is read again. After other failures the draft stays for another try.
      if (isRefusal(status)) {
        if (isKept) void draft.drop()
        void lookAgain()
      }
      return false
    }
    tell(t(texts.done), { icon: 'success' })
    // Dropped only once the storing has ended; otherwise a late write would leave the draft of a
    // decision already made.
    void keeping.then(draft.drop)
    void settleNotices([approval])
    return true
  }

  // Hands its argument back, so that a question can return it as its own result while the leaving
  // is only scheduled.
  const leaveSoon = (isLeaving: boolean) => {
    if (isLeaving) page.later(350, leave)
    return isLeaving
  }

  // A key with a dot is taken whole, others belong to the approval texts: 'common.confirm' stays
  // as it is, 'confirmReject' becomes 'approval.confirmReject'.
  const texts = (title: string, message: string, ok: string) => ({
    title: t(`approval.${title}`),
    message: t(`approval.${message}`),
    ok: ok.includes('.') ? t(ok) : t(`approval.${ok}`),
    busyText: t('common.submitting'),
    leaveAtOnce: true,
  })

  const ways = {
    approve: () =>
      confirm({
        ...texts('approveTitle', 'approveConfirm', 'confirmApprove'),
        input: { placeholder: t('approval.commentsPlaceholder'), text: comments.approve },
        // The text is read from the ref when `run` is called, not when the question opens, so what
        // stands in the field at that moment is sent.
        run: () =>
          act((approval) => approve(approval, comments.approve.value), {
            done: 'approval.approveSuccess',
            failed: 'approval.approveFailed',
            draft: 'approve',
          }),
      }),
    reject: () =>
      confirm({
        ...texts('rejectTitle', 'rejectConfirm', 'confirmReject'),
        danger: true,
        input: { placeholder: t('approval.rejectReasonPlaceholder'), required: true, text: comments.reject },
        run: () =>
          act((approval) => reject(approval, comments.reject.value), {
            done: 'approval.rejectSuccess',
            failed: 'approval.rejectFailed',
            draft: 'reject',
          }),
      }),
    withdraw: () =>
      confirm({
        ...texts('cancelApplyTitle', 'cancelApplyConfirm', 'common.confirm'),
        run: () => act(withdraw, { done: 'approval.cancelSuccess', failed: 'approval.cancelFailed' }),
      }),
    async resubmit() {
      if (!(await mayHandInAgain(shown.type.value, shown.record.value?.business_id ?? ''))) return false
      // Read once, before the question opens. Its texts, its input and the call made in `run` then
      // agree, even if the record is renewed in between.
      const isReturned = approvalStatus.is(shown.record.value?.status, 'returned_to_submitter')
      return confirm({
        ...texts(
          'resubmitTitle',
          isReturned ? 'resubmitReturnedConfirm' : 'resubmitConfirm',
          'confirmResubmit',
        ),
        input: isReturned
          ? { placeholder: t('approval.resubmitPlaceholder'), max: 200, text: note }
          : undefined,
        run: async () =>
          leaveSoon(
            await act(
              (approval) => {
                // A returned request is handed in again with the note. Any other is submitted anew
                // from its business data, where a missing title is made from the id: 'A1' gives
                // '审批: A1'.
                if (isReturned) return resubmit(approval, note.value)
                const { business } = approval
                const title = business.title || `审批: ${business.id}`
                return submitAnew({ ...business, title }, approval)
              },
              { done: 'approval.resubmitSuccess', failed: 'approval.resubmitFailed' },
            ),
          ),
      })
    },
  }

  // Sending back: first it is asked where to.
  const targets = shallowRef<Target[]>([])
  const target = ref('')
  const reason = ref('')
  const isReturning = ref(false)
  const asking = useBusy()

  /** Keeps nobody from deciding otherwise, and doesn't interrupt whoever has gone on meanwhile. */
  const askWhereTo = async () => {
    // Asked again after the wait for the server, since by then another page may be on top, a
    // question open, an action begun or the foot changed. In each case the answer is discarded.
    const isWanted = () => page.isTop() && !openQuestion.value && !acting.value && foot.value === 'decide'
    try {
      const reply = await getReturnTargets(shown.id)
      const found = Array.isArray(reply?.targets) ? reply.targets : []
      if (!isWanted()) return
      if (!found.length) return toast(t('approval.noReturnTargets'))
      targets.value = found.map(({ value, label, node_level }) => {
        // What is no number counts as 0. A level of '2' gives 2 and the hint for a node; null
        // gives 0 and the hint for the submitter. The hint also stands in for an empty label.
        const level = Number(node_level) || 0
        const hint =
          level > 0 ? t('approval.returnTargetNode', { level }) : t('approval.returnTargetSubmitter')
        return { value, label: serverText(label) || hint, level, hint }
      })
      // Whoever had closed the question goes on where they were.
      if (!targets.value.some(({ value }) => value === target.value)) target.value = targets.value[0]!.value
      isReturning.value = true
    } catch (error) {
      writeLog('error', 'pages/approval-detail', '[Return]', error)
      if (isWanted()) toast(failureText(error, t('approval.returnFailed')))
    }
  }
  async function sendReturn(): Promise<boolean> {
    // Looked up in the present list, so an empty or outdated choice sends nothing and keeps the
    // sheet open.
    const chosen = targets.value.find(({ value }) => value === target.value)
    if (!chosen) {
      toast(t('approval.returnTargetRequired'))
      return false
    }
    const done = await act((approval) => sendBack(approval, chosen, reason.value.trim()), {
      done: 'approval.returnSuccess',
      failed: 'approval.returnFailed',
    })
    // After a failure the sheet stays open with target and reason, unless `lookAgain` finds that
    // the foot has changed and closes it.
    if (done) isReturning.value = false
    return leaveSoon(done)
  }

  return {
    foot,
    acting,
    ...ways,
    returning: {
      isOpen: isReturning,
      isAsking: asking.busy,
      targets,
      target,
      reason,
      open: () => asking.run(askWhereTo),
      send: sendReturn,
    },
  }
}
export type Decisions = ReturnType<typeof useDecisions>
