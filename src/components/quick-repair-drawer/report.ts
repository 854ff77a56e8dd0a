/** What a fault report holds, and how it becomes a work order: once, whatever happens on the way. */
import { lookToItsEnd } from '@/composables/writing/sure-write'
import type { Attempt, Equipment, LocalFile, WorkOrder } from '@/types'
import { createWorkOrder, getWorkOrderAttachments, getWorkOrders, uploadWorkOrderFile } from '@/utils/api'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { findArrived } from '@/utils/offline/arrival'
import { findFile, sendEach, type PhotosSent } from '@/utils/offline/replay'
import { attemptAfter, grace, newAttempt, refusePicture, timeLeft } from '@/utils/offline/requests'
import { lookTime, within } from '@/utils/within'
import type { RepairPriority } from '@/vocabulary/priority'

export interface RepairReport {
  equipment: Equipment | null
  title: string
  description: string
  priority: RepairPriority
  photos: LocalFile[]
  /** A try without an answer: the server may have it. */
  tried?: { body: OrderBody; attempt: Attempt }
  /** The order that the server made of it; what is left are photos. */
  workOrderId?: string
}

type OrderBody = Record<'equipment_id' | 'title' | 'description' | 'priority' | 'type', string>

export const newReport = (equipment: Equipment | null): RepairReport => ({
  equipment,
  title: '',
  description: '',
  // What stands still is urgent by itself.
  priority: equipment?.status === 'FAULT' ? 'high' : 'medium',
  photos: [],
})

export const isComplete = ({ equipment, title }: RepairReport): boolean =>
  Boolean(equipment?.equipment_id && title.trim())

/** Something would be lost without it. An equipment is chosen again in a moment. */
export const isStarted = ({ title, description, photos }: RepairReport): boolean =>
  Boolean(title.trim() || description.trim() || photos.length)

function bodyOf({ equipment, title, description, priority }: RepairReport): OrderBody {
  const summary = title.trim()
  return {
    equipment_id: equipment!.equipment_id,
    title: summary,
    description: description.trim() || `${translate('repair.quickRepair')}：${summary}`,
    priority,
    type: 'corrective',
  }
}

/** Whoever may report faults needn't be allowed to list them. */
const orNothing = <T>(reading: Promise<T>) =>
  reading.catch((error: unknown) => {
    if (!isRefusal(statusOf(error))) throw error
    return null
  })

/** The order that an earlier try made although its reply got lost. Rejects when nobody could be asked. */
async function findSent({ body, attempt }: NonNullable<RepairReport['tried']>): Promise<string | undefined> {
  const query = { page: 1, page_size: 50, equipment_id: body.equipment_id }
  const reading = getWorkOrders({ ...query, sort_by: 'created_at', order: 'desc' })
  const listed = await orNothing(within(lookTime, reading))
  const fields = ['title', 'equipment_id', 'description']
  return findArrived(listed?.rows ?? [], body, fields, attempt)?.work_order_id
}

export interface SendSteps {
  /** Keeps how far it got: the next try goes on from there. */
  note(progress: Partial<RepairReport>): Promise<unknown>
  /** The server has the report as it was before it was changed. Whether the changed one is to be sent as well. */
  sendsChanged(workOrderId: string): Promise<boolean>
}

export interface SentReport {
  workOrderId: string | undefined
  result: WorkOrder | null
  /** The order stands without them. */
  photos: PhotosSent
}

/** Rejects when the server refused it, or when nobody knows whether it has all of it. */
export async function sendReport(report: RepairReport, steps: SendSteps): Promise<SentReport> {
  const { tried } = report
  const body = bodyOf(report)
  let { workOrderId } = report
  let result: SentReport['result'] = null

  if (!workOrderId && tried) {
    const left = Math.min(timeLeft(tried), grace)
    if (left) await new Promise((resolve) => setTimeout(resolve, left))
    workOrderId = await lookToItsEnd(tried.attempt, () => findSent(tried))
    const isChanged = JSON.stringify(tried.body) !== JSON.stringify(body)
    if (workOrderId && isChanged && (await steps.sendsChanged(workOrderId))) workOrderId = undefined
  }
  if (!workOrderId) {
    const attempt = newAttempt()
    await steps.note({ tried: { body, attempt } })
    try {
      result = await createWorkOrder(body)
      workOrderId = result.work_order_id || undefined
    } catch (error) {
      const left = attemptAfter(attempt, error)
      await steps.note({ tried: left && { body, attempt: left } })
      // Mostly only the reply got lost, and the network is there.
      workOrderId = left && (await findSent({ body, attempt: left }).catch(() => undefined))
      if (!workOrderId) throw error
    }
  }
  if (!workOrderId) return { workOrderId, result, photos: { missing: report.photos.length, waiting: 0 } }
  const isResumed = report.workOrderId === workOrderId
  await steps.note({ workOrderId, tried: undefined })
  return { workOrderId, result, photos: await sendPhotos(workOrderId, report, isResumed, steps) }
}

/** What is refused waits in the profile, and what is gone from the phone is counted; without an answer the rest waits. */
async function sendPhotos(
  workOrderId: string,
  { photos }: RepairReport,
  isResumed: boolean,
  { note }: SendSteps,
): Promise<PhotosSent> {
  // Of the first one only the answer may have got lost.
  const asks = isResumed && photos.length > 0
  const listed = asks ? await orNothing(within(lookTime, getWorkOrderAttachments(workOrderId))) : []
  return sendEach(
    photos,
    async (photo) => {
      const isThere = photo === photos[0] && findFile(listed, photo)
      if (!isThere) await uploadWorkOrderFile(workOrderId, photo, 'photo')
    },
    (left) => note({ photos: left }),
    (photo, error) => refusePicture(workOrderId, { file: photo, kind: 'photo' }, error),
  )
}
