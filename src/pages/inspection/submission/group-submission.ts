/** Hands in all orders of a group at once, after the server has looked at each of them. */
import { computed, ref, watch } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { confirm } from '@/composables/asking/confirm'
import { system } from '@/platform/device/system'
import { completeGroupChecklist, getWorkOrder, type GroupCompletion } from '@/utils/api'
import { failureText, isRefusal, statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { outOf } from '@/utils/text/counted'
import { showSizedToast } from '@/utils/text/sized-toast'
import { soon } from '@/utils/within'
import type { InspectionCore } from '../screen'
import { forgetOrder, loadDraft } from '../saving/draft-store'
import { tellSubmittedElsewhere } from '../saving/telling'
import {
  getBatchEquipmentName,
  hoursCarrier,
  isBatchWorkOrderDone,
  isBatchWorkOrderServerDone,
  type Child,
} from '../group/child'
import { keepCopies } from '../group/loading'
import { meetRefusal } from '../opened'
import { isFinishedOrder } from '../order'
import { missingIn } from '../checklist/completeness'
import type { ChecklistItem } from '../checklist/item'
import { log } from '../log'
import { formatGroupSubmitError } from './group-errors'
import { askHours, otherHours } from './hours'
import { untilSent } from './submission'
import { itemsWithRefusedPhotos, refusedPhotoText } from '../checklist/refused-photos'

interface Result {
  work_order_id?: string
  success?: boolean
  errors?: unknown
  error_message?: unknown
  error?: unknown
}

type Reply = Awaited<ReturnType<typeof completeGroupChecklist>>

const accepted = (id: string): Result => ({ work_order_id: id, success: true })

/** One that refuses the group as a whole has a reason all the same. */
const resultsOf = (reply: Reply): Result[] =>
  reply?.results?.length
    ? reply.results
    : [{ success: false, error: reply?.message || t('inspection.groupSubmitFail') }]

const entryOf = (child: Child, hours?: number): NonNullable<GroupCompletion['work_orders']>[number] =>
  child.na && !isBatchWorkOrderServerDone(child.record)
    ? { work_order_id: child.id, na_skip: true, na_reason: child.na }
    : { work_order_id: child.id, actual_hours: hours }

export function useGroupSubmission({ wanted, group, settle, find, current }: InspectionCore) {
  const { run } = useBusy()
  const submitting = ref(false)
  /** Orders whose answers the server has by now. */
  const settled = ref(0)
  /** It has got the hours: who tries again for the rest of the group doesn't book them once more. */
  let booked: Child | undefined
  const nameOf = (id?: string) => {
    const child = group.children.find((each) => each.id === id)
    return child ? getBatchEquipmentName(child.record) : (id ?? '')
  }

  /** Each on its own line; true when the user wants to try again. */
  async function showResults(results: readonly Result[]): Promise<boolean> {
    // Below forty that were taken, nobody would look for the one that wasn't.
    const sorted = results.toSorted((one, other) => Number(one.success ?? 0) - Number(other.success ?? 0))
    const lines = sorted.map(({ work_order_id, success, errors, error_message, error }) => {
      const said = Array.isArray(errors) && errors.length ? errors : (error_message ?? error)
      const reason = success ? '' : formatGroupSubmitError(said)
      return [`${success ? '✓' : '✗'} ${nameOf(work_order_id)}`.trim(), reason].filter(Boolean).join('\n')
    })
    const answer = await confirm({
      title: t('inspection.groupResultTitle'),
      message: lines.join('\n'),
      ok: t('inspection.retryFailed'),
      cancel: t('common.close'),
    })
    return answer !== false
  }

  async function refusedPhotosOf(id: string): Promise<string[]> {
    const open = find(id)
    if (open?.state.items.length) return itemsWithRefusedPhotos(open.state.items)
    const stored = await loadDraft(id, current.value!.owner)
    return itemsWithRefusedPhotos((stored?.draft.checklist ?? []) as ChecklistItem[])
  }

  /** Every answer of the group has to be on the server before it looks. */
  async function sendAll(): Promise<Result | null> {
    const marked = group.children.filter(({ na }) => na)
    // One that turns out to be cancelled leaves the group on the way.
    for (const [at, { id, record, na }] of group.children.slice().entries()) {
      settled.value = at
      // Dispatched ones count as done, and may have been filled in all the same.
      if (isFinishedOrder(record)) continue
      const problem = { work_order_id: id, success: false, error: t('inspection.groupCurrentDraftMissing') }
      try {
        const open = find(id)
        // One after the other: the first that doesn't arrive ends it.
        const sent = await (open ? untilSent(open.state.items, settle(id)) : settle(id))
        // Somebody may have got there, or have completed it.
        if (na || sent === 'late') await group.loadAgain(id)
        if (sent !== 'waiting') continue
        const refused = await refusedPhotosOf(id)
        return refused.length ? { ...problem, errors: refused.map(refusedPhotoText) } : problem
      } catch (error) {
        log('draft not sent:', id, error)
        if (statusOf(error) === 401) throw error
        // Somebody may have completed the order meanwhile: the next try then goes on without it.
        if (await meetRefusal(id, current.value!.owner, error)) await group.loadAgain(id).catch(() => {})
        return { ...problem, error: failureText(error, problem.error) }
      }
    }
    const open = group.children.find((child) => !isBatchWorkOrderDone(child))
    if (!open) return null
    // A limit was lowered since, or a colleague has got to one that is marked here and isn't through yet.
    const items = marked.includes(open) ? [] : (find(open.id)?.state.items ?? [])
    const errors = missingIn(items, { optional: true }).map(({ reason }) => reason)
    return { work_order_id: open.id, success: false, errors, error: t('inspection.openElsewhere') }
  }

  async function accept(id: string): Promise<void> {
    const child = group.children.find((each) => each.id === id)
    const inspection = find(id)
    if (child) {
      const record = { ...child.record, work_order_id: id, is_completed: true }
      Object.assign(child, { complete: true, record })
      // So that the group is submitted also where no network tells it.
      void keepCopies([record])
    }
    if (inspection) await inspection.accepted()
    else if (current.value) await forgetOrder(id, current.value.owner)
  }

  /** Without a reply some may have been completed all the same. */
  async function lookAgain(error: unknown): Promise<string[]> {
    if (isRefusal(statusOf(error))) return []
    const open = group.children.filter((child) => !isFinishedOrder(child.record))
    const done = await Promise.all(
      open.map(({ id }) => soon(getWorkOrder(id)).then((order) => isFinishedOrder(order ?? null) && id)),
    )
    return done.filter((id) => id !== false)
  }

  /** What is still on the phone then has never got into its order: a colleague was faster. */
  async function tellSubmitted(hours: number | undefined, reply?: Reply): Promise<void> {
    const { succeeded = group.done.value, total = group.children.length } = reply ?? {}
    const left = await Promise.all(group.children.map(({ id }) => loadDraft(id, current.value!.owner)))
    if (left.some((stored) => stored?.synced === false)) {
      tellSubmittedElsewhere()
      return
    }
    const tell = (more = '') =>
      showSizedToast({ title: t('inspection.groupSubmitOk', { succeeded, total }) + more, icon: 'success' })
    tell()
    if (hours === undefined || !booked) return
    // Nobody waits for that.
    void soon(getWorkOrder(booked.id)).then((order) => {
      const more = otherHours(order, hours)
      if (more) tell(more)
    })
  }

  /** Answers what there is to show; null when all went well, or was told. */
  async function submit(hours: number | undefined): Promise<readonly Result[] | null> {
    const unsent = await sendAll()
    if (unsent) return [unsent]
    const carrier = isFinishedOrder(booked?.record ?? null) ? booked : hoursCarrier(group.children)
    const work_orders = group.children.map((child) => entryOf(child, child === carrier ? hours : undefined))
    const trial = await completeGroupChecklist(wanted.groupId, { work_orders, validate_only: true })
    // Nothing is submitted yet: only what is refused counts.
    if (trial?.success === false)
      return resultsOf({ ...trial, results: trial.results?.filter(({ success }) => !success) })
    const before = group.children.filter((child) => !isFinishedOrder(child.record)).map(({ id }) => id)
    let results: Result[]
    let reply: Reply | undefined
    if (hours !== undefined) booked = carrier
    try {
      reply = await completeGroupChecklist(wanted.groupId, { work_orders, validate_only: false })
      results = reply?.success === true && !reply.results?.length ? before.map(accepted) : resultsOf(reply)
    } catch (error) {
      const done = await lookAgain(error)
      if (!done.length) throw error
      const problem = failureText(error, t('inspection.groupSubmitFail'))
      results = before.map((id) => ({ ...accepted(id), success: done.includes(id), error: problem }))
    }
    const taken = results.filter((one) => one.success)
    // What never got into an order that was completed before stays on the phone.
    const ids = taken.map((one) => String(one.work_order_id)).filter((id) => before.includes(id))
    await Promise.all(ids.map(accept))
    const isWhole = reply ? reply.success === true : taken.length === results.length
    if (!isWhole) return results
    await tellSubmitted(hours, reply)
    return null
  }

  /** What is entered now would not go with the group, also in an order that is opened meanwhile. */
  function lock(): void {
    for (const { id } of group.children) {
      const inspection = find(id)
      if (inspection) inspection.state.submitting = submitting.value
    }
  }
  watch(current, () => submitting.value && lock(), { flush: 'sync' })

  /** The screen that has begun it was left in the middle: this one learns from the server how it went. */
  watch(
    () => !submitting.value && current.value?.state.submitting,
    (isElsewhere, wasElsewhere) => {
      if (isElsewhere || !wasElsewhere) return
      const open = group.children.filter(({ record }) => !isFinishedOrder(record))
      for (const { id } of open) void group.loadAgain(id).catch(() => {})
    },
  )

  async function once(): Promise<boolean> {
    if (!group.canSubmit.value) return false
    if (!wanted.groupId) {
      showSizedToast(t('inspection.groupIdMissing'))
      return false
    }
    if (!system.online()) {
      showSizedToast(t('inspection.groupNeedOnline'))
      return false
    }
    const hint = hoursCarrier(group.children) && t('inspection.groupActualHoursHint')
    const answer = await askHours({ message: t('inspection.groupSubmitConfirm'), hint })
    if (!answer) return false
    submitting.value = true
    lock()
    let results: readonly Result[] | null = null
    try {
      results = await submit(answer.hours)
    } catch (error) {
      writeLog('error', 'pages/inspection', '[Inspection] group not submitted:', error)
      // The sign-in screen says that the session has ended.
      const told = failureText(error, t('inspection.groupSubmitFail'), { status: { 401: '' } })
      if (told) showSizedToast(told)
    } finally {
      submitting.value = false
      lock()
    }
    return results ? showResults(results) : false
  }

  return {
    /** Also when a screen that was left in the middle has begun it. */
    submitting: computed(() => submitting.value || Boolean(current.value?.state.submitting)),
    busyText: computed(() =>
      outOf(t('inspection.submittingGroup'), settled.value, submitting.value ? group.children.length : 0),
    ),
    submitGroup: () =>
      run(async () => {
        while (await once());
      }),
  }
}
