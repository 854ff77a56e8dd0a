/*
 * Serves the reports that sum up inspection orders of a company, from searching for orders to
 * export and deletion. The routes read and change the list that reportsOf returns, and figuresOf
 * computes the figures both on creation and on recalculation. Approval runs through the shared
 * flow, and while one is open a report can be neither recalculated nor deleted. An order may
 * belong to one report only, which is derived from the reports themselves instead of being marked
 * on the order.
 */
import { Hono } from 'hono'
import type { LocalizedText, WorkOrder } from '@/types'
import { approvalFlow } from '../approval-flow'
import {
  aggregateReports as reportsOf,
  codeOf,
  figuresOf,
  inspectionsOf,
  reportFindings,
  reportId,
  sourceOrders,
  type AggregateReport,
} from '../data/aggregate-reports'
import { approvesPapers, isOpen } from '../data/approvals'
import { now } from '../data/clock'
import { customersOf } from '../data/signatures'
import { find, need, paged, readBody, Refusal, textOf, type Ask, type Env } from '../http'
import { createPdf } from '../pdf'
import type { World } from '../world'

/**
 * Searches the asker's own company only, so an id from another company does not lead to its
 * report.
 */
const reportOf = (ask: Ask) => find(reportsOf(ask.var.company), 'report_id', ask.req.param('id')!, '汇总报告')

/**
 * If several approvals name the report, the last in the list counts, for the lock as well as for
 * the status shown.
 */
const approvalOf = ({ var: { company } }: Ask, { report_id }: AggregateReport) =>
  company.approvals.findLast((one) => one.business_id === report_id)

/** Whoever decides about a report reads what it says now. */
function requireUnlocked(ask: Ask, report: AggregateReport) {
  const approval = approvalOf(ask, report)
  if (approval && isOpen(approval)) throw new Refusal(409, 'report.locked', '审批中，已锁定编辑')
}

/**
 * Lists leave out the orders and carry three figures in place of the whole summary. A report
 * without figures shows null for score and rate, but 0 abnormal items.
 */
const inLists = ({ items: _, summary_json, ...report }: AggregateReport) => ({
  ...report,
  health_score: summary_json?.health_score ?? null,
  pass_rate: summary_json?.pass_rate ?? null,
  total_abnormal_count: summary_json?.total_abnormal ?? 0,
})

/**
 * Collected anew for each request, so deleting a report frees its orders without further work.
 */
const takenOrders = ({ var: { company } }: Ask) =>
  new Set(reportsOf(company).flatMap((one) => one.items.map((item) => item.source_work_order_id)))

/**
 * A taken order still appears in the search, marked as referenced. The refusal comes only when a
 * report is created with it.
 */
function sourceBill(order: WorkOrder, isTaken: boolean) {
  const { work_order_id, hierarchy_group_id, hierarchy_root_equipment_id } = order
  const { equipment_id, equipment_name, title, type, completed_at } = order
  return {
    work_order_id,
    hierarchy_group_id: hierarchy_group_id ?? null,
    hierarchy_root_equipment_id: hierarchy_root_equipment_id ?? null,
    equipment_id,
    equipment_name,
    title,
    type,
    completed_at,
    already_referenced: isTaken,
  }
}

