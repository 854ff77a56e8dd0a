/** What people write about an order. Without a network it waits on the phone. */
import { apiRequest } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { path } from '@/utils/server/address'
import { RequestError } from '@/utils/server/request-error'
import { sendOrQueue, type Sent } from './offline-queue'

const previewLength = 50

export const notesAddress = (orderId: string): string => path`/api/v1/work-orders/${orderId}/comments`

/** Never rejects: what can't be stored either counts as refused. `kept` is that of `sendOrQueue`. */
export function sendNote(
  orderId: string,
  content: string,
  comment_type = 'general',
  kept?: () => unknown,
): Promise<Sent<unknown>> {
  const url = notesAddress(orderId)
  const body = { content, comment_type }
  return sendOrQueue<unknown>(
    async () => {
      const reply = await apiRequest(url, { method: 'POST', data: body })
      if (!reply) throw new RequestError(translate('workorderDetail.noteAddFailed'), 400)
      return reply
    },
    {
      url,
      body,
      type: 'comment',
      workOrderId: orderId,
      meta: { content: content.slice(0, previewLength), commentType: comment_type },
      fields: ['content', 'comment_type'],
      kept,
    },
  ).catch((error: unknown) => ({ refused: error }))
}
