/** A new report: for whom and when, and which inspections go into it. */
import { computed, watch } from 'vue'
import { isBackwards, isNarrowed, thisMonth, type Period } from '@/components/period-sheet/period'
import { useLoad } from '@/composables/reading/load'
import { backOr } from '@/composables/screen/leave'
import { useRecordForm } from '@/composables/writing/record-form'
import { replaceAll, type Page } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import type { AggregateReport } from '@/types'
import { apiRequest, createAggregateReport, getAggregateReport, getAggregateReports } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { query } from '@/utils/server/address'
import { readList } from '@/utils/server/replies'
import { todayYmd } from '@/utils/text/format'
import {
  fullDayOf,
  halvesOf,
  limit,
  periodOf,
  sourceRows,
  type SourceBill,
  type SourceRow,
} from './source-bills'

/** After a success, in milliseconds. */
const timeToRead = 1200

const t = (key: string, params?: Record<string, unknown>) => translate(`aggregateReportMobile.${key}`, params)

interface ReportForm {
  title: string
  type: string
  /** The customer with the time of the inspections. */
  period: Period
  /** Rows that don't go into it, of those that were found. */
  left: string[]
}
/**
 * Made anew at each call, so that the title has the date and the language of that moment. Nothing
 * is left out at first, which means that whatever a search finds is ticked.
 */
const emptyForm = (): ReportForm => ({
  title: `${todayYmd()}_${t('listTitle')}`,
  type: 'monthly',
  period: thisMonth(),
  left: [],
})

interface ReportBody {
  title: string
  customer_id: string | null
  period_start: string
  period_end: string
  report_type: string
  source_work_order_ids: string[]
}

/** Where there may be more than the server names at once, each half of the period is asked for, too. */
async function findBills(period: Period): Promise<SourceBill[]> {
  const { choice: customer_id, name: customer_name, from: date_from, to: date_to } = period
  const wanted = { limit, customer_id, customer_name, date_from, date_to }
  const reply = await apiRequest(`/api/v1/aggregate-reports/search-source-bills${query(wanted)}`)
  const found = readList<SourceBill>(reply)
  // 499 are surely all there are. Exactly 500 may be all or not, so the halves are asked for.
  if (found.length < limit) return found
  // A single day has no halves, which ends the recursion with what the server has named. If one
  // half fails, the whole search fails.
  const rest = await Promise.all(halvesOf(period).map((half) => findBills({ ...period, ...half })))
  // The halves name again what the first reply had. With 500 at first and halves of 300 and 400,
  // 1200 entries come down to 700 orders.
  return [...new Map([found, ...rest].flat().map((bill) => [bill.work_order_id, bill])).values()]
}

export const leave = () => backOr(() => replaceAll('aggregate-report'))

