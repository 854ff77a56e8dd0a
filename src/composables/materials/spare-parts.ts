/** Spare parts with their stock, their categories and their places: one list each for all forms, as the server sends it. */
import { getSparePartCategoryOptions, getSpareParts, getStorageLocationOptions } from '@/utils/api'
import { MobileAuth } from '@/utils/mobile-auth'
import { readList, type Row } from '@/utils/server/replies'
import { known } from '../reading/known'
import { useOptions } from '../reading/options'

export const findParts = async (query: object): Promise<Row[]> =>
  readList(await MobileAuth.get('/api/v1/spare-parts/options', query))

const lists = {
  /** They name what was booked, and are there before all others. */
  'spare parts': () => getSpareParts({ page: 1, page_size: 200 }),
  'all spare parts': () => findParts({ limit: 2000 }),
  'spare part categories': () => getSparePartCategoryOptions(),
  'storage places': () => getStorageLocationOptions('spare_part'),
}

export const useStockList = (name: keyof typeof lists) => useOptions<Row>(lists[name], { shared: name })

/** What the model of an equipment is built of. */
export const partsOfModel = (equipmentId: string) =>
  known(`parts of ${equipmentId}`, () => findParts({ limit: 500, bom_equipment_id: equipmentId }))

const halfDay = 43_200_000

/** Puts on the phone what a booking in a cellar will ask for. */
export async function fetchPartsAhead(): Promise<void> {
  const names = ['all spare parts', 'spare part categories', 'storage places'] as const
  await Promise.all(names.map((name) => known(name, lists[name]).read(halfDay)))
}
