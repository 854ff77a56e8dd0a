/** What comes in for a request: its lines, what a label says of them, and what the server gets. */
import type { PurchaseItem, PurchaseReceipt, Receipts } from '@/types'
import { rounded } from '@/utils/decimals'
import { anyHolds, matchExact } from '@/utils/text/match'
import { numberProblem, typedNumber } from '@/utils/text/typed-number'
import { t } from './texts'

export interface ReceiptLine {
  request_item_id: string
  spare_part_id: string
  spare_part_name: string
  part_no: string
  ordered_qty: number
  /** 0 when nobody knows: then nothing limits the quantity. */
  remaining_qty: number
  /** As typed. */
  received_qty: string
  unit_price: string
  batch_no: string
  isScanned: boolean
}

export interface ReceiptForm {
  store: string
  remark: string
  /** Null until it is known what is still to come. */
  lines: ReceiptLine[] | null
  /** The receipts that its lines reckon with. */
  before: string[]
}

const idOf = ({ id, request_item_id }: PurchaseItem) => String(id || request_item_id || '')

/** What is still to come; when nothing is, all lines, for more may have come than was ordered. */
export function receiptLines(
  progress: Receipts['progress'],
  ordered: readonly PurchaseItem[] = [],
): ReceiptLine[] {
  const open = progress.filter((line) => Number(line.remaining_qty) > 0)
  const lines = open.length
    ? open.map((line) => ({ ...line, name: '', quantity: undefined }))
    : ordered.map((line) => ({
        ...line,
        request_item_id: idOf(line),
        ordered_qty: line.quantity,
        remaining_qty: 0,
      }))
  return lines.map((line) => {
    const same = ordered.find((one) => idOf(one) === line.request_item_id)
    const remaining_qty = Number(line.remaining_qty) || 0
    return {
      request_item_id: line.request_item_id ?? '',
      spare_part_id: line.spare_part_id ?? '',
      spare_part_name: line.spare_part_name || line.name || '',
      part_no: line.part_no || ordered.find((one) => one.spare_part_id === line.spare_part_id)?.part_no || '',
      ordered_qty: Number(line.ordered_qty) || 0,
      remaining_qty,
      received_qty: String(remaining_qty),
      unit_price: String(line.unit_price ?? same?.unit_price ?? 0),
      batch_no: '',
      isScanned: false,
    }
  })
}

/** The line that the code names: in full, then by its end, then in its name. */
export function findLine<T extends Pick<ReceiptLine, 'spare_part_id' | 'part_no' | 'spare_part_name'>>(
  lines: readonly T[],
  partCode: string,
): T | undefined {
  const code = partCode.toLowerCase()
  if (!code) return undefined
  const codes = (line: T) => [line.spare_part_id, line.part_no].map((one) => one.toLowerCase())
  return (
    matchExact(lines, partCode, ['spare_part_id', 'part_no'])[0] ??
    lines.find((line) => codes(line).some((one) => one.endsWith(code))) ??
    lines.find((line) => anyHolds([line.spare_part_name], partCode))
  )
}

const comes = ({ received_qty }: ReceiptLine) => typedNumber(received_qty) > 0

/** What keeps the goods from being booked, '' when nothing does. */
export function receiptProblem({ lines: all, store }: Pick<ReceiptForm, 'lines' | 'store'>): string {
  const lines = all ?? []
  if (!store) return t('selectStorageLocationRequired')
  const unreadable = lines.flatMap((line) => [
    numberProblem(line.received_qty, `${line.spare_part_name} · ${t('currentQty')}`),
    numberProblem(line.unit_price, `${line.spare_part_name} · ${t('unitPrice')}`),
  ])
  const first = unreadable.find(Boolean)
  if (first) return first
  if (!lines.some(comes)) return t('fillAtLeastOneQuantity')
  const over = lines.find(
    ({ remaining_qty, received_qty }) => remaining_qty > 0 && typedNumber(received_qty) > remaining_qty,
  )
  return over ? t('quantityExceedsRemaining', { name: over.spare_part_name }) : ''
}

export function receiptBody({ lines, store, remark }: ReceiptForm) {
  const items = (lines ?? []).filter(comes).map((line) => ({
    request_item_id: line.request_item_id,
    spare_part_id: line.spare_part_id,
    spare_part_name: line.spare_part_name,
    received_qty: typedNumber(line.received_qty),
    unit_price: typedNumber(line.unit_price),
    batch_no: line.batch_no || null,
  }))
  return { storage_location_id: store, remark: remark || null, items }
}
export type ReceiptBody = ReturnType<typeof receiptBody>

/** All that a receipt tells of its lines. Some servers name the parts, and leave out their ids. */
export const goodsIn = (items: PurchaseReceipt['items'] = [], lines: readonly ReceiptLine[] | null = []) =>
  items.map(({ spare_part_id, spare_part_name, received_qty }) => {
    const named = lines?.find((line) => line.spare_part_name === spare_part_name)
    return `${spare_part_id || named?.spare_part_id} × ${Number(received_qty)}`
  })

export const receiptId = (receipt: PurchaseReceipt) => String(receipt.id || receipt.receipt_id || '')

/** The progress as it is with these goods, until it is read again: nobody books them twice. */
export const withReceipt = ({ receipts, progress }: Receipts, { items }: ReceiptBody): Receipts => ({
  receipts,
  progress: progress.map((line) => {
    const come = items.find((one) => one.request_item_id === line.request_item_id)?.received_qty ?? 0
    return {
      ...line,
      received_qty: rounded(Number(line.received_qty ?? 0) + come),
      remaining_qty: Math.max(0, rounded(Number(line.remaining_qty ?? 0) - come)),
    }
  }),
})
