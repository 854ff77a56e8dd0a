/*
 * Takes quotations from draft through approval to a PDF, and offers the reports they can be built
 * from. Replacing, deleting and submitting all pass requireDraft first, while images of replaced
 * parts can be added only once a quotation is approved or used. Submitting either opens a record
 * in the approval flow or, in a company that does not approve papers, approves at once. A single
 * quotation is sent with its report ids resolved to short descriptions; lists carry a count in
 * place of the items.
 */
import { Hono } from 'hono'
import { approvalFlow } from '../approval-flow'
import { aggregateReports } from '../data/aggregate-reports'
import { approvesPapers, isOpen } from '../data/approvals'
import {
  followWithItems,
  isOffered,
  quotations as quotationsOf,
  quotedBy,
  writeQuotation,
  type Quotation,
  type QuotationItem,
} from '../data/quotations'
import { customersOf } from '../data/signatures'
import { find, need, paged, readBody, Refusal, textOf, type Ask, type Env } from '../http'
import { createPdf } from '../pdf'
import type { World } from '../world'

const quotationOf = (ask: Ask) => find(quotationsOf(ask.var.company), 'id', ask.req.param('id')!, '报价单')

/**
 * The last matching approval counts, as a quotation may be submitted more than once. The result is
 * undefined if it never was.
 */
const approvalOf = ({ var: { company } }: Ask, { id }: Quotation) =>
  company.approvals.findLast((one) => one.business_id === id)

/** The customer gets what was approved, and nothing that was changed meanwhile. */
function requireDraft(ask: Ask, quotation: Quotation) {
  // The open approval is checked before the status, so a quotation under approval is answered with
  // quotation.locked and not with quotation.not_draft. Callers run this before they change
  // anything.
  const approval = approvalOf(ask, quotation)
  if (approval && isOpen(approval)) throw new Refusal(409, 'quotation.locked', '审批中，暂不可操作')
  if (quotation.status !== 'draft') throw new Refusal(409, 'quotation.not_draft', '只有草稿可以操作')
}

const inLists = ({ items, reports: _, ...quotation }: Quotation) => ({
  ...quotation,
  item_count: items.length,
})

function view({ var: { company } }: Ask, { reports, ...quotation }: Quotation) {
  // The reports come in the order of the company's list, not in that of the quotation's ids. An id
  // that matches no report is left out without an error.
  const used = aggregateReports(company).filter((one) => reports.includes(one.report_id))
  return {
    ...quotation,
    aggregate_reports: used.map(({ report_id, report_code, title, period_start, period_end, is_stale }) => ({
      aggregate_report_id: report_id,
      aggregate_report_code: report_code,
      report_code,
      title,
      period_start,
      period_end,
      is_stale,
    })),
  }
}

/** What the total leaves out says why. */
function lineText(item: QuotationItem): string {
  // An offered item with quantity 2 at 10 reads "2 x 10.00 = 20.00". Any other shows its status
  // first and the same sum in brackets, so a reader sees why it is missing from the total.
  const { quantity, unit_price, line_amount, status } = item
  // A missing English name falls back to the part code, and an empty code to "-". An English name
  // that is an empty string is kept, since ?? replaces only null and undefined.
  const name = item.part_name_i18n?.en ?? (item.part_code || '-')
  const price = `${quantity} x ${unit_price.toFixed(2)} = ${line_amount.toFixed(2)}`
  return `${name}: ${isOffered(item) ? price : `${status} (${price})`}`
}

/** The font of the file has Latin letters only: parts go by their English names, a customer by its code. */
function pdfOf({ var: { company }, req }: Ask, quotation: Quotation) {
  // The customer may be missing from the list; the line then shows "-" and the file is still made.
  const customer = customersOf(company).find((one) => one.customer_id === quotation.customer_id)
  return createPdf({
    title: `Quotation ${quotation.quotation_code}`,
    lines: [
      `Language: ${req.query('locale') ?? 'zh-CN'}`,
      `Customer: ${customer?.code ?? customer?.customer_id ?? '-'}`,
      `Date: ${quotation.quotation_date ?? '-'}`,
      ...quotation.items.map(lineText),
      `Service: ${quotation.service_charge.toFixed(2)}`,
      `Total: CNY ${quotation.total_amount.toFixed(2)}`,
    ],
  })
}

