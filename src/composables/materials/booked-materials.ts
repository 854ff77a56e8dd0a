/**
 * Spare parts booked on orders: those that the server has, and those that still wait on this device. The drawers of one
 * order or group read them once and share them.
 */
import { computed, proxyRefs, shallowRef } from 'vue'
import { mergeMaterials, readMaterials, waitingMaterial } from '@/records/materials'
import type { MaterialRecord } from '@/types'
import { getWorkOrderMaterials } from '@/utils/api'
import { known } from '../reading/known'
import { useLatest } from '../reading/latest'
import { pendingRows, strikeArrived } from '../writing/offline-queue'
import { useBus } from '@/platform/bus'

export interface BookedMaterials {
  /** In the order of the orders, each with its order's id in `_source_wo_id`; what waits stands behind. */
  readonly rows: readonly MaterialRecord[]
  /** Of one of the orders nothing is known yet. */
  readonly loading: boolean
  /** Of all orders something is known, if only from before. */
  readonly known: boolean
  /** Some orders couldn't be read: of those the rows from before are shown, if there are any. */
  readonly failed: boolean
  /** Reads them, unless that was done within `maxAge` ms. */
  show(orderIds: readonly string[], maxAge?: number): Promise<void>
  /** What waits now, beside the records that are shown. */
  showWaiting(): Promise<void>
  /** The server has saved these records, and perhaps changed others. */
  add(orderId: string, saved?: readonly MaterialRecord[]): void
}

const ofOrder = (orderId: string) =>
  known(`materials ${orderId}`, async () => readMaterials(await getWorkOrderMaterials(orderId)))

export function useBookedMaterials(): BookedMaterials {
  const orderIds = shallowRef<readonly string[]>([])
  const waiting = shallowRef<MaterialRecord[]>([])
  const latest = useLatest()
  const orders = computed(() => orderIds.value.map((id) => ({ id, ...ofOrder(id) })))

  async function showWaiting() {
    const isCurrent = latest.start()
    for (const { id, value } of orders.value) {
      // One after the other: they share one queue.
      if (value.value?.length) await strikeArrived('material', id, value.value)
    }
    const found = await pendingRows('material', orderIds.value, (entry, body) => ({
      ...waitingMaterial(entry, body),
      _source_wo_id: entry.metadata.workOrderId,
    }))
    if (isCurrent()) waiting.value = found
  }

  useBus('tenant-changed', () => (orderIds.value = waiting.value = []))

  const state = {
    rows: computed(() => [
      ...orders.value.flatMap(({ id, value }) =>
        (value.value ?? []).map((record) => ({ ...record, _source_wo_id: id })),
      ),
      ...waiting.value,
    ]),
    loading: computed(() => orders.value.some(({ value, loading }) => loading.value && !value.value)),
    known: computed(() => orders.value.every(({ value }) => value.value !== undefined)),
    failed: computed(() => orders.value.some(({ failed }) => failed.value)),
    async show(ids: readonly string[], maxAge?: number) {
      if (ids.join() !== orderIds.value.join()) waiting.value = []
      orderIds.value = [...ids]
      const reading = Promise.all(orders.value.map(({ read, load }) => (maxAge ? read(maxAge) : load())))
      await showWaiting()
      await reading
      // Some of them may have turned out to have arrived.
      if (waiting.value.length) await showWaiting()
    },
    showWaiting,
    add(orderId: string, saved?: readonly MaterialRecord[]) {
      const { value, set, load } = ofOrder(orderId)
      const merge = () => set(mergeMaterials(value.value ?? [], readMaterials(saved)))
      merge()
      void load().then(merge).then(showWaiting)
    },
  }
  return proxyRefs(state)
}
