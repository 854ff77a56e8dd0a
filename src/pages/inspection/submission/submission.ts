/** Hands in the checklist of one order. */
import { computed, ref, type ComputedRef } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { confirm } from '@/composables/asking/confirm'
import { system } from '@/platform/system'
import { completeWorkOrderChecklist, getWorkOrder, RequestError } from '@/utils/api'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { touch } from '@/utils/navigation/markers'
import { showSizedToast } from '@/utils/text/sized-toast'
import { getSubmitBlockReasons, progressOf, shortReasons } from '../checklist/completeness'
import { buildSubmitChecklistPayload } from '../checklist/payload'
import type { InspectionCore } from '../screen'
import { isFinishedOrder, type Inspection } from '../order'
import { askHours } from './hours'
import { itemsWithRefusedPhotos, refusedPhotoText } from '../photos/refused-photos'

/** What keeps orders from being submitted beside their checklist; '' when nothing does. */
export type Obstacle = ComputedRef<string>

export function tellReasons(reasons: readonly string[]): Promise<unknown> {
  return confirm({
    title: t('inspection.confirmSubmitTitle'),
    message: shortReasons(reasons).join('\n'),
    ok: t('common.confirm'),
    cancel: false,
  })
}

/** Handed in without an answer: the server may refuse the next try because it has the first one. */
const unanswered = new WeakSet<Inspection>()

/** Without a reply it may have arrived all the same. */
async function hasArrived(inspection: Inspection, error: unknown): Promise<boolean> {
  if (!isRefusal(statusOf(error))) unanswered.add(inspection)
  return unanswered.has(inspection) && getWorkOrder(inspection.id).then(isFinishedOrder, () => false)
}

async function hand(inspection: Inspection, hours: number | undefined): Promise<void> {
  const { id, state } = inspection
  try {
    const reply = await completeWorkOrderChecklist(id, {
      checklist: buildSubmitChecklistPayload(state.items),
      completion_notes: t('inspection.inspectionCompleted'),
      completed_at: new Date().toISOString(),
      actual_hours: hours,
    })
    if (!reply) throw new RequestError('no answer')
    if (reply.success === false) throw new RequestError(String(reply.message ?? ''), 422, reply)
  } catch (error) {
    if (!(await hasArrived(inspection, error))) throw error
  }
}

export function useSubmission({ current }: InspectionCore, obstacle: Obstacle) {
  const { busy, run } = useBusy()
  /** Kept while the screen lives: a failed submission is tried again. */
  const hoursText = ref('')

  async function submit(inspection: Inspection, hours: number | undefined): Promise<void> {
    const { state } = inspection
    state.submitting = true
    try {
      await inspection.save()
      const { failed } = system.online() ? await inspection.upload() : { failed: 1 }
      const refused = itemsWithRefusedPhotos(state.items)
      if (refused.length) {
        void tellReasons(refused.map(refusedPhotoText))
        return
      }
      if (failed) throw new Error('pictures are still on the phone')
      await hand(inspection, hours)
      await inspection.accepted()
      touch('kalvio_workorders_refresh_version', 'kalvio_home_refresh_version')
      showSizedToast({ title: t('inspection.submitSuccess'), icon: 'success' })
    } catch (error) {
      writeLog('error', 'pages/inspection', '[Inspection] not submitted:', inspection.id, error)
      const status = statusOf(error)
      // Where the session has ended, the sign-in screen says so, and the network is not the cause.
      if (status === 401) return
      const told = isRefusal(status) && error instanceof Error ? error.message : ''
      showSizedToast(told || t('inspection.submitFailed'))
    } finally {
      state.submitting = false
    }
  }

  return {
    submitting: computed(() => current.value?.state.submitting ?? false),
    submitDisabled: computed(() => {
      const inspection = current.value
      if (!inspection || busy.value || inspection.readOnly || obstacle.value) return true
      const { total, requiredOpen } = progressOf(inspection.state.items)
      return total === 0 || requiredOpen > 0
    }),

    submitInspection: () =>
      run(async () => {
        const inspection = current.value
        if (!inspection) return
        if (inspection.readOnly) {
          showSizedToast(t('inspection.workOrderCompleted'))
          return
        }
        const reasons = getSubmitBlockReasons(inspection.state.items)
        if (reasons.length) await tellReasons(reasons)
        else if (obstacle.value) showSizedToast(obstacle.value)
        else {
          const texts = { message: t('inspection.submitConfirm'), hint: t('inspection.actualHoursHint') }
          const answer = await askHours({ ...texts, text: hoursText })
          if (answer) await submit(inspection, answer.hours)
        }
      }),
  }
}
