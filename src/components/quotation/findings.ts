/** What inspections found to be replaced, and which finding an item of a quotation comes from. */
import { pickLocalizedText } from '@/records/localized-record'
import { getAggregateReportAbnormalItems } from '@/utils/api'
import { addressesOf } from './photos'
import { checkItemName, type Source } from './quotation'

export interface Finding {
  result_id?: string
  work_order_id?: string
  source_work_order_title?: string
  work_order_title?: string
  work_order_summary?: { title?: string } | null
  item_id?: string
  item_title?: string
  item_title_i18n?: unknown
  category_code?: string
  equipment_group_name?: string
  component_equipment_id?: string
  component_equipment_name?: string
  photos?: unknown
}
export type ReportFinding = Finding & { report: string }

/** What a report wants replaced. */
export async function readFindings(report: string): Promise<ReportFinding[]> {
  const { rows } = await getAggregateReportAbnormalItems<Finding>(report, { verdict: 'replace' })
  return rows.map((finding) => ({ ...finding, report }))
}

const plain = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toLowerCase()

/** How many of the facts that both name are the same; -1 when one differs. */
function agreement(item: Source, finding: ReportFinding): number {
  const check = plain(item.source_check_item || checkItemName(item))
  const found = plain(finding.item_title || pickLocalizedText(finding.item_title_i18n))
  if (!check || check !== found || item.source_report_id !== finding.report) return -1
  const hasIds = item.component_equipment_id && finding.component_equipment_id
  const pairs = [
    [item.source_work_order_id, finding.work_order_id],
    hasIds
      ? [item.component_equipment_id, finding.component_equipment_id]
      : [plain(item.component_equipment_name), plain(finding.component_equipment_name)],
  ].filter(([one, other]) => one && other)
  return pairs.every(([one, other]) => one === other) ? pairs.length : -1
}

/** The findings that an item can come from, the closest first. */
const originsOf = (item: Source, findings: readonly ReportFinding[]): ReportFinding[] =>
  findings
    .map((finding) => ({ finding, rank: agreement(item, finding) }))
    .filter(({ rank }) => rank >= 0)
    .sort((one, other) => other.rank - one.rank)
    .map(({ finding }) => finding)

/** The work order of an item; older items name only their report. */
export const orderOf = (item: Source, findings: readonly ReportFinding[]): string =>
  item.source_work_order_id ||
  originsOf(item, findings).find((finding) => finding.work_order_id)?.work_order_id ||
  ''

export const findingPhotos = (item: Source, findings: readonly ReportFinding[]): string[] =>
  originsOf(item, findings)
    .map((finding) => addressesOf(finding.photos))
    .find((photos) => photos.length) ?? []
