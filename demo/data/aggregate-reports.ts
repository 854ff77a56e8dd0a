/** What the inspections of a customer's equipment found over some time. */
import type { ApprovalRecord, WorkOrder } from '@/types'
import { writtenAnswers } from './checklist'
import { dateIn, daysAgo } from './clock'
import { inspections, isDone } from './orders'
import { perCompany, type Company } from './records'

const kinds = [
  { report_type: 'monthly', name: '月度点检报告', days: 30 },
  { report_type: 'quarterly', name: '季度点检报告', days: 90 },
  { report_type: 'campaign', name: '专项检查报告', days: 60 },
  { report_type: 'custom', name: '阶段点检报告', days: 45 },
]

const approvals = ['pending', 'approved', null, 'pending', 'rejected', 'approved']

const isInspection = ({ type }: WorkOrder) => inspections.some((one) => one.type === type)

/** Counted from the checklist: what was fine, what is worn, and both kinds of findings together. */
function itemOf(order: WorkOrder) {
  const answers = writtenAnswers(order)
  const fail_count = answers.filter((one) => one.verdict === 'wear').length
  return {
    hierarchy_group_id: order.hierarchy_group_id ?? null,
    hierarchy_root_equipment_id: order.hierarchy_root_equipment_id ?? null,
    equipment_id: order.equipment_id,
    equipment_name: order.equipment_name,
    source_work_order_id: order.work_order_id,
    source_bill_code: order.work_order_id.replace('WO', 'DJ'),
    inspection_date: order.completed_at!.slice(0, 10),
    pass_count: answers.length - fail_count,
    fail_count,
    abnormal_count: fail_count,
  }
}

type Item = ReturnType<typeof itemOf>
const sum = (items: Item[], field: 'pass_count' | 'fail_count' | 'abnormal_count') =>
  items.reduce((total, one) => total + one[field], 0)

function summaryOf(items: Item[]) {
  const [total_pass, total_fail] = [sum(items, 'pass_count'), sum(items, 'fail_count')]
  const share = total_pass / Math.max(1, total_pass + total_fail)
  return {
    health_score: Math.round(share * 100),
    pass_rate: Math.round(share * 1000) / 10,
    total_abnormal: sum(items, 'abnormal_count'),
    total_pass,
    total_fail,
    top_abnormal: items
      .filter((one) => one.abnormal_count)
      .sort((a, b) => b.abnormal_count - a.abnormal_count)
      .slice(0, 3)
      .map((one) => ({ category: one.equipment_name, count: one.abnormal_count })),
  }
}

export const aggregateReports = perCompany(({ series, orders, customers, people }) =>
  Array.from({ length: 12 }, (_, index) => {
    const { report_type, name, days } = kinds[index % kinds.length]!
    const customer_name = customers[index % customers.length]!
    const [from, to] = [index * 10 + days, index * 10]
    const items = orders
      .filter((one) => isDone(one) && isInspection(one) && one.customer_name === customer_name)
      .filter((one) => one.completed_at! >= daysAgo(from) && one.completed_at! <= daysAgo(to))
      .map(itemOf)
    const report_id = `AR-${series}-${String(index + 1).padStart(3, '0')}`
    return {
      report_id,
      report_code: report_id.replace('AR', 'HZ'),
      title: `${customer_name} ${name}`,
      customer_name,
      period_start: dateIn(-from),
      period_end: dateIn(-to),
      report_type,
      status: index % 6 === 5 ? 'archived' : 'generated',
      approval_status: approvals[index % approvals.length]!,
      reporter_name: people[index % people.length]!.display_name,
      reported_at: daysAgo(to * 0.9)
        .slice(0, 16)
        .replace('T', ' '),
      notes: index % 2 ? '磨损件已列入下月采购。' : null,
      summary_json: summaryOf(items),
      items,
    }
  }),
)

export function followReportApproval(company: Company, { business_id, status = '' }: ApprovalRecord) {
  const report = aggregateReports(company).find((one) => one.report_id === business_id)
  if (report) report.approval_status = status
}
