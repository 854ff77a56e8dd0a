/**
 * What the inspections of a customer's equipment found over some time. `reportFindings` lists what is worn or has to be
 * replaced, with photos, work order and component: quotations are made of it.
 */
import type { ApprovalRecord, WorkOrder } from '@/types'
import { approvesPapers } from './approvals'
import { handedIn, findingsIn, type Finding } from './inspection-findings'
import { dateIn, daysAgo } from './clock'
import { inspections, isDone } from './orders'
import { perCompany, type Company } from './records'
import { customersOf } from './signatures'

/** Of each customer the last weeks are still to be reported. Before them one report follows another. */
const unreported = 20
const kinds = [
  { report_type: 'monthly', kind: '月度点检报告', days: 30 },
  { report_type: 'custom', kind: '阶段点检报告', days: 45 },
  { report_type: 'quarterly', kind: '季度点检报告', days: 90 },
  { report_type: 'yearly', kind: '年度点检报告', days: 180 },
]

/** With the state of the approval. */
const states = [
  'generated pending',
  'generated approved',
  'generated rejected',
  'draft',
  'generated',
  'generated',
  'generated returned_to_submitter',
  'generated cancelled',
  'archived approved',
  'generated pending',
  'archived approved',
  'generated approved',
]
/** Somebody has corrected a result since it was counted. */
const staleAt = 4

const isInspection = ({ type }: WorkOrder) => inspections.some((one) => one.type === type)
const dayOf = ({ completed_at }: WorkOrder) => completed_at!.slice(0, 10)

/** The finished inspections of a customer between two days, the newest first. */
export const inspectionsOf = (
  company: Company,
  { customer, from = '', to = '9' }: { customer?: string; from?: string; to?: string },
) =>
  company.orders
    .filter((one) => isDone(one) && isInspection(one) && (!customer || one.customer_name === customer))
    .filter((one) => dayOf(one) >= from && dayOf(one) <= to)
    .sort((a, b) => b.completed_at!.localeCompare(a.completed_at!))

/** Counted from the checklist: what was fine, what is worn, and that with what has to be replaced. */
function itemOf(company: Company, order: WorkOrder) {
  const verdicts = handedIn(company, order).map((one) => one.verdict)
  const count = (...words: string[]) => verdicts.filter((one) => words.includes(String(one))).length
  return {
    item_id: `L-${order.work_order_id}`,
    hierarchy_group_id: order.hierarchy_group_id ?? null,
    hierarchy_root_equipment_id: order.hierarchy_root_equipment_id ?? null,
    equipment_id: order.equipment_id,
    equipment_name: order.equipment_name,
    source_work_order_id: order.work_order_id,
    source_bill_code: order.work_order_id.replace('WO', 'DJ'),
    inspection_date: dayOf(order),
    pass_count: count('normal'),
    fail_count: count('wear'),
    abnormal_count: count('wear', 'replace'),
  }
}

type Item = ReturnType<typeof itemOf>
const sum = (items: Item[], field: 'pass_count' | 'fail_count' | 'abnormal_count') =>
  items.reduce((total, one) => total + one[field], 0)

function summaryOf(items: Item[], findings: Finding[]) {
  const [total_pass, total_abnormal] = [sum(items, 'pass_count'), sum(items, 'abnormal_count')]
  const share = total_pass / Math.max(1, total_pass + total_abnormal)
  const categories = new Map<string, number>()
  for (const { category_name } of findings) {
    const name = category_name ?? '其他'
    categories.set(name, (categories.get(name) ?? 0) + 1)
  }
  return {
    // What can't be used any more weighs twice.
    health_score: Math.max(0, Math.round((share * 2 - 1) * 1000) / 10),
    pass_rate: Math.round(share * 1000) / 10,
    total_abnormal,
    total_pass,
    total_fail: sum(items, 'fail_count'),
    source_count: items.length,
    top_abnormal: [...categories]
      .map(([category, count]) => ({ category, count }))
      .sort((a, b) => b.count - a.count)
      .slice(0, 5),
  }
}

