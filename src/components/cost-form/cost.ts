/** A cost line of a work order: what its form holds, what is sent, and what there is to choose from. */
import { computed } from 'vue'
import { useOptions } from '@/composables/reading/options'
import { useRecordForm } from '@/composables/writing/record-form'
import { toast } from '@/platform/messages/toast'
import type { CostLine } from '@/types'
import {
  addWorkOrderCostItem,
  getLaborRateOptions,
  getSupplierOptions,
  getWorkOrderCostItems,
  updateWorkOrderCostItem,
} from '@/utils/api'
import { translate } from '@/utils/i18n'
import { todayYmd } from '@/utils/text/format'
import { typedNumber } from '@/utils/text/typed-number'
import { buildOptions } from '@/utils/text/options'
import { costType } from '@/vocabulary/order-forms'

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

const emptyCost = (): CostEntry => ({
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
  cost_date: (line.cost_date ?? '').slice(0, 10),
})

/** What keeps it from being sent, '' when nothing does. */
function costProblem({ cost_type, quantity, unit_price }: CostEntry): string {
  const t = (key: string) => translate(`workorderDetail.costSection.${key}`)
  if (!cost_type) return t('typeMissing')
  if (!(typedNumber(quantity) > 0)) return t('quantityInvalid')
  return typedNumber(unit_price) > 0 ? '' : t('unitPriceInvalid')
}

const costBody = (entry: CostEntry) =>
  ({
    cost_type: entry.cost_type,
    description: entry.description.trim(),
    quantity: typedNumber(entry.quantity),
    unit_price: typedNumber(entry.unit_price),
    labor_rate_id: entry.labor_rate_id || undefined,
    supplier_id: entry.supplier_id || undefined,
    receipt_no: entry.receipt_no.trim(),
    cost_date: entry.cost_date,
  }) satisfies Record<keyof CostEntry, unknown>

type CostBody = ReturnType<typeof costBody>

/**
 * The form of a cost line. What one screen has kept of it comes back on any other that has the form of the same order.
 * `saved` gets the line as the server has it.
 */
export function useCostForm(order: () => string, saved: (line: CostLine) => unknown) {
  const t = (key: string) => translate(`workorderDetail.costSection.${key}`)
  const writing = useRecordForm<CostEntry, CostLine, CostBody>({
    draft: 'cost',
    empty: emptyCost,
    bodyOf: costBody,
    said: (line) => costBody(costEntryOf(line)),
    labels: () => ({
      cost_type: t('costType'),
      labor_rate_id: t('laborRate'),
      supplier_id: t('supplier'),
      description: { name: t('description'), isText: true },
      quantity: t('quantity'),
      unit_price: t('unitPrice'),
      receipt_no: { name: t('receiptNo'), isText: true },
      cost_date: t('costDate'),
    }),
    name: ({ cost_type, description }) => description || costType.tag(cost_type).text,
    problem: costProblem,
    server: {
      newest: () => getWorkOrderCostItems(order()),
      idOf: lineId,
      read: async (id) => (await getWorkOrderCostItems(order())).find((line) => lineId(line) === id) ?? null,
      create: async (body) => lineId({ ...(await addWorkOrderCostItem(order(), body)) }),
      update: async (id, body) => void (await updateWorkOrderCostItem(order(), id, body)),
    },
    failure: (isNew) => [t(isNew ? 'addFailed' : 'editFailed')],
    saved({ id, body, isNew }) {
      toast(t(isNew ? 'addSuccess' : 'editSuccess'), { icon: 'success' })
      saved({ ...body, id } as CostLine)
    },
  })
  return {
    ...writing,
    problem: computed(() => costProblem(writing.form.value) || false),
    /** Without a line it is a new one. */
    open: (line?: CostLine) =>
      writing.open(
        line && lineId(line),
        line && { ...costEntryOf(line), cost_date: costEntryOf(line).cost_date || todayYmd() },
        line,
        order(),
      ),
  }
}

/** The lines with one that was just written. One without a number can't be told from others: it waits for the server. */
export const withLine = (lines: readonly CostLine[], line: CostLine): CostLine[] =>
  lineId(line) ? [...lines.filter((other) => lineId(other) !== lineId(line)), line] : [...lines]

/** Read once for a screen and tenant; a failed list is asked for again when its field opens. */
export function useCostOptions() {
  return {
    rates: useOptions(async () => buildOptions(await getLaborRateOptions(), ['id'], ['name'])),
    suppliers: useOptions(async () =>
      buildOptions(
        await getSupplierOptions(),
        ['id', 'supplier_id', 'value'],
        ['name', 'short_name', 'label', 'code'],
      ),
    ),
  }
}

export type CostOptions = ReturnType<typeof useCostOptions>