/** The font of the file has Latin letters only: equipment goes by its English name, a customer by its code. */
function pdfOf({ var: { company } }: Ask, report: AggregateReport) {
  const customer = customersOf(company).find((one) => one.customer_id === report.customer_id)
  const figures = report.summary_json
  // The items of a report hold only the id of their order, and the English name has to come from
  // the order itself. An order that is not found gives a dash.
  const orders = new Map(sourceOrders(company, report).map((one) => [one.work_order_id, one]))
  const english = (names: unknown) => (names as LocalizedText | null | undefined)?.en ?? '-'
  // Each section starts a new page. Empty ones are filtered out, because createPdf would make a
  // blank page of them.
  return createPdf({
    title: `Inspection report ${report.report_code}`,
    lines: [
      `Customer: ${customer?.code ?? customer?.customer_id ?? '-'}`,
      `Period: ${report.period_start} - ${report.period_end}`,
      `Orders: ${report.items.length}`,
      `Health score: ${figures?.health_score.toFixed(1) ?? '-'}`,
      `Pass rate: ${figures ? `${figures.pass_rate.toFixed(1)}%` : '-'}`,
      `Abnormal: ${figures?.total_abnormal ?? 0}`,
    ],
    sections: [
      report.items.map((one) => {
        const name = english(orders.get(one.source_work_order_id)?.equipment_name_i18n)
        return `${one.inspection_date}  ${name}: ${one.pass_count} normal, ${one.abnormal_count} abnormal`
      }),
      reportFindings(company, report).map(
        (one) => `${one.verdict}: ${english(one.item_title_i18n)} (${one.work_order_id})`,
      ),
    ].filter((lines) => lines.length),
  })
}

