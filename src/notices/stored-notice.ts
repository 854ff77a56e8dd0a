/** The notice that waits to be shown: one slot, emptied by whoever shows it. */
import * as store from '@/platform/store'
import type { TopNotice } from '@/types'
import { isRecord } from '@/utils/server/replies'
import { readJson } from '@/utils/read-json'

const key = 'kalvio_workorders_notice'

/** The waiting notice, or null when there is none or it can't be read. */
export function storedNotice(): TopNotice | null {
  const notice = readJson(store.get(key))
  return isRecord(notice) ? notice : null
}

export const forgetStoredNotice = (): void => store.remove(key)

/** Takes the waiting notice out of its slot; one that can't be read goes too. */
export function takeStoredNotice(): TopNotice | null {
  const notice = storedNotice()
  forgetStoredNotice()
  return notice
}
