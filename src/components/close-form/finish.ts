/** Ends what was on its way when the app was closed. */
import { photosText, sendOrderPhotos } from '@/composables/writing/photos'
import { inOneTab } from '@/platform/storage/one-tab'
import { toast } from '@/platform/messages/toast'
import { getWorkOrder } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner, isAtWork } from '@/utils/session/owner'
import { soon } from '@/utils/within'
import { lifecycleStatus } from '@/vocabulary/order-status'
import { saysSame, type KeptClose } from './close'

/**
 * A close that was sent, and arrived, has no form any more in which its user would find the photos: they go out now.
 * Where a colleague was faster, the order itself offers them.
 */
export async function finishCloses(): Promise<void> {
  const owner = currentOwner()
  const finish = async (record: string, id: string) => {
    // What another tab has sent or thrown away since is gone.
    const kept = (await OfflineStorage.getDraft<KeptClose>(id, owner))?.data
    if (!kept?.isSent) return
    const { entry, chosen } = kept
    const ids = chosen.length ? chosen : [record]
    // Its user may be about to send it again.
    const orders = await soon(Promise.all(ids.map((order) => getWorkOrder(order))))
    const isOver = orders?.every(
      (now) => lifecycleStatus.is(now?.status, 'completed') && saysSame(now!, entry),
    )
    if (!isOver || !isAtWork(owner)) return
    const forget = () => OfflineStorage.deleteDraft(id, owner)
    const left = photosText(await sendOrderPhotos(ids, entry.photos, null, owner, () => void forget()))
    await forget()
    if (left && isAtWork(owner)) toast(left, { duration: 4000 })
  }
  try {
    for (const { id } of await OfflineStorage.getDraftsByType('close')) {
      const record = id.slice('close_'.length)
      await inOneTab(`send ${record}`, () => finish(record, id))
    }
  } catch (error) {
    writeLog('warn', 'components/close-form', '[Close] not finished:', error)
  }
}