export function useCreation(page: Page) {
  // Depends on the ticked orders as well as on the form. chosen is declared further down, so
  // neither this nor problemOf may be called before useCreation has got that far.
  function bodyOf({ title, type, period }: ReportForm): ReportBody {
    // An open start or end is filled from the ticked orders: finished on 2024-03-05 and
    // 2024-03-20, they give these two days.
    const { start, end } = periodOf(period, chosen.value)
    return {
      title,
      customer_id: period.choice || null,
      period_start: start,
      period_end: end,
      report_type: type || 'monthly',
      source_work_order_ids: chosen.value.map((bill) => bill.work_order_id),
    }
  }
  function problemOf(form: ReportForm): string {
    if (!form.title.trim()) return t('titleRequired')
    if (isBackwards(form.period)) return translate('queryDialog.dateRangeInvalid')
    if (!chosen.value.length) return t('billRequired')
    // Comes after the check for ticked orders, because these may supply the dates. A date is still
    // missing here when its end is open and no ticked order has a day.
    const { period_start, period_end } = bodyOf(form)
    return period_start && period_end ? '' : t('periodRequired')
  }

  const writing = useRecordForm<ReportForm, AggregateReport, ReportBody>({
    draft: 'report',
    empty: emptyForm,
    bodyOf,
    // Turns a report that was read back into fields of the body, so that the two can be compared:
    // its lines become the ids of their orders.
    said: ({ title, items = [] }) => ({
      title,
      source_work_order_ids: items.map((line) => String(line.source_work_order_id)),
    }),
    labels: () => ({
      title: t('reportTitle'),
      customer_id: t('customer'),
      period_start: t('periodStart'),
      period_end: t('periodEnd'),
      report_type: t('reportType'),
      source_work_order_ids: t('sourceBills'),
    }),
    name: (form) => form.title,
    problem: problemOf,
    server: {
      // The title isn't asked for. A report made as "May" is therefore found also when the form
      // says "June" by now.
      newest: async ({ customer_id, period_start: date_from, period_end: date_to }) => {
        const alike = { page: 1, page_size: 20, customer_id, date_from, date_to }
        return (await getAggregateReports(alike)).rows
      },
      idOf: ({ report_id }) => String(report_id),
      // An inspection stands in one report at most.
      isUnique: true,
      read: getAggregateReport,
      create: async (body) => String((await createAggregateReport(body))?.report_id ?? ''),
    },
    failure: () => [t('createFailed'), { 403: t('noPermissionCreate') }],
    // The title comes from the body that was saved, not from the form, which may have been changed
    // since. A report from an earlier attempt is named and shown longer, as its title may
    // surprise.
    saved({ body: { title }, isFormer }) {
      if (isFormer) toast(t('createdBefore', { title }), { duration: 5000 })
      else toast(t('createSuccess'), { icon: 'success' })
      page.later(timeToRead, () => void leave())
      return true
    },
  })
  const { form } = writing

  // The period is read when a search starts, not when this is set up.
  const bills = useLoad(() => findBills(form.value.period), {
    failed: (error) => writeLog('warn', 'pages/aggregate-report-create', '[ARC] search:', error),
  })
  // The work of another customer or another time is no part of the report.
  watch(() => JSON.stringify(form.value.period), bills.clear, { flush: 'sync' })

  // Undefined until a search has succeeded, but an empty list when it has found nothing.
  const rows = computed(() => bills.value.value && sourceRows(bills.value.value))
  // A group of which some orders are taken stays in, with the others alone: of three orders with
  // one taken, two go into the report.
  const free = computed(() => (rows.value ?? []).filter((row) => row.free.length))
  // What is left out is remembered, not what is ticked, so rows that a later search adds are
  // ticked by themselves.
  const isTicked = (row: SourceRow) => row.free.length > 0 && !form.value.left.includes(row.key)
  const chosen = computed(() => free.value.filter(isTicked).flatMap((row) => row.free))

  async function search(): Promise<void> {
    const { period } = form.value
    // Both checks return before any request and leave the rows as they are.
    if (!isNarrowed(period)) return toast(t('selectCustomerPeriod'))
    if (isBackwards(period)) return toast(translate('queryDialog.dateRangeInvalid'))
    // Its inspections would be offered as taken.
    void writing.endArrived()
    await bills.load()
  }

  // The form has to be opened first, because the customer looked at next is the one it holds then.
  // Without a customer, nothing is searched until somebody asks.
  async function begin(): Promise<void> {
    await writing.open()
    if (form.value.period.choice) await search()
  }
  void begin()

  return {
    ...writing,
    bills,
    rows,
    fullDay: computed(() => fullDayOf(bills.value.value ?? [])),
    problem: computed(() => problemOf(form.value)),
    search,
    ticks: {
      /** Of the orders: several may stand in one row. */
      get count() {
        return chosen.value.length
      },
      get isAll() {
        // every() is true of an empty list, hence the check of the length.
        return free.value.length > 0 && free.value.every(isTicked)
      },
      isTicked,
      // A key stays in left although its row may be missing from the next search, and counts again
      // once the row is back.
      toggle({ key }: SourceRow) {
        const { left } = form.value
        form.value.left = left.includes(key) ? left.filter((one) => one !== key) : [...left, key]
      },
      all: () => void (form.value.left = []),
      // Replaces the whole list, so keys from earlier searches that have no free row now are
      // dropped.
      none: () => void (form.value.left = free.value.map((row) => row.key)),
    },
    // The screen is left once the draft is gone; if discarding fails, it stays.
    async discard(): Promise<void> {
      await writing.discard()
      await leave()
    },
  }
}
