/** A cost line of a work order: what its form holds, what is sent, and what there is to choose from. */
import { useOptions } from '@/composables/reading/options'
import { merging } from '@/composables/writing/changes'
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import { patience } from '@/platform/patience'
import type { CostLine } from '@/types'
import {
  addWorkOrderCostItem,
  getLaborRateOptions,
  getSupplierOptions,
  getWorkOrderCostItems,
  updateWorkOrderCostItem,
} from '@/utils/api'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { todayYmd } from '@/utils/text/format'
import { typedNumber } from '@/utils/text/typed-number'
import { buildOptions } from '@/utils/text/options'
import { readList } from '@/utils/server/replies'
import { within } from '@/utils/within'
import type { costType } from '@/vocabulary/order-forms'

export type { CostLine }

export interface CostEntry {
  cost_type: keyof typeof costType.words | null
  labor_rate_id: string
  supplier_id: string
  description: string
  /** As typed. */
  quantity: string
  unit_price: string
  receipt_no: string
  cost_date: string
}

export const emptyCost = (): CostEntry => ({
  cost_type: null,
  labor_rate_id: '',
  supplier_id: '',
  description: '',
  quantity: '1',
  unit_price: '',
  receipt_no: '',
  cost_date: todayYmd(),
})

export const lineId = (line: CostLine): string => String(line.id ?? line.cost_item_id ?? '')

/** A line back in the form, to be changed. */
export const costEntryOf = (line: CostLine): CostEntry => ({
  cost_type: line.cost_type as CostEntry['cost_type'],
  labor_rate_id: line.labor_rate_id || '',
  supplier_id: line.supplier_id || '',
  description: line.description || '',
  quantity: String(line.quantity ?? 1),
  unit_price: String(line.unit_price ?? 0),
  receipt_no: line.receipt_no || '',
  cost_date: line.cost_date || todayYmd(),
})

/** The text key of what is missing; null when nothing is. */
export function costProblem({ cost_type, quantity, unit_price }: CostEntry): string | null {
  if (!cost_type) return 'workorderDetail.costSection.typeMissing'
  if (!(typedNumber(quantity) > 0)) return 'workorderDetail.costSection.quantityInvalid'
  return typedNumber(unit_price) > 0 ? null : 'workorderDetail.costSection.unitPriceInvalid'
}

const costBody = (entry: CostEntry) => ({
  cost_type: entry.cost_type,
  description: entry.description.trim(),
  quantity: typedNumber(entry.quantity),
  unit_price: typedNumber(entry.unit_price),
  labor_rate_id: entry.labor_rate_id || undefined,
  supplier_id: entry.supplier_id || undefined,
  receipt_no: entry.receipt_no.trim(),
  cost_date: entry.cost_date,
})

type CostBody = ReturnType<typeof costBody>

/** Whether the server's line says what was sent. */
function isSameCost(line: CostLine, body: CostBody): boolean {
  return (
    line.cost_type === body.cost_type &&
    Number(line.quantity) === body.quantity &&
    Number(line.unit_price) === body.unit_price &&
    (line.description ?? '') === body.description &&
    (line.receipt_no ?? '') === body.receipt_no &&
    (line.labor_rate_id || undefined) === body.labor_rate_id &&
    (line.supplier_id || undefined) === body.supplier_id &&
    (line.cost_date ?? '').slice(0, 10) === body.cost_date
  )
}

/** Who may not see an order's costs may still add some. */
const readBefore = (orderId: string) =>
  within(patience, getWorkOrderCostItems(orderId)).catch((error: unknown): CostLine[] => {
    if (isRefusal(statusOf(error))) return []
    throw error
  })

export interface TriedCost extends Tried {
  /** The new line of this form that nobody has answered, or its number once it has arrived after all. */
  sent?: CostBody
  made?: string
  /** The lines that were there before: an equal one among them isn't it. */
  before?: string[]
}

/** A line that is being changed. */
export interface ChangedCost {
  item: string
  /** What its form held when it was opened, and what was sent from it. */
  known: readonly CostEntry[]
}

/** As the server would give it back: "2.50" is no other quantity than 2.5. */
const plain = (entry: CostEntry) => costEntryOf(costBody(entry) as CostLine)

