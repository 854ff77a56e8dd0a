/** How an order or a group is closed: with a reason, a remark, and photos that follow the close. */
import type { LocalFile } from '@/types'
import { statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { apiRequest, uploadWorkOrderFile } from '@/utils/api'
import type { closeReason } from '@/vocabulary/order-forms'

export interface CloseEntry {
  reason: keyof typeof closeReason.words | null
  remark: string
  photos: LocalFile[]
}

export const mostPhotos = 5
export const emptyClose = (): CloseEntry => ({ reason: null, remark: '', photos: [] })

/** What is missing, in the user's language; null when nothing is. */
export function closeProblem({ reason, remark }: CloseEntry): string | null {
  if (!reason) return translate('workorderDetail.msg.closeReasonRequired')
  return reason === 'other' && !remark.trim() ? translate('workorderDetail.msg.closeRemarkRequired') : null
}

/** May take long: one that is given up too soon is told as failed, and its photos are never sent. */
export const sendClose = (address: string, body: object) =>
  apiRequest<Record<string, unknown> | null>(address, { method: 'POST', data: body })

/**
 * Sends the photos to each order, one after another, and answers how many didn't arrive. After one without an answer,
 * or once the session has ended, the rest isn't tried: each would hold the user up for another minute.
 */
export async function sendClosePhotos(ids: readonly string[], photos: readonly LocalFile[]): Promise<number> {
  const waiting = ids.flatMap((id) => photos.map((photo) => ({ id, photo })))
  let missing = 0
  while (waiting.length) {
    const { id, photo } = waiting.shift()!
    try {
      // oxlint-disable-next-line no-await-in-loop -- together they would be too much for a weak network
      await uploadWorkOrderFile(id, photo, null)
    } catch (error) {
      writeLog('warn', 'components/close-form', '[Close] 照片上传失败:', id, error)
      missing += 1
      const status = statusOf(error)
      if (status === undefined || status === 401) return missing + waiting.length
    }
  }
  return missing
}
