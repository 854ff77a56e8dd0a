/** Materials booked on orders: those that the server knows, and those that still wait on this device. */
import { proxyRefs, ref, shallowRef } from 'vue'
import { useLatest } from '@/composables/latest'
import { pendingRows } from '@/composables/offline-queue'
import type { MaterialRecord, OfflineRequest, WorkOrder } from '@/types'
import { getWorkOrderMaterials } from '@/utils/api'
import { statusOf } from '@/utils/failure'
import { readTime } from '@/utils/format'
import { writeLog } from '@/utils/log'
import { firstText, readList } from '@/utils/replies'

const batchFields = ['batch_no', 'batchNo', 'batch', 'lot_no', 'lotNo']
const timeFields = ['created_at', 'createdAt', 'timestamp', 'created', 'record_time']

export function readMaterials(reply: unknown): MaterialRecord[] {
  return readList<Record<string, unknown> | null>(reply).flatMap((row) => {
    if (typeof row !== 'object' || row === null) return []
    const part_id = firstText(row, ['part_id', 'spare_part_id'])
    const batch_no = firstText(row, batchFields) || firstText(readList(row.items)[0], ['batch_no'])
    const created_at = firstText(row, timeFields)
    const quantity = Number(row.quantity) || 0
    return {
      ...row,
      id:
        firstText(row, ['id', 'material_id', 'record_id']) ||
        [part_id, batch_no, created_at || Date.now(), quantity].join('_'),
      part_id,
      part_name: firstText(row, ['part_name', 'name', 'part.name', 'partName']),
      quantity,
      batch_no,
      created_at,
    }
  })
}

/** A queued write as a record. The metadata has the names, which the body lacks. */
export function waitingMaterial(
  { id, timestamp, metadata }: Pick<OfflineRequest, 'id' | 'timestamp' | 'metadata'>,
  body: Record<string, unknown>,
  unnamed: string,
): MaterialRecord {
  return {
    id: `offline_${id}`,
    part_id: firstText(body, ['part_id']),
    part_name:
      firstText(metadata, ['partName']) ||
      firstText(body, ['part_name']) ||
      firstText(body, ['part_id']) ||
      unnamed,
    part_number: firstText(body, ['part_number']),
    storage_location_id: firstText(body, ['storage_location_id']),
    storage_location_name: firstText(metadata, ['storageLocationName']),
    quantity: Number(body.quantity) || 0,
    unit_cost: Number(body.unit_cost) || 0,
    notes: firstText(body, ['notes']),
    batch_no: firstText(body, ['batch_no']),
    quotation_item_id: firstText(body, ['replace_quotation_item_id', 'quotation_item_id']),
    created_at: new Date(timestamp || Date.now()).toISOString(),
    offline: true,
  }
}

/** Records that the server just saved, behind those that are shown already. */
export function mergeMaterials(
  shown: readonly MaterialRecord[],
  saved: readonly MaterialRecord[],
): MaterialRecord[] {
  const merged = new Map(shown.map((record) => [record.id, record]))
  for (const record of saved) if (!merged.has(record.id)) merged.set(record.id, record)
  return [...merged.values()]
}

/** Newest first, those without a time last. */
const newestFirst = (records: readonly MaterialRecord[]): MaterialRecord[] => {
  const timeOf = ({ created_at }: MaterialRecord) => readTime(created_at)?.getTime() ?? -Infinity
  return [...records].sort((a, b) => {
    const [first, second] = [timeOf(a), timeOf(b)]
    return first === second ? 0 : second - first
  })
}

export interface MaterialRecords {
  readonly rows: readonly MaterialRecord[]
  readonly loading: boolean
  /** One order's records, then what waits for it. */
  load(orderId: string): Promise<void>
  /** Those of several orders, newest first, each with its order in `_source_wo_id` and `_source_wo_name`. */
  loadAll(orders: readonly WorkOrder[]): Promise<void>
  /** What waits now, beside the records that are shown. */
  showWaiting(orderId: string): Promise<void>
  merge(saved: unknown): void
  clear(): void
}

/** `unnamed` is what a queued part without any name is called. */
export function useMaterialRecords({
  unnamed = () => '备件',
}: { unnamed?: () => string } = {}): MaterialRecords {
  const rows = shallowRef<MaterialRecord[]>([])
  const loading = ref(false)
  const latest = useLatest()
  /** The orders whose records are shown. */
  let shown = ''

  const booked = () => rows.value.filter(({ offline }) => !offline)
  const waiting = (orderIds: string[]) =>
    pendingRows('material', orderIds, (entry, body) => ({
      ...waitingMaterial(entry, body, unnamed()),
      _source_wo_id: entry.metadata.workOrderId,
    }))

  /** What the server has for an order, else what is known of it. */
  async function read(orderId: string, known: MaterialRecord[] = []): Promise<MaterialRecord[]> {
    try {
      return readMaterials(await getWorkOrderMaterials(orderId))
    } catch (error) {
      if (statusOf(error) !== 403)
        writeLog('warn', 'components/material-form', '[Materials] not loaded:', error)
      return known
    }
  }

  /** Rows of other orders never stand below these ones' names. */
  async function show(orders: string, find: () => Promise<MaterialRecord[]>) {
    const isCurrent = latest.start()
    if (shown !== orders) rows.value = []
    shown = orders
    loading.value = true
    try {
      const found = await find()
      if (isCurrent()) rows.value = found
    } finally {
      if (latest.isLast(isCurrent)) loading.value = false
    }
  }

  const load = (orderId: string) =>
    show(orderId, async () => [...(await read(orderId, booked())), ...(await waiting([orderId]))])

  function loadAll(orders: readonly WorkOrder[]) {
    const names = new Map(
      orders.map((order) => [
        order.work_order_id,
        order.equipment_name || order.title || order.work_order_id,
      ]),
    )
    const ids = [...names.keys()]
    return show(`all ${ids.join()}`, async () => {
      const sent = await Promise.all(
        ids.map(async (id) => (await read(id)).map((record) => ({ ...record, _source_wo_id: id }))),
      )
      const all = [...sent.flat(), ...(await waiting(ids))]
      return newestFirst(
        all.map((record) => ({ ...record, _source_wo_name: names.get(record._source_wo_id) })),
      )
    })
  }

  async function showWaiting(orderId: string) {
    const queued = await waiting([orderId])
    if (shown === orderId) rows.value = [...booked(), ...queued]
  }

  function merge(saved: unknown) {
    rows.value = mergeMaterials(rows.value, readMaterials(saved))
  }

  function clear() {
    latest.drop()
    loading.value = false
    rows.value = []
    shown = ''
  }

  const state = { rows, loading, load, loadAll, showWaiting, merge, clear }
  return proxyRefs(state)
}