/** What a colleague has changed in the line meanwhile stays. Null when it isn't to be sent. */
async function merged(
  orderId: string,
  entry: CostEntry,
  { item, known }: ChangedCost,
): Promise<CostEntry | null> {
  const now = (await readBefore(orderId)).find((line) => lineId(line) === item)
  if (!now) return entry
  const t = (key: string) => translate(`workorderDetail.costSection.${key}`)
  const { fields, mayReplace } = merging()
  const both = fields(plain(costEntryOf(now)), plain(entry), known.map(plain), {
    cost_type: t('costType'),
    labor_rate_id: t('laborRate'),
    supplier_id: t('supplier'),
    description: t('description'),
    quantity: t('quantity'),
    unit_price: t('unitPrice'),
    receipt_no: t('receiptNo'),
    cost_date: t('costDate'),
  })
  return (await mayReplace()) ? { ...entry, ...both } : null
}

/**
 * Adds a line to an order, or changes one. One whose answer got lost is looked for before it is
 * sent again. `shown`: the order's lines, if they are known.
 */
export function useCostWrite(tried: TriedCost = { unsure: {} }) {
  const write = useSureWrite<CostLine | null>(tried)
  /** The last line of each order that was booked here: lines without it are older, and would take it for the next. */
  const booked = new Map<string, string>()
  const isCurrent = (orderId: string, lines: readonly CostLine[]) =>
    !booked.has(orderId) || lines.some((line) => lineId(line) === booked.get(orderId))

  const keyOf = (orderId: string, body: CostBody) => JSON.stringify(['add', orderId, body])
  async function findAdded(orderId: string, body: CostBody): Promise<CostLine | undefined> {
    const { before } = tried
    if (!before) return undefined
    const lines = await getWorkOrderCostItems(orderId)
    return lines.find((line) => !before.includes(lineId(line)) && isSameCost(line, body))
  }
  /** The line that has arrived after all: what was changed in the form since then goes into it. */
  async function findMade(orderId: string, body: CostBody): Promise<string> {
    const { sent } = tried
    if (!tried.made && sent && JSON.stringify(sent) !== JSON.stringify(body)) {
      const key = keyOf(orderId, sent)
      const found = await write.lookFor(key, () => findAdded(orderId, sent))
      if (found) tried.made = lineId(found as CostLine)
      delete tried.unsure[key]
    }
    return tried.made ?? ''
  }
  const add = (orderId: string, body: CostBody, shown?: readonly CostLine[]) =>
    write(
      keyOf(orderId, body),
      async () => {
        tried.before = undefined
        const before = shown && isCurrent(orderId, shown) ? shown : await readBefore(orderId)
        Object.assign(tried, { sent: body, before: before.map(lineId) })
        return addWorkOrderCostItem(orderId, body)
      },
      () => findAdded(orderId, body),
    )
  const put = (orderId: string, item: string, body: CostBody) =>
    write(
      JSON.stringify([orderId, item, body]),
      () => updateWorkOrderCostItem(orderId, item, body),
      async () =>
        (await getWorkOrderCostItems(orderId)).find(
          (line) => lineId(line) === item && isSameCost(line, body),
        ),
    )

  /** Resolves with the server's line, or with nothing when it isn't to be sent. */
  return async (
    orderId: string,
    entry: CostEntry,
    shown?: readonly CostLine[],
    change?: ChangedCost,
  ): Promise<CostLine | undefined> => {
    const whole = change ? await merged(orderId, entry, change) : entry
    if (!whole) return undefined
    const body = costBody(whole)
    const item = change?.item ?? (await findMade(orderId, body))
    const reply = await (item ? put(orderId, item, body) : add(orderId, body, shown))
    const line = { ...body, ...reply } as CostLine
    booked.set(orderId, lineId(line))
    return line
  }
}

/** The lines with one that was just written. One without a number can't be told from others: it waits for the server. */
export const withLine = (lines: readonly CostLine[], line: CostLine): CostLine[] =>
  lineId(line) ? [...lines.filter((other) => lineId(other) !== lineId(line)), line] : [...lines]

/** Read once for a screen and tenant; a failed list is asked for again when its field opens. */
export function useCostOptions() {
  return {
    rates: useOptions(async () =>
      buildOptions(readList<Record<string, unknown>>(await getLaborRateOptions()), ['id'], ['name']),
    ),
    suppliers: useOptions(async () =>
      buildOptions(
        readList<Record<string, unknown>>(await getSupplierOptions(), ['data', 'items']),
        ['id', 'supplier_id', 'value'],
        ['name', 'short_name', 'label', 'code'],
      ),
    ),
  }
}

export type CostOptions = ReturnType<typeof useCostOptions>
