/** What an approval does to the thing that it is about, each time its state changes: a row for each business type. */
import type { ApprovalRecord } from '@/types'
import { followReportApproval } from './data/aggregate-reports'
import { followApproval } from './data/purchase-requests'
import { followQuotationApproval } from './data/quotations'
import type { Company } from './data/records'

const outcomes: Record<string, (company: Company, record: ApprovalRecord) => void> = {
  purchase_request: followApproval,
  quotation: followQuotationApproval,
  aggregate_report: followReportApproval,
}

export const follow = (company: Company, record: ApprovalRecord) =>
  outcomes[record.business_type!]?.(company, record)
