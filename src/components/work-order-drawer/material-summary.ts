/** The spare parts booked on the orders of a group, with those that still wait on this device. */
import { readonly, ref, shallowRef, watch } from 'vue'
import { waitingMaterial } from '@/components/material-form/records'
import { useLatest } from '@/composables/latest'
import { pendingRows } from '@/composables/offline-queue'
import { useOptions } from '@/composables/options'
import type { HierarchyGroup, MaterialRecord } from '@/types'
import { getSpareParts, getWorkOrderMaterials } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { childrenOf } from '@/records/orders'
import { firstOf, firstText, readList } from '@/utils/replies'

type Row = Record<string, unknown>

const idFields = ['id', 'material_id', 'record_id']
const partIdFields = ['part_id', 'spare_part_id', 'partId']
const codeFields = [
  'part_code',
  'spare_part_code',
  'part_no',
  'part_number',
  'partNo',
  'code',
  'material_code',
  'materialCode',
]
const nameFields = [
  'part_name',
  'partName',
  'spare_part_name',
  'sparePartName',
  'material_name',
  'materialName',
  'name',
]
const quantityFields = [
  'quantity',
  'qty',
  'used_quantity',
  'usedQuantity',
  'applied_quantity',
  'appliedQuantity',
]
const batchFields = ['batch_no', 'batchNo', 'batch', 'lot_no', 'lotNo']
const timeFields = ['created_at', 'createdAt', 'timestamp', 'created', 'record_time']

const isRecord = (value: unknown): value is Row => typeof value === 'object' && value !== null

/** A record may be flat, hold its part in `part`, or hold its line in `items`; `parts` knows what it leaves out. */
export function readMaterial(record: Row, parts: readonly Row[] = []): MaterialRecord {
  const [first] = readList(record.items)
  const line = isRecord(first) ? first : {}
  const part = record.part || line.part
  const text = (fields: string[]) => firstText(record, fields) || firstText(line, fields)

  const part_id = text(partIdFields) || firstText(part, ['part_id', 'spare_part_id'])
  const known = part_id && parts.find((entry) => [entry.spare_part_id, entry.part_id].includes(part_id))
  const part_code =
    text(codeFields) ||
    firstText(part, ['part_code', 'spare_part_code', 'part_no', 'part_number', 'code']) ||
    firstText(known, ['part_number', 'spare_part_id', 'part_no', 'part_code'])
  const part_name =
    text(nameFields) ||
    firstText(part, ['name', 'part_name', 'material_name']) ||
    firstText(known, ['name', 'part_name'])
  const quantity = Number(
    firstOf(record, quantityFields, 'present') ?? firstOf(line, quantityFields, 'present'),
  )
  const created_at = text(timeFields)
  return {
    ...record,
    ...line,
    id: text(idFields) || `${part_id || part_code || 'material'}-${created_at || Date.now()}`,
    part_id,
    part_code,
    part_name,
    quantity: Number.isFinite(quantity) ? quantity : 0,
    batch_no: text(batchFields),
    created_at,
  }
}

const log = (level: 'warn' | 'error', ...parts: unknown[]) =>
  writeLog(level, 'components/work-order-drawer', '[WorkOrderDrawer]', ...parts)

/** Follows the group that is shown: another record object reads them anew, a change inside it doesn't. */
export function useMaterialSummary(shown: () => HierarchyGroup | null) {
  const rows = shallowRef<readonly MaterialRecord[]>([])
  const loading = ref(false)
  const latest = useLatest()
  const parts = useOptions<Row>(async () => {
    try {
      return readList<Row>(await getSpareParts({ page_size: 200 }))
    } catch (error) {
      log('error', 'spare parts not loaded:', error)
      return []
    }
  })

  async function booked(orderId: string): Promise<Row[]> {
    try {
      return readList<unknown>(await getWorkOrderMaterials(orderId)).filter(isRecord)
    } catch (error) {
      log('warn', `materials of ${orderId} not loaded:`, error)
      return []
    }
  }

  async function find(orderIds: string[]): Promise<MaterialRecord[]> {
    const sent = (await Promise.all(orderIds.map(booked))).flat()
    const known = sent.length > 0 ? await parts.ensure() : parts.options.value
    const waiting = await pendingRows('material', orderIds, (entry, body) => ({
      ...waitingMaterial(entry, body, '备件'),
      part_code: firstText(body, ['part_code', 'spare_part_code', 'part_no', 'part_number']),
    }))
    return [...sent, ...waiting].map((record) => readMaterial(record, known))
  }

  watch(
    shown,
    async (group) => {
      latest.drop()
      rows.value = []
      const orderIds = group ? childrenOf(group).flatMap((order) => order.work_order_id || []) : []
      loading.value = orderIds.length > 0
      if (!loading.value) return
      const isCurrent = latest.start()
      try {
        const found = await find(orderIds)
        if (isCurrent()) rows.value = found
      } catch (error) {
        log('error', 'materials not loaded:', error)
      } finally {
        if (latest.isLast(isCurrent)) loading.value = false
      }
    },
    { immediate: true },
  )

  return { rows, loading: readonly(loading) }
}
