import { getSpareParts, getStorageLocationOptions } from '@/utils/api'
import { readList } from '@/utils/replies'
import { useOptions } from './options'

/** The first spare parts, as the server sends them: they name what was booked, and are there before all others. */
export const useFirstParts = () =>
  useOptions(
    async () => readList<Record<string, unknown>>(await getSpareParts({ page: 1, page_size: 200 })),
    { shared: 'spare parts' },
  )

/** Where parts lie. */
export const useStoragePlaces = () =>
  useOptions(
    async () =>
      readList<Record<string, unknown>>(await getStorageLocationOptions('spare_part'), ['data', 'items']),
    { shared: 'storage places' },
  )

/** Puts on the phone what a booking in a cellar will ask for. */
export async function fetchPartsAhead(): Promise<void> {
  await Promise.all([useFirstParts().ensure(), useStoragePlaces().ensure()])
}
