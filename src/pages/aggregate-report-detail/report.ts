/** How the findings and the inspections of a report are put together. */
import type { ReportItem, WorkOrder } from '@/types'
import { groupInOrder } from '@/utils/text/group-in-order'
import { asWritten } from '@/utils/text/format'
import { firstText } from '@/utils/server/replies'

/** A result of an inspection: something is worn, or has to be replaced. */
export interface Finding {
  result_id?: string
  verdict?: string
  item_code?: string
  item_title?: string
  item_title_i18n?: unknown
  category_code?: string
  category_name?: string
  value?: unknown
  equipment_group_id?: string
  equipment_group_name?: string
  equipment_id?: string
  equipment_name?: string
  component_equipment_name?: string
  photos?: unknown
}

/** By the equipment as a whole, else by whatever names the place. */
export const groupFindings = (findings: readonly Finding[]) =>
  groupInOrder(findings, (finding) =>
    firstText(finding, ['equipment_group_id', 'equipment_group_name', 'equipment_id', 'equipment_name']),
  ).map(({ key, leader, rows }) => {
    const name = leader.equipment_group_name || leader.equipment_name || '-'
    /** The part that it is about, where that isn't the whole. */
    const partOf = ({ component_equipment_name: part }: Finding) => (part && part !== name ? part : '')
    return { key, name, findings: rows.map((finding) => ({ ...finding, part: partOf(finding) })) }
  })

const sum = (lines: readonly ReportItem[], field: 'pass_count' | 'fail_count' | 'abnormal_count') =>
  lines.reduce((total, line) => total + (Number(line[field]) || 0), 0)

/** "2026-03-02 ~ 2026-03-09"; the days as written, whatever their zone. */
function daysOf(lines: readonly ReportItem[]): string {
  const days = lines.flatMap((line) => asWritten(line.inspection_date, 10) || []).sort()
  return [...new Set([days[0], days.at(-1)])].filter(Boolean).join(' ~ ')
}

/** What the report knows of an order: it counts finished ones only. */
const orderOf = ({ source_work_order_id: id, equipment_id, equipment_name }: ReportItem) =>
  id ? [{ work_order_id: id, equipment_id, equipment_name, status: 'completed' }] : []

export interface Inspections {
  key: string
  name: string
  /** Set for orders that were done together. */
  group: string
  lines: number
  orders: WorkOrder[]
  days: string
  pass: number
  fail: number
  abnormal: number
}

/** A row for each group of orders, else for each equipment; a line that names neither stands alone. */
export const groupInspections = (lines: readonly ReportItem[]): Inspections[] =>
  groupInOrder(
    lines.map((line, position) => ({ line, position })),
    ({ line, position }) => {
      if (line.hierarchy_group_id) return `G:${line.hierarchy_group_id}`
      return line.equipment_id ? `E:${line.equipment_id}` : `S:${position}`
    },
    ({ line }) =>
      Boolean(line.equipment_id && line.equipment_name) &&
      line.equipment_id === line.hierarchy_root_equipment_id,
  ).map(({ key, leader, rows }) => {
    const own = rows.map(({ line }) => line)
    const group = own[0]!.hierarchy_group_id ?? ''
    const named = group ? leader.line : own[0]!
    return {
      key,
      name:
        named.equipment_name ||
        (!group && (named.equipment_id || named.source_bill_code || named.source_work_order_id)) ||
        '-',
      group,
      lines: own.length,
      orders: own.flatMap(orderOf),
      days: daysOf(own),
      pass: sum(own, 'pass_count'),
      fail: sum(own, 'fail_count'),
      abnormal: sum(own, 'abnormal_count'),
    }
  })
