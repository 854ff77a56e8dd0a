/** Spare parts with their stock, their categories and their places: one list each for all forms, as the server sends it. */
import { computed } from 'vue'
import * as bus from '@/platform/bus'
import { getSparePartCategoryOptions, getSpareParts, getStorageLocationOptions } from '@/utils/api'
import { MobileAuth } from '@/utils/mobile-auth'
import { firstText, readList, type Row } from '@/utils/server/replies'
import { known } from '../reading/known'
import { useOptions, type Options } from '../reading/options'
import { readPages } from '../reading/pages'

export const partId = (row: Row): string => firstText(row, ['spare_part_id', 'part_id', 'value', 'id'])

/** Two lists in one: of a part that both have, the first one's. */
export function joined<T extends Row>(parts: readonly T[], others: readonly T[]): T[] {
  const ids = new Set(parts.map(partId))
  return [...parts, ...others.filter((part) => !ids.has(partId(part)))]
}

export const findParts = async (query: object): Promise<Row[]> =>
  readList(await MobileAuth.get('/api/v1/spare-parts/options', query))

const mostAtOnce = 2000
const isFull = (parts: readonly Row[] = []) => parts.length >= mostAtOnce

const lists = {
  /** They name what was booked, and are there before all others. */
  'spare parts': () => getSpareParts({ page: 1, page_size: 200 }),
  'all spare parts': () => findParts({ limit: mostAtOnce }),
  /** Which ones that reply had no room for, only the whole list tells. */
  'further spare parts': () =>
    readPages(async (page) => ({ items: await getSpareParts({ page, page_size: 200 }) }), partId),
  'spare part categories': () => getSparePartCategoryOptions(),
  'storage places': () => getStorageLocationOptions('spare_part'),
}

export const useStockList = (name: keyof typeof lists) => useOptions<Row>(lists[name], { shared: name })
const knownList = (name: keyof typeof lists) => known<Row[]>(name, lists[name])

const bookings = ['materials', 'receipts', 'spare-part-inventories']
let bookedAt = 0
bus.on('records-changed', (names) => {
  if (names.some((name) => bookings.includes(name))) bookedAt = Date.now()
})
/** What was read earlier tells a stock that is no longer there. */
export const sinceBooking = (): number => Date.now() - bookedAt

/** When the first reply is full the others follow, and nobody waits for them. */
export function useAllParts(): Options<Row> {
  const first = useStockList('all spare parts')
  const further = useStockList('further spare parts')
  return {
    ...first,
    options: computed(() => joined(first.options.value, further.options.value)),
    loading: computed(() => first.loading.value || further.loading.value),
    failed: computed(() => first.failed.value || further.failed.value),
    async ensure() {
      const parts = await first.ensure()
      if (parts.length) void knownList('all spare parts').read(sinceBooking())
      if (isFull(parts)) void further.ensure()
      return parts
    },
  }
}

/** What the model of an equipment is built of. */
export const partsOfModel = (equipmentId: string) =>
  known(`parts of ${equipmentId}`, () => findParts({ limit: 500, bom_equipment_id: equipmentId }))

const halfDay = 43_200_000

/** Puts on the phone what a booking in a cellar will ask for. */
export async function fetchPartsAhead(): Promise<void> {
  const names = ['all spare parts', 'spare part categories', 'storage places'] as const
  const [parts] = await Promise.all(names.map((name) => knownList(name).read(halfDay)))
  // Dozens of requests: every third day, or the server would get them from all phones at the start of each shift.
  if (isFull(parts)) await knownList('further spare parts').read(6 * halfDay)
}