export interface AggregateReport {
  report_id: string
  report_code: string
  title: string
  customer_id: string | null
  customer_name: string | null
  period_start: string
  period_end: string
  report_type: string
  status: string
  approval_status: string | null
  is_stale: boolean
  reporter_name: string
  reported_at: string
  notes: string | null
  /** A draft has none yet. */
  summary_json: ReturnType<typeof summaryOf> | null
  items: Item[]
}

/** Lines and figures as the work orders say now. */
export function figuresOf(company: Company, orders: WorkOrder[]) {
  const items = orders.map((one) => itemOf(company, one))
  return { items, summary_json: summaryOf(items, findingsIn(company, orders)), is_stale: false }
}

/** As it was counted before the newest finding was entered. */
function countedBefore({ items }: ReturnType<typeof figuresOf>, findings: Finding[]) {
  const late = findings[0]
  const older = items.map((one) =>
    one.source_work_order_id === late?.work_order_id
      ? {
          ...one,
          pass_count: one.pass_count + 1,
          fail_count: one.fail_count - Number(late.verdict === 'wear'),
          abnormal_count: one.abnormal_count - 1,
        }
      : one,
  )
  return { items: older, summary_json: summaryOf(older, findings.slice(1)), is_stale: Boolean(late) }
}

export const sourceOrders = ({ orders }: Company, { items }: Pick<AggregateReport, 'items'>) => {
  const ids = new Set(items.map((one) => one.source_work_order_id))
  return orders.filter((one) => ids.has(one.work_order_id))
}

/** What is worn or has to be replaced, work order by work order. */
export const reportFindings = (company: Company, report: AggregateReport): Finding[] =>
  findingsIn(company, sourceOrders(company, report))

export const reportId = ({ series }: Company, number: number) =>
  `AR-${series}-${String(number).padStart(3, '0')}`
export const codeOf = (id: string) => id.replace('AR', 'HZ')

/** The newest first. An inspection stands in one report at most. */
export const aggregateReports = perCompany((company): AggregateReport[] => {
  const customers = customersOf(company)
  let reported = unreported
  // The port came to us within the last year.
  const known = company.tenant.tenant_code === 'port' ? kinds.slice(0, 3) : kinds
  const plans = known.flatMap(({ days, ...kind }) => {
    const period = { from: dateIn(-reported - days), to: dateIn(-reported - 1) }
    reported += days
    return customers.map((customer) => ({ ...kind, customer, period, age: reported - days }))
  })
  return plans.flatMap(({ report_type, kind, customer, period, age }, index): AggregateReport[] => {
    const orders = inspectionsOf(company, { customer: customer.name, ...period })
    if (!orders.length) return []
    const [status = '', approval = null] = states[index % states.length]!.split(' ')
    const isApproved = approvesPapers(company)
    const figures = figuresOf(company, orders)
    const report_id = reportId(company, index + 1)
    return [
      {
        report_id,
        report_code: codeOf(report_id),
        title: `${customer.name} ${kind}`,
        customer_id: customer.customer_id,
        customer_name: customer.name,
        period_start: period.from,
        period_end: period.to,
        report_type,
        status: !isApproved && approval ? 'archived' : status,
        approval_status: isApproved ? approval : null,
        reporter_name: company.people[index % company.people.length]!.display_name,
        reported_at: daysAgo(age * 0.9)
          .slice(0, 16)
          .replace('T', ' '),
        notes: index % 2 ? '磨损件已列入下月采购。' : null,
        ...(index === staleAt ? countedBefore(figures, findingsIn(company, orders)) : figures),
        ...(status === 'draft' && { summary_json: null }),
      },
    ]
  })
})

export function followReportApproval(company: Company, { business_id, status = '' }: ApprovalRecord) {
  const report = aggregateReports(company).find((one) => one.report_id === business_id)
  if (report) report.approval_status = status
}
