/** A quotation while it is written, what keeps it from being saved, and what is sent. */
import { orderOf, type ReportFinding } from '@/components/quotation/findings'
import { isOffered, partName, type Quotation, type SourceReport } from '@/components/quotation/quotation'
import { lineProblem, typedTotal } from '@/components/goods/goods'
import { thisMonth, type Period } from '@/components/period-sheet/period'
import { translate } from '@/utils/i18n'
import { firstText } from '@/utils/server/replies'
import { todayYmd } from '@/utils/text/format'
import { numberProblem, typedNumber } from '@/utils/text/typed-number'
import { buildEditableItem, itemBody, type QuotationEditorRow } from './rows'

export interface QuotationForm {
  title: string
  /** YYYY-MM-DD or ''. */
  quotation_date: string
  /**
   * Kept as typed, so that unreadable input can be shown and named; it becomes a number only in
   * `totalOf` and `quotationBody`.
   */
  service_charge: string
  /** The customer with the time of the service. */
  period: Period
  /** Those whose findings are among the rows, in the order in which they were chosen. */
  reports: SourceReport[]
  rows: QuotationEditorRow[]
}

const t = (key: string) => translate(`quotationCreateMobile.${key}`)
/**
 * The first of the three fields that holds a text; '' when none does.
 */
export const reportId = (report: SourceReport): string =>
  firstText(report, ['report_id', 'aggregate_report_id', 'id'])

/**
 * A function, so that each form gets its own arrays and the date of the day it is opened.
 */
export const emptyForm = (): QuotationForm => ({
  title: '',
  quotation_date: todayYmd(),
  service_charge: '',
  period: thisMonth(),
  reports: [],
  rows: [],
})

/**
 * Missing values become '', as the fields expect. A report without an id is dropped, because only
 * ids are sent back, and rows that aren't offered don't come into the form.
 */
export const formOf = (quotation: Quotation): QuotationForm => ({
  title: quotation.title ?? '',
  quotation_date: quotation.quotation_date ?? '',
  service_charge: String(quotation.service_charge ?? ''),
  period: {
    from: quotation.period_start ?? '',
    to: quotation.period_end ?? '',
    choice: quotation.customer_id ?? '',
    name: quotation.customer_name ?? '',
  },
  reports: (quotation.aggregate_reports ?? []).filter((report) => reportId(report)),
  rows: (quotation.items ?? []).filter(isOffered).map(buildEditableItem),
})

/** NaN while something can't be read. */
export const totalOf = ({ rows, service_charge }: QuotationForm): number =>
  typedTotal(rows) + typedNumber(service_charge)

/** '' when nothing does. */
export function formProblem({ period, rows, service_charge }: QuotationForm): string {
  // Only the first problem is told: customer, rows, parts, then the numbers.
  if (!period.choice) return t('customerRequired')
  if (!rows.length) return t('itemRequired')
  // A row that comes from a report needs a part; one added by hand may do without.
  if (rows.some((row) => row.source_report_id && !row.part_id)) return t('partRequired')
  const labels = { quantity: t('qty'), price: t('unitPrice') }
  // A row without a name is called by its position, counted from 1.
  const problems = rows.map((row, at) => lineProblem(row, partName(row) || `${t('items')} ${at + 1}`, labels))
  // The service charge is checked before the rows; '' stands for no problem and is skipped.
  return [numberProblem(service_charge, t('serviceCharge')), ...problems].find(Boolean) ?? ''
}

/**
 * Call it for sending only when `formProblem` answers '': an unreadable charge would be NaN, which
 * JSON turns into null. Emptied texts and dates go out as null, not as ''.
 */
export const quotationBody = (form: QuotationForm, findings: readonly ReportFinding[]) => ({
  customer_id: form.period.choice,
  customer_name: form.period.name || null,
  title: form.title || null,
  period_start: form.period.from || null,
  period_end: form.period.to || null,
  quotation_date: form.quotation_date || null,
  service_charge: typedNumber(form.service_charge),
  items: form.rows.map((row) => itemBody(row, orderOf(row, findings))),
  aggregate_report_ids: form.reports.map(reportId),
})
export type QuotationPayload = ReturnType<typeof quotationBody>
