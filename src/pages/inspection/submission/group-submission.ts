/** Hands in all orders of a group at once, after the server has looked at each of them. */
import { ref } from 'vue'
import { useBusy } from '@/composables/busy'
import { confirm } from '@/composables/confirm'
import { system } from '@/platform/system'
import { completeGroupChecklist, getWorkOrder, type GroupCompletion } from '@/utils/api'
import { failureText, statusOf } from '@/utils/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { touch } from '@/utils/markers'
import { isRefusal } from '@/utils/offline-replay'
import { showSizedToast } from '@/utils/sized-toast'
import type { InspectionCore } from '../core'
import { forgetOrder } from '../drafts/draft-store'
import { getBatchEquipmentName, hoursCarrier, isBatchWorkOrderServerDone, type Child } from '../group/child'
import { isFinishedOrder } from '../inspection'
import { formatGroupSubmitError } from './group-errors'
import { askHours } from './hours'
import { itemsWithRefusedPhotos, refusedPhotoText } from './refused-photos'

interface Result {
  work_order_id?: string
  success?: boolean
  errors?: unknown
  error_message?: unknown
  error?: unknown
}

function entries(children: readonly Child[], hours?: number): NonNullable<GroupCompletion['work_orders']> {
  const carrier = hours === undefined ? undefined : hoursCarrier(children)
  return children.map((child) =>
    child.na && !isBatchWorkOrderServerDone(child.record)
      ? { work_order_id: child.id, na_skip: true, na_reason: child.na }
      : { work_order_id: child.id, ...(child === carrier && { actual_hours: hours }) },
  )
}

export function useGroupSubmission({ wanted, group, sendUnsent, find, current }: InspectionCore) {
  const { run } = useBusy()
  const submitting = ref(false)
  const nameOf = (id?: string) => {
    const child = group.children.find((each) => each.id === id)
    return child ? getBatchEquipmentName(child.record) : (id ?? '')
  }

  /** Each on its own line; true when the user wants to try again. */
  async function showResults(results: readonly Result[]): Promise<boolean> {
    const lines = results.map(({ work_order_id, success, errors, error_message, error }) => {
      const said = Array.isArray(errors) && errors.length ? errors : (error_message ?? error)
      const reason = success ? '' : formatGroupSubmitError(said)
      return [`${success ? '✓' : '✗'} ${nameOf(work_order_id)}`, reason].filter(Boolean).join('\n')
    })
    const answer = await confirm({
      title: t('inspection.groupResultTitle'),
      message: lines.join('\n'),
      ok: t('inspection.retryFailed'),
      cancel: t('common.close'),
    })
    return answer !== false
  }

  /** Every answer of the group has to be on the server before it looks. */
  async function sendAll(): Promise<Result | null> {
    for (const { id, record, na } of group.children) {
      if (na || isBatchWorkOrderServerDone(record)) continue
      const problem = { work_order_id: id, success: false, error: t('inspection.groupCurrentDraftMissing') }
      try {
        // One after the other: the first that doesn't arrive ends it.
        // oxlint-disable-next-line no-await-in-loop
        if ((await sendUnsent(id)) !== 'waiting') continue
        const refused = itemsWithRefusedPhotos(find(id)?.state.items ?? [])
        return refused.length ? { ...problem, errors: refused.map(refusedPhotoText) } : problem
      } catch (error) {
        writeLog('warn', 'pages/inspection', '[Inspection] draft not sent:', id, error)
        return { ...problem, error: failureText(error, { server: true, fallback: problem.error }) }
      }
    }
    return null
  }

  async function accept(id: string): Promise<void> {
    const child = group.children.find((each) => each.id === id)
    const inspection = find(id)
    if (child)
      Object.assign(child, {
        complete: true,
        record: { ...child.record, work_order_id: id, is_completed: true },
      })
    if (inspection) await inspection.accepted()
    else if (current.value) await forgetOrder(id, current.value.owner)
  }

  /** Without a reply some may have been completed all the same. */
  async function lookAgain(error: unknown): Promise<string[]> {
    if (isRefusal(statusOf(error))) return []
    const open = group.children.filter((child) => !isBatchWorkOrderServerDone(child.record))
    const done = await Promise.all(
      open.map(({ id }) =>
        getWorkOrder(id).then(
          (order) => isFinishedOrder(order) && id,
          () => false as const,
        ),
      ),
    )
    return done.filter((id) => id !== false)
  }

  /** Answers what there is to show; null when all went well, or was told. */
  async function submit(hours: number | undefined): Promise<readonly Result[] | null> {
    const unsent = await sendAll()
    if (unsent) return [unsent]
    const work_orders = entries(group.children, hours)
    const trial = await completeGroupChecklist(wanted.groupId, { work_orders, validate_only: true })
    if (trial?.success === false) return (trial.results ?? []) as Result[]
    const before = group.children.filter((child) => !isBatchWorkOrderServerDone(child.record))
    let accepted: string[]
    let reply: Awaited<ReturnType<typeof completeGroupChecklist>> | undefined
    try {
      reply = await completeGroupChecklist(wanted.groupId, { work_orders, validate_only: false })
      const results = (reply?.results ?? []) as Result[]
      accepted = results.filter((one) => one.success).map((one) => String(one.work_order_id))
    } catch (error) {
      accepted = await lookAgain(error)
      if (!accepted.length) throw error
    }
    await Promise.all(accepted.map(accept))
    if (accepted.length) touch('kalvio_workorders_refresh_version', 'kalvio_home_refresh_version')
    const isWhole = reply ? reply.success === true : before.every((child) => accepted.includes(child.id))
    if (!isWhole) return (reply?.results ?? []) as Result[]
    const succeeded = reply?.succeeded ?? group.done.value
    const total = reply?.total ?? group.children.length
    showSizedToast({ title: t('inspection.groupSubmitOk', { succeeded, total }), icon: 'success' })
    return null
  }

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
    const texts = { message: t('inspection.groupSubmitConfirm'), hint: t('inspection.groupActualHoursHint') }
    const answer = await askHours(texts)
    if (!answer) return false
    const opened = group.children.flatMap((child) => find(child.id) ?? [])
    submitting.value = true
    for (const { state } of opened) state.submitting = true
    let results: readonly Result[] | null = null
    try {
      results = await submit(answer.hours)
    } catch (error) {
      writeLog('error', 'pages/inspection', '[Inspection] group not submitted:', error)
      showSizedToast(failureText(error, { server: true, fallback: t('inspection.groupSubmitFail') }))
    } finally {
      submitting.value = false
      for (const { state } of opened) state.submitting = false
    }
    return results ? showResults(results) : false
  }

  return {
    submitting,
    submitGroup: () =>
      run(async () => {
        // oxlint-disable-next-line no-await-in-loop -- again, as long as the user wants to
        while (await once());
      }),
  }
}
