/** Aggregate reports and quotations. Rights compare their words as sent. */
import { vocabulary } from './vocabulary'
import { hyphens, loose } from './word'

/**
 * A missing status reads as "draft" and gets its text. An unlisted one such as "Sent_Back" reads
 * as "sent-back", but its tag still shows "Sent_Back", in the muted colour that drafts have too.
 */
export const reportStatus = vocabulary(
  {
    draft: { key: 'aggregateReportMobile.status_draft', tone: 'muted' },
    generated: { key: 'aggregateReportMobile.status_generated', tone: 'success-strong' },
    archived: { key: 'aggregateReportMobile.status_archived', tone: 'info-strong' },
  },
  { form: hyphens, other: hyphens, empty: 'draft', others: 'muted' },
)

/**
 * Without a `form` the letters must match: "Monthly" is unlisted here and is shown as sent, though
 * `approvedReportType` finds it. No word has a tone, so every tag is neutral.
 */
export const reportType = vocabulary({
  monthly: { key: 'aggregateReportMobile.typeMonthly' },
  quarterly: { key: 'aggregateReportMobile.typeQuarterly' },
  yearly: { key: 'aggregateReportMobile.typeYearly' },
  custom: { key: 'aggregateReportMobile.typeCustom' },
})

/** Quotations and their items. */
export const quotationStatus = vocabulary(
  {
    draft: { key: 'quotationListMobile.statusMap.draft', tone: 'muted' },
    quoted: { key: 'quotationListMobile.statusMap.quoted', tone: 'warning-strong' },
    approved: { key: 'quotationListMobile.statusMap.approved', tone: 'success-strong' },
    used: { key: 'quotationListMobile.statusMap.used', tone: 'info-strong' },
    replaced: { key: 'quotationListMobile.statusMap.replaced', tone: 'purple' },
    cancelled: { key: 'quotationListMobile.statusMap.cancelled', tone: 'danger-strong' },
  },
  { form: hyphens, other: hyphens, empty: 'draft', others: 'muted' },
)

/** As the record of an approval names them. */
export const approvedReportStatus = vocabulary(
  {
    draft: { key: 'approval.aggregateReportStatusDraft' },
    generated: { key: 'approval.aggregateReportStatusGenerated' },
    archived: { key: 'approval.aggregateReportStatusArchived' },
  },
  { form: loose },
)
/**
 * Has "campaign", which `reportType` lacks. Capitals and outer blanks do not matter in the lookup,
 * but with no `other` an unlisted word is answered exactly as sent, blanks included.
 */
export const approvedReportType = vocabulary(
  {
    campaign: { key: 'approval.aggregateReportTypeCampaign' },
    monthly: { key: 'approval.aggregateReportTypeMonthly' },
    quarterly: { key: 'approval.aggregateReportTypeQuarterly' },
    yearly: { key: 'approval.aggregateReportTypeYearly' },
    custom: { key: 'approval.aggregateReportTypeCustom' },
  },
  { form: loose },
)
/**
 * The same six words as `quotationStatus`, under other keys and without colours. There is no
 * `empty` here, so a missing status reads as "" and its tag is blank, where `quotationStatus`
 * would say draft.
 */
export const approvedQuotationStatus = vocabulary(
  {
    draft: { key: 'approval.quotationStatusDraft' },
    quoted: { key: 'approval.quotationStatusQuoted' },
    approved: { key: 'approval.quotationStatusApproved' },
    used: { key: 'approval.quotationStatusUsed' },
    replaced: { key: 'approval.quotationStatusReplaced' },
    cancelled: { key: 'approval.quotationStatusCancelled' },
  },
  { form: loose },
)
