/** Aggregate reports and quotations. */
import type { Labels } from './label'
import { asText } from './word'

/** Rights compare the word as sent; this form is for showing it. */
export const documentStatus = (raw: unknown) =>
  asText(raw, true).toLowerCase().replaceAll('_', '-') || 'draft'

export const reportStatusLabels: Labels = {
  draft: { key: 'aggregateReportMobile.status_draft', tone: 'muted' },
  generated: { key: 'aggregateReportMobile.status_generated', tone: 'success-strong' },
  archived: { key: 'aggregateReportMobile.status_archived', tone: 'info-strong' },
  '*': { tone: 'muted' },
}

export const reportTypes = [
  { value: 'monthly', key: 'aggregateReportMobile.typeMonthly' },
  { value: 'quarterly', key: 'aggregateReportMobile.typeQuarterly' },
  { value: 'yearly', key: 'aggregateReportMobile.typeYearly' },
  { value: 'custom', key: 'aggregateReportMobile.typeCustom' },
] as const

/** Quotations and their items. */
export const quotationStatusLabels: Labels = {
  draft: { key: 'quotationListMobile.statusMap.draft', tone: 'muted' },
  quoted: { key: 'quotationListMobile.statusMap.quoted', tone: 'warning-strong' },
  approved: { key: 'quotationListMobile.statusMap.approved', tone: 'success-strong' },
  used: { key: 'quotationListMobile.statusMap.used', tone: 'info-strong' },
  replaced: { key: 'quotationListMobile.statusMap.replaced', tone: 'purple' },
  cancelled: { key: 'quotationListMobile.statusMap.cancelled', tone: 'danger-strong' },
  '*': { tone: 'muted' },
}
