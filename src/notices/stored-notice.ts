/** The notice that waits to be shown: one slot, emptied by whoever shows it. */
import * as store from '@/platform/storage/store'
import type { TopNotice } from '@/types'
import { isRecord } from '@/utils/server/replies'
import { readJson } from '@/utils/read-json'

const key = 'kalvio_workorders_notice'

/** As many as the poll asks for. */
const mostShown = 10
const shown = () => store.get('kalvio_shown_notices') ?? []
/** Here, or in another tab. */
export const wasShown = (id = ''): boolean => shown().includes(id)

/** The waiting notice, or null when there is none or it can't be read. */
export function storedNotice(): TopNotice | null {
  const notice = readJson(store.get(key))
  if (!isRecord(notice)) return null
  // A tab in the background may get it, and store it, after the one in front has shown it.
  return wasShown((notice as TopNotice).id) ? null : notice
}

export const forgetStoredNotice = (): void => store.remove(key)

/** Takes the waiting notice out of its slot, to show it; one that can't be read goes too. */
export function takeStoredNotice(): TopNotice | null {
  const notice = storedNotice()
  forgetStoredNotice()
  if (notice?.id) store.set('kalvio_shown_notices', [notice.id, ...shown()].slice(0, mostShown))
  return notice
}
