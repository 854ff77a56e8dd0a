/** Hands in the checklist of one order. */
import { computed, ref, type ComputedRef } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { confirm } from '@/composables/asking/confirm'
import { useSureWrite } from '@/composables/writing/sure-write'
import { system } from '@/platform/device/system'
import { serverNow } from '@/platform/network/server-clock'
import { completeWorkOrderChecklist, getWorkOrder, RequestError } from '@/utils/api'
import { failureText, isRefusal, statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { outOf } from '@/utils/text/counted'
import { showSizedToast } from '@/utils/text/sized-toast'
import { within } from '@/utils/within'
import { getSubmitBlockReasons, progressOf, shortReasons } from '../checklist/completeness'
import type { ChecklistItem } from '../checklist/item'
import { buildSubmitChecklistPayload } from '../checklist/payload'
import { getItemPhotos, hasPendingInspectionPhotos, isWaitingPhoto } from '../checklist/photo'
import type { InspectionCore } from '../screen'
import { meetCompletion, meetRefusal, readAgain, sendAnswers } from '../opened'
import { isFinishedOrder, type Inspection } from '../order'
import { loadDraft } from '../saving/draft-store'
import { askServerDraft } from '../saving/sending'
import { tellSubmittedElsewhere } from '../saving/telling'
import { askHours, otherHours } from './hours'
import { itemsWithRefusedPhotos, refusedPhotoText } from '../checklist/refused-photos'

/** What keeps orders from being submitted beside their checklist; '' when nothing does. */
export type Obstacle = ComputedRef<string>

function tellReasons(reasons: readonly string[]): Promise<unknown> {
  return confirm({
    title: t('inspection.confirmSubmitTitle'),
    message: shortReasons(reasons).join('\n'),
    ok: t('common.confirm'),
    cancel: false,
  })
}

/** What was entered last may still be on its way, to a server that is silent: nobody waits for one request after another. */
const longestSave = 60_000
/** Pictures may take their time on a weak line, also those that the phone had to make smaller first. */
export const untilSent = <T>(items: readonly ChecklistItem[], sending: Promise<T>): Promise<T> =>
  hasPendingInspectionPhotos(items)
    ? sending
    : within(longestSave, sending).catch((error: unknown) => {
        if (hasPendingInspectionPhotos(items)) return sending
        throw error
      })

/** Others may have gone on since the order was opened: what they have found belongs into it. */
async function settle(inspection: Inspection): Promise<boolean> {
  const { id, owner, state } = inspection
  let failure: unknown
  const sending = sendAnswers(id, owner, { again: true, refused: true }).catch(async (error: unknown) => {
    if ([undefined, 401].includes(statusOf(error))) throw error
    // Nobody tells whether it is completed, or takes a draft: the submission carries the answers, too.
    failure = (await inspection.upload()).failure
    inspection.merge(await askServerDraft(id))
  })
  await untilSent(state.items, sending).catch((error: unknown) => {
    // Where drafts are refused, nobody else has one either.
    if (!isRefusal(statusOf(error))) throw error
  })
  if (inspection.readOnly) return true
  const refused = itemsWithRefusedPhotos(state.items)
  const reasons = refused.length ? refused.map(refusedPhotoText) : getSubmitBlockReasons(state.items)
  if (reasons.length) void tellReasons(reasons)
  // A signature goes with the checklist.
  else if (state.items.flatMap(getItemPhotos).some(isWaitingPhoto))
    throw failure ?? new Error('photos are not sent')
  return !reasons.length
}

async function hand({ id, state }: Inspection, hours: number | undefined): Promise<'taken'> {
  const reply = await completeWorkOrderChecklist(id, {
    checklist: buildSubmitChecklistPayload(state.items),
    completion_notes: t('inspection.inspectionCompleted'),
    completed_at: new Date(serverNow()).toISOString(),
    actual_hours: hours,
  })
  if (!reply) throw new RequestError('no answer')
  if (reply.success === false) throw new RequestError(String(reply.message ?? ''), 422, reply)
  return 'taken'
}

const tellSubmitted = (more = '') =>
  showSizedToast({ title: t('inspection.submitSuccess') + more, icon: 'success' })

/** What is still on the phone then has never got into it. */
async function tellCompleted({ id, owner, state }: Inspection, hours?: number): Promise<void> {
  if (await loadDraft(id, owner)) tellSubmittedElsewhere()
  else tellSubmitted(otherHours(state.order, hours))
}

export function useSubmission({ current }: InspectionCore, obstacle: Obstacle) {
  const { busy, run } = useBusy()
  const write = useSureWrite<'taken' | 'found'>()
  /** Kept while the screen lives: a failed submission is tried again. */
  const hoursText = ref('')

  async function submit(inspection: Inspection, hours: number | undefined): Promise<void> {
    const { id, owner, state } = inspection
    state.submitting = true
    const found = async () => (isFinishedOrder(await getWorkOrder(id)) ? ('found' as const) : undefined)
    try {
      await inspection.save()
      if (!system.online()) throw new Error('no network')
      if (!(await settle(inspection))) return
      // A colleague was faster.
      if (inspection.readOnly) return await tellCompleted(inspection, hours)
      const how = await write(id, () => hand(inspection, hours), found)
      if (how === 'taken') await inspection.accepted()
      // A slow line takes longer to tell what has got into it, or breaks: completed it is all the same.
      else if (!(await meetCompletion(id, owner).catch(() => false))) {
        Object.assign(state.order ?? {}, { is_completed: true })
        tellSubmitted()
        return
      }
      await tellCompleted(inspection, how === 'taken' ? undefined : hours)
    } catch (error) {
      writeLog('error', 'pages/inspection', '[Inspection] not submitted:', id, error)
      const status = statusOf(error)
      // Where the session has ended, the sign-in screen says so, and the network is not the cause.
      if (status === 401) return
      if (await meetRefusal(id, owner, error)) await tellCompleted(inspection, hours)
      else {
        showSizedToast(
          status ? failureText(error, t('inspection.submitFailedLater')) : t('inspection.submitFailed'),
        )
        if (isRefusal(status)) void readAgain(inspection)
      }
    } finally {
      state.submitting = false
    }
  }

  return {
    submitting: computed(() => current.value?.state.submitting ?? false),
    /** On a weak line, photos take minutes. */
    busyText: computed(() => {
      const photos = current.value?.state.items.flatMap(getItemPhotos) ?? []
      const sent = photos.filter((photo) => !isWaitingPhoto(photo)).length
      return outOf(t('common.submitting'), sent, sent < photos.length ? photos.length : 0)
    }),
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
