/** What a fault report holds, and how it becomes a work order: once, whatever happens on the way. */
import { sendNew, type Made, type TriedRecord } from '@/composables/writing/record-sending'
import { newTried, useSureWrite } from '@/composables/writing/sure-write'
import type { Equipment, LocalFile, Owner, WorkOrder } from '@/types'
import {
  createWorkOrder,
  getNewestOrders,
  getWorkOrder,
  getWorkOrderAttachments,
  uploadWorkOrderFile,
} from '@/utils/api'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { findFile, sendEach, type PhotosSent } from '@/utils/offline/pictures'
import { refusePicture } from '@/utils/offline/requests'
import { currentOwner } from '@/utils/session/owner'
import { lookTime, within } from '@/utils/within'
import type { RepairPriority } from '@/vocabulary/priority'

export interface RepairReport {
  equipment: Equipment | null
  title: string
  description: string
  priority: RepairPriority
  photos: LocalFile[]
  /** What went out without an answer: the server may have it. */
  tried?: TriedRecord<OrderBody>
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

/** Makes its order, or finds the one that an earlier try has made. */
async function makeOrder(
  report: RepairReport,
  { note, sendsChanged }: SendSteps,
  owner: Owner,
): Promise<Pick<SentReport, 'workOrderId' | 'result'>> {
  const { tried = newTried<TriedRecord<OrderBody>>() } = report
  const body = bodyOf(report)
  let result: WorkOrder | null = null
  const send = sendNew(useSureWrite<Made<OrderBody>>(tried), tried, {
    newest: ({ equipment_id }) => getNewestOrders(equipment_id),
    idOf: ({ work_order_id }) => work_order_id,
    read: getWorkOrder,
    says: ({ title, description }: WorkOrder, sent) =>
      title?.trim() === sent.title && (description ?? sent.description).trim() === sent.description,
    async create(sent) {
      await note({ tried })
      result = await createWorkOrder(sent)
      return result.work_order_id
    },
  })
  try {
    const made = await send(body, owner)
    const isChanged = JSON.stringify(made.body) !== JSON.stringify(body)
    const { id } = isChanged && (await sendsChanged(made.id)) ? await send(body, owner) : made
    return { workOrderId: id || undefined, result }
  } catch (error) {
    await note({ tried })
    throw error
  }
}

/** Rejects when the server refused it, or when nobody knows whether it has all of it. */
export async function sendReport(
  report: RepairReport,
  steps: SendSteps,
  owner = currentOwner(),
): Promise<SentReport> {
  const isResumed = report.workOrderId !== undefined
  const { workOrderId, result } = isResumed
    ? { workOrderId: report.workOrderId, result: null }
    : await makeOrder(report, steps, owner)
  if (!workOrderId) return { workOrderId, result, photos: { missing: report.photos.length, waiting: 0 } }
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
