/** The report that the screen shows, and what is read beside it. Each part has its own state. */
import { computed } from 'vue'
import { useLoad, type Load } from '@/composables/reading/load'
import { toast } from '@/platform/toast'
import type { ApprovalRecord, ApprovalStep } from '@/types'
import {
  apiRequest,
  getAggregateReport,
  getAggregateReportAbnormalItems,
  getApprovalHistory,
} from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { path } from '@/utils/server/address'
import { failureText, orNull } from '@/utils/server/failure'
import { readList, readRecord, readTotal } from '@/utils/server/replies'
import type { Finding, Report } from './report'

export interface ApprovalState {
  approval_status?: string | null
  approval_configured?: boolean
  record?: Pick<ApprovalRecord, 'current_step' | 'total_steps'> | null
}

const t = (key: string) => translate(`aggregateReportMobile.${key}`)
export const log = (what: string, error: unknown) =>
  writeLog('warn', 'pages/aggregate-report-detail', `[ARD] ${what}:`, error)

/** Null: there is no such report. */
export const readReport = async (id: string): Promise<Report | null> =>
  id ? readRecord(await orNull(getAggregateReport(id))) : null

export const readApproval = async (id: string): Promise<ApprovalState> =>
  readRecord((await apiRequest(path`/api/v1/aggregate-reports/${id}/approval-status`)) ?? {})

async function readFindings(id: string) {
  const reply = readRecord(await getAggregateReportAbnormalItems(id, { verdict: 'wear,replace' }))
  const findings = readList<Finding>(reply, ['items'])
  const total =
    typeof (reply as { total?: unknown } | null)?.total === 'number' ? readTotal(reply) : undefined
  return { findings, total: total ?? findings.length }
}

/** By step; of equal ones, and of those without a number, in the server's order. */
async function readHistory(id: string): Promise<ApprovalStep[]> {
  const entries = readList<ApprovalStep>(await getApprovalHistory('aggregate_report', id), ['data'])
  return entries.toSorted((one, other) => (one.step_number ?? 0) - (other.step_number ?? 0))
}

export function useShownReport(id: string) {
  const report = useLoad(() => readReport(id), {
    failed(error) {
      log('report', error)
      toast(failureText(error, { status: { 403: t('noPermission') }, fallback: t('loadFailed') })!)
    },
  })
  const beside = <T>(ask: (of: string) => Promise<T>, what: string): Load<T> =>
    useLoad(() => ask(id), { failed: (error) => log(what, error) })
  const findings = beside(readFindings, 'findings')
  const approval = beside(readApproval, 'approval')
  const history = beside(readHistory, 'history')
  const parts = [findings, approval, history] as Load<unknown>[]

  /** What stands beside the report fills in by itself. */
  async function read(how: 'load' | 'renew'): Promise<void> {
    if (await report[how]()) parts.forEach((part) => void part[how]())
  }
  return {
    id,
    report,
    findings,
    approval,
    history,
    failed: computed(() => report.failed.value || parts.some((part) => part.failed.value)),
    load: () => read('load'),
    renew: () => read('renew'),
  }
}
export type ShownReport = ReturnType<typeof useShownReport>
