/** The sheet in which arrived goods are booked. */
import { computed, ref, toRaw } from 'vue'
import { parseLabel, scanCode } from '@/composables/asking/scan'
import { useStockList } from '@/composables/materials/spare-parts'
import { useRecordForm } from '@/composables/writing/record-form'
import { loading } from '@/platform/messages/loading'
import { toast } from '@/platform/messages/toast'
import { readPartLabel } from '@/records/part-label'
import type { PurchaseReceipt, Receipts, SparePartOption } from '@/types'
import { addPurchaseReceipt, getPurchaseRequestReceipts, getSpareParts } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { RequestError } from '@/utils/server/request-error'
import { anyHolds } from '@/utils/text/match'
import { buildOptions } from '@/utils/text/options'
import { typedNumber } from '@/utils/text/typed-number'
import { soon } from '@/utils/within'
import type { ShownRequest } from './detail'
import {
  findLine,
  goodsIn,
  receiptBody,
  receiptId,
  receiptLines,
  receiptProblem,
  withReceipt,
  type ReceiptBody,
  type ReceiptForm,
  type ReceiptLine,
} from './receipt'
import { t } from './texts'

const idFields = ['value', 'location_id', 'storage_location_id', 'id']
const nameFields = ['label', 'full_path', 'location_name', 'name']

/** The server may know the part by another of its codes. */
async function searchLine(lines: readonly ReceiptLine[], keyword: string) {
  const parts = await soon(getSpareParts({ keyword, size: 5 }))
  // Many parts are "for" another one: a name that holds the code names no part.
  const found = (parts as Partial<SparePartOption>[] | undefined)?.find(
    (part) =>
      anyHolds([part.spare_part_id, part.part_no, part.part_number], keyword) ||
      !anyHolds([part.name, part.spare_part_name], keyword),
  )
  if (!found) return undefined
  return lines.find(
    (line) =>
      line.spare_part_id === found.spare_part_id || (line.part_no !== '' && line.part_no === found.part_no),
  )
}

/** With what a receipt will tell of it. */
type Booking = ReceiptBody & { goods: string[] }

export function useReceiving({ request, receipts }: ShownRequest) {
  const scanned = ref('')
  const stores = useStockList('storage places')
  let id = ''
  /** What has come in, as it was read just before the goods are booked. */
  let latest: Receipts | undefined
  /** Without those that the lines reckon with. */
  const added = (): PurchaseReceipt[] =>
    latest?.receipts.filter((one) => !form.value.before.includes(receiptId(one))) ?? []

  const writing = useRecordForm<ReceiptForm, PurchaseReceipt, Booking>({
    draft: 'receipt',
    empty: () => ({ store: '', remark: '', lines: null, before: [] }),
    bodyOf(written) {
      const body = receiptBody(written)
      return { ...body, goods: goodsIn(body.items) }
    },
    said: ({ items }): Partial<Booking> => ({
      // It may be looked for before its lines are in the form.
      goods: goodsIn(items, form.value.lines ?? receiptLines([], request.value.value?.items)),
    }),
    labels: () => ({
      storage_location_id: t('receiveWarehouse'),
      remark: t('remark'),
      items: t('receiptItemsTitle'),
      goods: t('receiptItemsTitle'),
    }),
    name: () => request.value.value?.title ?? id,
    problem: receiptProblem,
    server: {
      async newest() {
        latest = undefined
        latest = await getPurchaseRequestReceipts(id)
        return latest.receipts
      },
      idOf: receiptId,
      needsNewest: true,
      read: async (wanted) => added().find((receipt) => receiptId(receipt) === wanted) ?? null,
      async create({ goods: _, ...body }) {
        if (added().length) {
          followOthers(latest!)
          // As the server refuses what can't be booked: nothing went out.
          throw new RequestError(t('receivedByOther'), 409)
        }
        await addPurchaseReceipt(id, body)
        return ''
      },
    },
    failure: () => [t('receiptFailed')],
    saved({ body, isFormer }) {
      if (isFormer) toast(t('receivedBefore'), { duration: 5000 })
      else toast(t('receiptSuccess'), { icon: 'success' })
      if (receipts.value.value) receipts.set(withReceipt(receipts.value.value, body))
    },
  })
  const { form } = writing

  /** Goods that a colleague has booked meanwhile don't come again: of each line only what is left can be meant. */
  function followOthers({ receipts: all, progress }: Receipts): void {
    form.value.before = all.map(receiptId)
    for (const line of form.value.lines ?? []) {
      const left = progress.find((one) => one.request_item_id === line.request_item_id)?.remaining_qty
      if (left === undefined) continue
      line.remaining_qty = Number(left) || 0
      if (typedNumber(line.received_qty) > line.remaining_qty) line.received_qty = String(line.remaining_qty)
    }
  }

  /** What is still to come may have changed since the request was read. */
  async function readLines(): Promise<void> {
    if (form.value.lines) return
    await receipts.load()
    // A silent reload may have taken its place.
    if (receipts.loading.value) await receipts.read()
    const read = receipts.value.value
    // An older progress would offer goods again that were booked since.
    if (form.value.lines || !read || receipts.failed.value) return
    writing.fillIn({
      lines: receiptLines(read.progress, request.value.value?.items),
      before: read.receipts.map(receiptId),
    })
  }

  const start = writing.whenFree(async (): Promise<void> => {
    id = request.value.value!.request_id
    scanned.value = ''
    void stores.ensure()
    await writing.open('', undefined, undefined, id)
    void readLines()
  })

  return {
    ...writing,
    scanned,
    stores,
    storeOptions: computed(() =>
      buildOptions(stores.options.value, idFields, nameFields).map((option) => ({
        ...option,
        hint: String(option.raw.code ?? ''),
      })),
    ),
    /** Nobody can tell what is still to come. */
    failed: computed(() => receipts.failed.value && !receipts.loading.value),
    readLines,
    start,
    close() {
      void writing.discard()
    },
    /** Ticks the line of a label and takes over its batch. */
    async scan(): Promise<ReceiptLine | undefined> {
      const { lines } = form.value
      scanned.value = ''
      const text = await scanCode({ empty: '', failed: t('scanFailedRetry') })
      if (!text || !lines) return undefined
      const end = loading(translate('common.loading'))
      const { partCode, batch } = readPartLabel(text, await parseLabel(text))
      const line = findLine(lines, partCode) ?? (partCode ? await searchLine(lines, partCode) : undefined)
      end()
      // Closed, or opened anew meanwhile.
      if (!writing.isOpen.value || toRaw(lines) !== toRaw(form.value.lines)) return undefined
      scanned.value = line ? `${t('scanMatched')}: ${line.spare_part_name}` : `${t('scanMismatch')}: ${text}`
      toast(scanned.value, line && { icon: 'success' })
      if (!line) return undefined
      line.isScanned = true
      line.batch_no ||= batch
      return line
    },
  }
}
export type Receiving = ReturnType<typeof useReceiving>