export function aggregateReports(world: World) {
  const flow = approvalFlow(world)

  return (
    new Hono<Env>()
      .get('/', (ask) => {
        need(ask, 'aggregate_report:view')
        // Dates are compared as text. The empty text sorts before every date and 9 after those
        // that begin with 1 or 2, so a missing limit excludes nothing. Periods only need to
        // overlap: a report for January is found from the 15th on.
        const { status, customer_id, date_from = '', date_to = '9' } = ask.req.query()
        const found = reportsOf(ask.var.company).filter(
          (one) =>
            (!status || one.status === status) &&
            (!customer_id || one.customer_id === customer_id) &&
            one.period_end >= date_from &&
            one.period_start <= date_to,
        )
        return ask.json({ data: paged(ask, found.map(inLists)) })
      })
      .get('/search-source-bills', (ask) => {
        // This route has to be registered before the one with :id, which would otherwise take
        // search-source-bills for an id.
        need(ask, 'aggregate_report:create')
        const { customer_id, date_from, date_to, limit } = ask.req.query()
        const customer = customersOf(ask.var.company).find((one) => one.customer_id === customer_id)
        // An unknown customer has no name, and inspectionsOf would then search as if no customer
        // had been asked for.
        if (customer_id && !customer) return ask.json({ data: { items: [], total: 0 } })
        const taken = takenOrders(ask)
        const found = inspectionsOf(ask.var.company, {
          customer: customer?.name,
          from: date_from,
          to: date_to,
        })
        // The total counts what was found before the cut: of 250 orders, 100 are sent along with a
        // total of 250. A limit of 0 or one that is no number also means 100.
        const items = found
          .slice(0, Number(limit) || 100)
          .map((one) => sourceBill(one, taken.has(one.work_order_id)))
        return ask.json({ data: { items, total: found.length } })
      })
      .post('/', async (ask) => {
        need(ask, 'aggregate_report:create')
        const { company, person } = ask.var
        const body = await readBody(ask)
        // The set drops repeated ids. That matters below, where fewer orders than wanted ids means
        // that at least one id is unknown: three ids with two orders found are refused.
        const wanted = new Set(Array.isArray(body.source_work_order_ids) ? body.source_work_order_ids : [])
        const orders = inspectionsOf(company, {}).filter((one) => wanted.has(one.work_order_id))
        const [title, period_start, period_end] = ['title', 'period_start', 'period_end'].map((field) =>
          textOf(body[field]),
        ) as [string, string, string]
        if (!title || !period_start || !period_end || !orders.length || orders.length < wanted.size) {
          throw new Refusal(422, 'report.incomplete', '请填写标题、期间并选择点检单')
        }
        // Checked after the body has been read. From here to the unshift nothing is awaited, so
        // two requests cannot both claim the same order.
        const taken = takenOrders(ask)
        if (orders.some((one) => taken.has(one.work_order_id))) {
          throw new Refusal(409, 'report.order_taken', '部分点检单已被其他报告引用，请重新检索')
        }
        const reports = reportsOf(company)
        const customer = customersOf(company).find((one) => one.customer_id === body.customer_id)
        // Continues from the highest number in use, not from the count, so that a deleted report
        // in between does not lead to a number that exists already. Reports ending in 004 and 011
        // are followed by 12.
        const report_id = reportId(
          company,
          Math.max(...reports.map((one) => Number(one.report_id.slice(-3)))) + 1,
        )
        // The figures are spread last and win over the fields above. The time loses its seconds
        // and the T: 2024-05-01T08:30:00 becomes 2024-05-01 08:30.
        const report: AggregateReport = {
          report_id,
          report_code: codeOf(report_id),
          title,
          customer_id: customer?.customer_id ?? null,
          customer_name: customer?.name ?? null,
          period_start,
          period_end,
          report_type: textOf(body.report_type) || 'monthly',
          status: 'generated',
          approval_status: null,
          reporter_name: person.display_name,
          reported_at: now().slice(0, 16).replace('T', ' '),
          notes: null,
          ...figuresOf(company, orders),
        }
        // Changes the list in place, as the deletion below does, so reportsOf has to return the
        // stored list and not a copy.
        reports.unshift(report)
        return ask.json({ data: report }, 201)
      })
      // Also for those who only decide about it.
      .get('/:id', (ask) => ask.json({ data: reportOf(ask) }))
      .get('/:id/abnormal-items', (ask) => {
        // Several verdicts may be given, separated by commas. Without the parameter all findings
        // are returned.
        const verdicts = ask.req.query('verdict')?.split(',')
        const items = reportFindings(ask.var.company, reportOf(ask)).filter(
          (one) => !verdicts || verdicts.includes(one.verdict),
        )
        return ask.json({ data: { items, total: items.length } })
      })
      .get('/:id/approval-status', (ask) => {
        const report = reportOf(ask)
        return ask.json({
          data: {
            approval_status: report.approval_status,
            approval_configured: approvesPapers(ask.var.company),
            record: approvalOf(ask, report) ?? null,
          },
        })
      })
      .post('/:id/recalculate', (ask) => {
        need(ask, 'aggregate_report:recalc')
        const { company } = ask.var
        const report = reportOf(ask)
        requireUnlocked(ask, report)
        if (report.status === 'archived') throw new Refusal(409, 'report.archived', '已归档的报告不能重算')
        // Takes the orders that the report already has and reads their present state. The status
        // is assigned last, so a draft counts as generated afterwards.
        Object.assign(report, figuresOf(company, sourceOrders(company, report)), { status: 'generated' })
        return ask.json({ data: report })
      })
      .post('/:id/submit-approval', (ask) => {
        need(ask, 'aggregate_report:submit')
        const report = reportOf(ask)
        // Has to come before the approval check, or a draft without figures could be archived
        // directly.
        if (!report.summary_json) throw new Refusal(422, 'report.no_figures', '草稿还没有指标，请先重算')
        // Where papers need no approval, submitting archives the report at once, and after that it
        // can no longer be recalculated.
        if (!approvesPapers(ask.var.company)) {
          report.status = 'archived'
          return ask.json({ data: { approval_required: false } })
        }
        const { report_id: business_id, title: business_title } = report
        const record = flow.submit(ask, { business_type: 'aggregate_report', business_id, business_title })
        return ask.json({ data: { approval_required: true, record_id: record.record_id } })
      })
      .get('/:id/export', (ask) => {
        need(ask, 'aggregate_report:view')
        return ask.body(pdfOf(ask, reportOf(ask)), 200, { 'Content-Type': 'application/pdf' })
      })
      .delete('/:id', (ask) => {
        need(ask, 'aggregate_report:delete')
        const report = reportOf(ask)
        requireUnlocked(ask, report)
        const reports = reportsOf(ask.var.company)
        // The report came from this same list, so indexOf finds the very object.
        reports.splice(reports.indexOf(report), 1)
        return ask.json({ success: true })
      })
  )
}
