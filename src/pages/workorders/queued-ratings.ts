/** Ratings that were given without a network show on their orders until they are sent. */
import type { HierarchyGroup, OfflineRequest } from '@/types'
import { childrenOf } from '@/records/orders'
import { writeLog } from '@/utils/log'
import { OfflineStorage } from '@/utils/offline-storage'
import { firstText } from '@/utils/server/replies'
import { readJson } from '@/utils/read-json'
import { isRateable } from '@/vocabulary/order-status'

const isRating = ({ metadata, url }: OfflineRequest) =>
  metadata.type === 'rating' || /\/api\/v1\/work-orders\/.+\/rate/.test(url)

/** Where the body can't be read, the entry itself may still know. */
const starsOf = ({ body, metadata }: OfflineRequest): number =>
  Number(firstText(readJson(body), ['rating'])) || Number(metadata.rating) || 0

export async function markQueuedRatings(groups: HierarchyGroup[]): Promise<void> {
  if (!groups.length) return
  const waiting = await OfflineStorage.getPendingRequests().catch((error: unknown) => {
    writeLog('warn', 'pages/workorders', '[BatchRating] 读取离线评分失败', error)
    return []
  })
  // A later rating of an order takes the place of the earlier one.
  const stars = new Map(waiting.filter(isRating).map((each) => [each.metadata.workOrderId, starsOf(each)]))
  for (const order of groups.flatMap(childrenOf)) {
    const rating = stars.get(order.work_order_id)
    // A list that was kept may still carry the mark of one that has been sent.
    order._offlineRatingPending = Boolean(rating)
    if (!rating) continue
    order.rating ||= rating
    if (isRateable(order.status)) order.status = 'rated'
  }
}
