/** The reports whose findings are offered: searched, chosen and left out again. */
import { computed, ref, watch, type Ref } from 'vue'
import { readFindings } from '@/components/quotation/findings'
import type { SourceReport } from '@/components/quotation/quotation'
import { askToDiscard } from '@/composables/asking/unsaved'
import { useLoad } from '@/composables/reading/load'
import { toast } from '@/platform/messages/toast'
import { apiRequest } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { query } from '@/utils/server/address'
import { failureText } from '@/utils/server/failure'
import { readList } from '@/utils/server/replies'
import { reportId, type QuotationForm } from './form'
import { newRows } from './rows'

const t = (key: string, params?: Record<string, unknown>) => translate(`quotationCreateMobile.${key}`, params)
/**
 * A refusal with 403 gets a text of its own; the error itself goes to the log.
 */
const tell = (what: 'searchFailed' | 'importFailed', error: unknown) => {
  writeLog('warn', 'pages/quotation-create', `[Quotation] ${what}:`, error)
  toast(failureText(error, t(what), { status: { 403: t('noPermission') }, server: false }))
}

/** `editing` is the quotation that may keep its own reports. */
export function useSourceReports(form: Ref<QuotationForm>, editing: string) {
  // Looks up to 200 reports of the chosen customer and period. The request reads the form when it
  // starts, so a later change of the period needs another search.
  const found = useLoad(
    async () => {
      const { choice: customer_id, from: date_from, to: date_to } = form.value.period
      const wanted = { limit: 200, customer_id, date_from, date_to, exclude_quotation_id: editing }
      const reply = await apiRequest(`/api/v1/quotations/search-source-reports${query(wanted)}`)
      return readList<SourceReport>(reply)
    },
    {
      about: () => JSON.stringify(form.value.period),
      failed: (error) => tell('searchFailed', error),
    },
  )
  /** What was chosen stays in sight, whatever is searched for. */
  const reports = computed(() => {
    // Chosen reports that the search didn't find come first, then those it found. One that is both
    // appears once, as found: with R-2 chosen and R-1 and R-2 found, the list is R-1, R-2.
    const rows = found.value.value ?? []
    const ids = new Set(rows.map(reportId))
    return [...form.value.reports.filter((one) => !ids.has(reportId(one))), ...rows]
  })

  // A form that was kept, or a quotation without reports, comes with its customer. So does one whose last report goes.
  watch(
    () => !form.value.reports.length && form.value.period.choice,
    (customer) => {
      // The watched value is false while there are reports and the customer otherwise. So it
      // changes when a customer comes and when the last report goes, but not with a second report.
      // A search that is running already is left to finish.
      if (customer && !found.loading.value) void found.renew()
    },
  )

  // The imports that are running, by report. An import is wanted as long as its own promise stands
  // here: taking it out calls the import off, though the request itself runs on.
  const imports = ref(new Map<string, Promise<void>>())
  const isChosen = (report: SourceReport) =>
    form.value.reports.some((one) => reportId(one) === reportId(report))

  /** Rows as they were imported: whatever else they say by now was entered. */
  const imported = new Map<string, string>()
  async function take(report: SourceReport, isWanted: () => boolean): Promise<void> {
    try {
      const findings = await readFindings(reportId(report))
      // Asked after the waiting and before the form is touched. From here on nothing waits, so
      // rows and report come in together or not at all.
      if (!isWanted()) return
      // Findings that have a row already bring no second one. The report is chosen even if no row
      // is left, and the message then says so.
      const rows = newRows(form.value.rows, findings)
      // Has to hold the row as it is before anybody can edit it, since `leaveOut` compares the
      // text.
      for (const row of rows) imported.set(row._rowKey, JSON.stringify(row))
      form.value.rows.push(...rows)
      form.value.reports.push(report)
      toast(rows.length ? t('importedCount', { count: rows.length }) : t('noReplaceInReport'))
    } catch (error) {
      // Whoever called an import off doesn't want to hear that it failed.
      if (isWanted()) tell('importFailed', error)
    }
  }
  function choose(report: SourceReport): void {
    const id = reportId(report)
    // `work` is used within its own making. That works because `take` asks `isWanted` only after
    // waiting for the findings, when the promise is in the map.
    const work: Promise<void> = take(report, () => imports.value.get(id) === work).finally(() => {
      // If the report was called off and chosen again, the entry belongs to the newer import, and
      // the older one must not remove it.
      if (imports.value.get(id) === work) imports.value.delete(id)
    })
    imports.value.set(id, work)
  }
  async function leaveOut(report: SourceReport): Promise<void> {
    const id = reportId(report)
    const isOwn = (row: { source_report_id?: string | null }) => row.source_report_id === id
    // A row without a remembered text, such as one from a kept form or a stored quotation, counts
    // as written too. So the question comes rather once too often than a change gets lost.
    const isWritten = form.value.rows.some(
      (row) => isOwn(row) && JSON.stringify(row) !== imported.get(row._rowKey),
    )
    if (isWritten && !(await askToDiscard())) return
    // The rows are filtered anew after the question, so whatever changed while it was open is
    // taken into account.
    form.value.rows = form.value.rows.filter((row) => !isOwn(row))
    form.value.reports = form.value.reports.filter((one) => reportId(one) !== id)
  }

  return {
    found,
    reports,
    isChosen,
    isImporting: (report: SourceReport) => imports.value.has(reportId(report)),
    isBusy: computed(() => imports.value.size > 0),
    // Waits for the imports running at this moment. `take` catches what goes wrong with reading,
    // so a failed import doesn't hinder the others.
    settled: () => Promise.all(imports.value.values()),
    search(): void {
      if (form.value.period.choice) void found.load()
      else toast(t('customerRequired'))
    },
    // A tap on a report being imported calls it off, on a chosen one leaves it out, on another
    // chooses it. A report that is quoted already can't be chosen, but one that the form has can
    // still be left out.
    toggle(report: SourceReport): void {
      const id = reportId(report)
      if (imports.value.has(id)) imports.value.delete(id)
      else if (isChosen(report)) void leaveOut(report)
      else if (!report.already_quoted) choose(report)
    },
  }
}
