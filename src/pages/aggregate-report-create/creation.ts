/** A new report: for whom and when, which inspections go into it, and making it, once. */
import { computed, reactive, ref, watch } from 'vue'
import { isBackwards, isNarrowed, thisMonth } from '@/components/period-sheet/period'
import { useLoad } from '@/composables/reading/load'
import { useBusy } from '@/composables/screen/busy'
import { backOr } from '@/composables/screen/leave'
import { useTicks } from '@/composables/screen/ticks'
import { useDraft } from '@/composables/writing/drafts'
import { failureWords } from '@/composables/writing/failure-words'
import { newTried, useSureWrite } from '@/composables/writing/sure-write'
import { replaceAll, type Page } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import type { AggregateReport } from '@/types'
import { apiRequest, createAggregateReport, getAggregateReport, getAggregateReports } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { query } from '@/utils/server/address'
import { orNull } from '@/utils/server/failure'
import { readList } from '@/utils/server/replies'
import { todayYmd } from '@/utils/text/format'
import { periodOf, sourceRows, type SourceBill } from './source-bills'

/** The server is asked for no more at once. */
const limit = 500
/** After a success, in milliseconds. */
const timeToRead = 1200

const t = (key: string) => translate(`aggregateReportMobile.${key}`)
const log = (what: string, error: unknown) =>
  writeLog('warn', 'pages/aggregate-report-create', `[ARC] ${what}:`, error)

interface Body {
  title: string
  customer_id: string | null
  period_start: string
  period_end: string
  report_type: string
  source_work_order_ids: string[]
}

/** An inspection stands in one report at most: one that looks alike and has the same ones is the one that was sent. */
async function findCreated(body: Body): Promise<true | undefined> {
  const { customer_id, period_start: date_from, period_end: date_to } = body
  const { rows } = await getAggregateReports({ page: 1, page_size: 20, customer_id, date_from, date_to })
  const same = ['customer_id', 'period_start', 'period_end'] as const
  const alike = rows.filter(
    (row) =>
      String(row.title).trim() === body.title.trim() &&
      same.every((field) => (row[field] || null) === body[field]),
  )
  const found = await Promise.all(alike.map((row) => orNull(getAggregateReport(String(row.report_id)))))
  const has = (report: AggregateReport | null) => {
    const orders = new Set(report?.items?.map((line) => line.source_work_order_id))
    return body.source_work_order_ids.every((id) => orders.has(id))
  }
  return found.some(has) || undefined
}

export const leave = () => backOr(() => replaceAll('aggregate-report'))

export function useCreation(page: Page) {
  const untouched = { title: `${todayYmd()}_${t('listTitle')}`, type: 'monthly' }
  const form = reactive({ ...untouched })
  const period = ref(thisMonth())

  const bills = useLoad(
    async () => {
      const { choice: customer_id, name: customer_name, from: date_from, to: date_to } = period.value
      const wanted = { limit, customer_id, customer_name, date_from, date_to }
      const reply = await apiRequest(`/api/v1/aggregate-reports/search-source-bills${query(wanted)}`)
      return readList<SourceBill>(reply)
    },
    { failed: (error) => log('search', error) },
  )
  const rows = computed(() => bills.value.value && sourceRows(bills.value.value))
  const free = computed(() => (rows.value ?? []).filter((row) => row.free.length))
  const ticks = useTicks(free, (row) => row.key)
  const chosen = computed(() => {
    const byKey = new Map(free.value.map((row) => [row.key, row.free]))
    return ticks.ids.flatMap((key) => byKey.get(key)!)
  })

  /** Rows of an earlier visit that were left out, until they are found again. */
  let leftBefore: string[] | undefined
  const leftOut = () =>
    leftBefore ?? (ticks.count ? free.value.filter((row) => !ticks.isTicked(row)).map((row) => row.key) : [])

  /** The period that the rows were found for. */
  let searched = ''
  /** Ticks all that is free, but for what was left out before. */
  async function search(): Promise<void> {
    if (!isNarrowed(period.value)) return toast(t('selectCustomerPeriod'))
    if (isBackwards(period.value)) return toast(translate('queryDialog.dateRangeInvalid'))
    const left = leftOut()
    const wanted = JSON.stringify(period.value)
    if (wanted !== searched) {
      // Nobody makes a report of what was found for another period when this search fails.
      bills.clear()
      leftBefore = left
      searched = wanted
    }
    if (!(await bills.load())) return
    leftBefore = undefined
    ticks.all()
    free.value.filter((row) => left.includes(row.key)).forEach(ticks.toggle)
  }
  // One customer's work is no part of another one's report.
  watch(
    () => period.value.choice,
    () => {
      bills.clear()
      ticks.none()
      leftBefore = undefined
    },
    { flush: 'sync' },
  )

  const days = computed(() => periodOf(period.value, chosen.value))
  /** What keeps the report from being made, '' when nothing does. */
  const problem = computed(() => {
    if (!form.title.trim()) return t('titleRequired')
    if (isBackwards(period.value)) return translate('queryDialog.dateRangeInvalid')
    if (!chosen.value.length) return t('billRequired')
    return days.value.start && days.value.end ? '' : t('periodRequired')
  })

  const tried = newTried()
  const isMade = ref(false)
  const usual = JSON.stringify(thisMonth())
  const isStarted = () =>
    !isMade.value &&
    (JSON.stringify(form) !== JSON.stringify(untouched) ||
      JSON.stringify(period.value) !== usual ||
      leftOut().length > 0)
  const draft = useDraft({
    type: 'report',
    read: () => ({
      form: { ...form },
      period: { ...period.value },
      left: leftOut(),
      found: Boolean(rows.value),
    }),
    tried,
    async show(kept) {
      Object.assign(form, kept.form)
      period.value = kept.period
      leftBefore = kept.left
      if (kept.found) await search()
    },
    isStarted,
  })
  void draft.open('new')

  const write = useSureWrite<unknown>(tried)
  const { busy, run } = useBusy()

  async function create(): Promise<boolean> {
    const say = failureWords()
    const body: Body = {
      title: form.title,
      customer_id: period.value.choice || null,
      period_start: days.value.start,
      period_end: days.value.end,
      report_type: form.type || 'monthly',
      source_work_order_ids: chosen.value.map((bill) => bill.work_order_id),
    }
    try {
      await write(
        JSON.stringify(body),
        async () => {
          await createAggregateReport(body)
          return true
        },
        () => findCreated(body),
      )
    } catch (error) {
      log('create', error)
      toast(say(error, t('createFailed'), { 403: t('noPermissionCreate') }))
      return false
    }
    isMade.value = true
    void draft.drop()
    toast(t('createSuccess'), { icon: 'success' })
    page.later(timeToRead, () => void leave())
    return true
  }

  return {
    form,
    period,
    bills,
    rows,
    ticks,
    chosen,
    problem,
    busy,
    search,
    isStarted,
    /** The button stays busy until the screen goes. */
    async submit(): Promise<void> {
      if (problem.value) toast(problem.value)
      else await run(() => draft.send(create), { hold: Boolean })
    },
    async discard(): Promise<void> {
      await draft.drop()
      await leave()
    },
  }
}