export function quotations(world: World) {
  const flow = approvalFlow(world)

  return (
    new Hono<Env>()
      .get('/', (ask) => {
        need(ask, 'quotation:view')
        // Dates are compared as text, so '' lies before and '9' after any date of a year such as
        // 2025, and a missing bound leaves that side open. The filter looks for overlap: a period
        // from 2025-03-01 to 2025-03-31 is found with date_from 2025-03-15. A quotation without a
        // period passes both bounds.
        const { status, customer_id, date_from = '', date_to = '9' } = ask.req.query()
        const found = quotationsOf(ask.var.company).filter(
          (one) =>
            (!status || one.status === status) &&
            (!customer_id || one.customer_id === customer_id) &&
            (one.period_end ?? '9') >= date_from &&
            (one.period_start ?? '') <= date_to,
        )
        return ask.json({ data: paged(ask, found.map(inLists)) })
      })
      .get('/search-source-reports', (ask) => {
        need(ask, 'quotation:create')
        // The date bounds work as in the list of quotations. A limit that is missing, 0 or not a
        // number becomes 50, because Number gives NaN or 0 and || then takes the default.
        const { customer_id, date_from = '', date_to = '9', exclude_quotation_id, limit } = ask.req.query()
        const { company } = ask.var
        const items = aggregateReports(company)
          .filter((one) => one.summary_json && one.customer_id === customer_id)
          .filter((one) => one.period_end >= date_from && one.period_start <= date_to)
          .slice(0, Number(limit) || 50)
          .map(({ report_id, report_code, title, period_start, period_end, is_stale }) => ({
            report_id,
            report_code,
            title,
            period_start,
            period_end,
            is_stale,
            already_quoted: Boolean(quotedBy(company, report_id, exclude_quotation_id)),
          }))
        // The total counts the rows sent, after the limit was applied, not all reports that match.
        return ask.json({ data: { items, total: items.length } })
      })
      .post('/', async (ask) => {
        need(ask, 'quotation:create')
        // Without a fourth argument a new quotation is written; the route for replacing passes the
        // existing one.
        const quotation = writeQuotation(ask.var.company, ask.var.person, await readBody(ask))
        return ask.json({ data: view(ask, quotation) }, 201)
      })
      // Also for those who only decide about it.
      .get('/:id', (ask) => ask.json({ data: view(ask, quotationOf(ask)) }))
      .put('/:id/full', async (ask) => {
        need(ask, 'quotation:create')
        const quotation = quotationOf(ask)
        requireDraft(ask, quotation)
        // The answer below is built from the same object that is passed here, so it relies on
        // writeQuotation changing that object in place.
        writeQuotation(ask.var.company, ask.var.person, await readBody(ask), quotation)
        return ask.json({ data: view(ask, quotation) })
      })
      .patch('/:id/items/:item/after-images', async (ask) => {
        need(ask, 'quotation:update')
        const quotation = quotationOf(ask)
        // The opposite of requireDraft: a draft cannot take these images yet.
        if (!['approved', 'used'].includes(quotation.status)) {
          throw new Refusal(409, 'quotation.not_approved', '报价单批准后才能上传更换后图片')
        }
        const item = find(quotation.items, 'id', ask.req.param('item'), '报价明细')
        const { after_images } = await readBody(ask)
        // Nine images pass and ten are refused. An empty list is accepted and removes all images
        // of the item.
        if (!Array.isArray(after_images) || after_images.length > 9) {
          throw new Refusal(422, 'quotation.invalid_images', '最多上传9张图片')
        }
        // The sent list replaces the old one and is not added to it. The URLs are reset along with
        // it, so that those of earlier images do not stay beside the new list.
        Object.assign(item, { after_images: after_images.map(textOf), after_photo_urls: null })
        return ask.json({ data: { after_images: item.after_images } })
      })
      .get('/:id/approval-status', (ask) => {
        const quotation = quotationOf(ask)
        // A quotation that was never submitted gets record: null, because JSON would leave out a
        // field that is undefined.
        return ask.json({
          data: {
            approval_status: quotation.approval_status,
            approval_configured: approvesPapers(ask.var.company),
            record: approvalOf(ask, quotation) ?? null,
          },
        })
      })
      .post('/:id/submit-approval', (ask) => {
        need(ask, 'quotation:submit')
        const quotation = quotationOf(ask)
        requireDraft(ask, quotation)
        // No approval record is made on this path: the person who submits is entered as the one
        // who approved. followWithItems runs after the status is set, so it works on a quotation
        // that is already approved.
        if (!approvesPapers(ask.var.company)) {
          Object.assign(quotation, { status: 'approved', approved_by_name: ask.var.person.display_name })
          followWithItems(quotation)
          return ask.json({ data: { approval_required: false } })
        }
        const { id: business_id, title: business_title } = quotation
        // The quotation's id becomes the business_id of the record, which is how approvalOf finds
        // it again later.
        const record = flow.submit(ask, { business_type: 'quotation', business_id, business_title })
        return ask.json({ data: { approval_required: true, record_id: record.record_id } })
      })
      .get('/:id/export', (ask) => {
        need(ask, 'quotation:export')
        // The status is not checked, so a draft can be exported as well as an approved quotation.
        return ask.body(pdfOf(ask, quotationOf(ask)), 200, { 'Content-Type': 'application/pdf' })
      })
      .delete('/:id', (ask) => {
        need(ask, 'quotation:delete')
        const quotation = quotationOf(ask)
        requireDraft(ask, quotation)
        const all = quotationsOf(ask.var.company)
        // Both lookups must yield the same object. If indexOf gave -1, splice would remove the
        // last quotation of the list.
        all.splice(all.indexOf(quotation), 1)
        return ask.json({ success: true })
      })
  )
}
