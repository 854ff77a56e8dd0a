/** What was entered in an inspection reaches the server also when nobody opens that inspection again. */
import { inOneTab } from '@/platform/storage/one-tab'
import * as store from '@/platform/storage/store'
import type { OfflineDraft } from '@/types'
import { writeLog } from '@/utils/log'
import { isAtSignIn } from '@/utils/session/current-user'
import { currentOwner } from '@/utils/session/owner'

/** What came too late can't be sent any more. */
const canBeSent = ({ type, data }: OfflineDraft): boolean =>
  type === 'inspection' && !(data as { late?: unknown }).late

/** The orders whose answers are on this phone only. */
async function unsentOrders(): Promise<Set<string>> {
  const { OfflineStorage } = await import('@/utils/offline-storage')
  // All that are left are read below.
  await OfflineStorage.dropOldInspections().catch(() => false)
  const drafts = await OfflineStorage.getUnsyncedDrafts().catch(() => [])
  const kept = drafts.filter(canBeSent).map(({ id }) => id.replace('inspection_', ''))
  // What the database had refused, or no time for, stands beside it.
  return new Set([...kept, ...store.endingsOf('inspection_draft_')])
}

async function send(): Promise<void> {
  if (isAtSignIn()) return
  const owner = currentOwner()
  const orders = await unsentOrders()
  if (!orders.size) return
  const { sendQuietly } = await import('@/pages/inspection/opened')
  await inOneTab('kalvio-inspections', async () => {
    // One after the other: the first network after a cellar is a weak one.
    for (const id of orders) await sendQuietly(id, owner)
  })
}

let timer: ReturnType<typeof setTimeout> | undefined

/** What its user waits for comes first. */
export function sendInspectionsSoon(): void {
  clearTimeout(timer)
  timer = setTimeout(() => {
    send().catch((error: unknown) => writeLog('warn', 'App', '[inspections] not sent:', error))
  }, 3000)
}
