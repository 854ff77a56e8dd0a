/** The report that the screen shows, and what is read beside it. Each part has its own state. */
import { computed } from 'vue'
import { usePaperApproval, type Paper } from '@/components/paper-approval/paper-approval'
import { useLoad } from '@/composables/reading/load'
import type { AggregateReport } from '@/types'
import { getAggregateReport, getAggregateReportAbnormalItems } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { orNull } from '@/utils/server/failure'
import type { Finding } from './report'

export const log = (what: string, error: unknown) =>
  writeLog('warn', 'pages/aggregate-report-detail', `[ARD] ${what}:`, error)

/** Null: there is no such report. */
export const readReport = async (id: string): Promise<AggregateReport | null> =>
  id ? orNull(getAggregateReport(id)) : null

export function useShownReport(id: string) {
  const report = useLoad(() => readReport(id), { failed: (error) => log('report', error) })
  const findings = useLoad(() => getAggregateReportAbnormalItems<Finding>(id, { verdict: 'wear,replace' }), {
    failed: (error) => log('findings', error),
  })
  const paper: Paper = { type: 'aggregate_report', resource: 'aggregate-reports', id }
  const approval = usePaperApproval(paper)

  /** What stands beside the report fills in by itself. */
  async function read(how: 'load' | 'renew'): Promise<void> {
    if (!id) return void (await report[how]())
    void findings[how]()
    void approval[how]()
    await report[how]()
  }
  return {
    id,
    paper,
    report,
    findings,
    approval,
    failed: computed(() => report.failed.value || findings.failed.value || approval.failed.value),
    load: () => read('load'),
    renew: () => read('renew'),
  }
}
export type ShownReport = ReturnType<typeof useShownReport>
