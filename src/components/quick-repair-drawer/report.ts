/** What a fault report holds, and how it becomes a work order. */
import { uploadAll } from '@/composables/photos'
import type { Equipment, LocalFile } from '@/types'
import { createWorkOrder, uploadWorkOrderFile } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { touch } from '@/utils/markers'
import { firstText } from '@/utils/replies'
import type { RepairPriority } from '@/vocabulary/priority'

export interface RepairReport {
  equipment: Equipment | null
  title: string
  description: string
  priority: RepairPriority
  photos: LocalFile[]
}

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

export interface SentReport {
  workOrderId: string | undefined
  result: Record<string, unknown> | null
  /** Photos that the server doesn't have; the order stands without them. */
  missingPhotos: number
}

export async function sendReport({
  equipment,
  title,
  description,
  priority,
  photos,
}: RepairReport): Promise<SentReport> {
  const summary = title.trim()
  const result = (await createWorkOrder({
    equipment_id: equipment!.equipment_id,
    title: summary,
    description: description.trim() || `${translate('repair.quickRepair')}：${summary}`,
    priority,
    type: 'corrective',
  })) as Record<string, unknown> | null
  const workOrderId =
    firstText(result, ['work_order_id']) ||
    firstText(result?.data, ['work_order_id']) ||
    firstText(result, ['id'])
  const send = async (photo: LocalFile) => {
    await uploadWorkOrderFile(workOrderId, photo, 'photo')
    return photo
  }
  const missingPhotos = workOrderId ? (await uploadAll(photos, send)).failed : photos.length
  touch('kalvio_home_refresh_version', 'kalvio_workorders_refresh_version')
  return { workOrderId: workOrderId || undefined, result, missingPhotos }
}
