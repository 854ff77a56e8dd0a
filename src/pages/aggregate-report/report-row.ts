/** A report as the list has it. */
export interface ReportRow {
  report_id?: string
  report_code?: string
  title?: string
  status?: string
  is_stale?: boolean
  customer_id?: string | null
  customer_name?: string | null
  period_start?: string
  period_end?: string
  health_score?: number | null
  pass_rate?: number | null
  total_abnormal_count?: number | null
}
