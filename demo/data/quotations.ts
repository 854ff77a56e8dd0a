/** What repairs would cost, as offered to customers: parts for what inspections found, and whatever else was asked for. */
import type { ApprovalRecord } from '@/types'
import { isRecord, Refusal, textOf, totalOf, type Body } from './values'
import { aggregateReports, reportFindings, type AggregateReport } from './aggregate-reports'
import { approvesPapers } from './approvals'
import { dateIn, now } from './clock'
import type { Finding } from './inspection-findings'
import type { SparePart } from './parts'
import type { Person } from './people'
import { perCompany, type Company } from './records'
import { customersOf } from './signatures'

/**
 * Quotation `index` takes entry `index % 8`, so the places matter. Of the indexes in
 * `fromReports`, 1 comes out approved, 3 a draft and 4 used.
 */
const statuses = ['quoted', 'approved', 'quoted', 'draft', 'used', 'quoted', 'replaced', 'cancelled']
/**
 * A status without an entry here, such as draft or cancelled, has no approval behind it and ends
 * up with null.
 */
const approvalBehind: Record<string, string> = { quoted: 'pending', approved: 'approved', used: 'approved' }
const lineStatuses = ['quoted', 'quoted', 'replaced', 'used', 'cancelled']
const work = ['制动系统修复', '年度大修', '电气柜改造', '点检缺陷整改']
const notes = ['报价有效期 30 天，含现场安装。', null, '不含吊车费用。']
/** These are made of reports, as far as old ones found something. The rest was asked for by phone. */
const fromReports = [1, 3, 4]
/** The findings of the last months are still to be quoted. */
const quotedBefore = 120

const partOf = (part: SparePart) => ({
  part_id: part.spare_part_id,
  part_code: part.part_no,
  part_name: part.name,
  part_name_i18n: part.name_i18n,
  part_spec: part.part_spec,
})

/**
 * A finding carries its equipment names in one language only, so the translated ones are looked up
 * by id, and an id that isn't found gives null. The casts to `string | null` widen the type that
 * `QuotationItem` derives from this function.
 */
const sourceOf = ({ equipment }: Company, report: string, finding: Finding) => {
  const namesOf = (id: string | null) => equipment.find((one) => one.equipment_id === id)?.name_i18n ?? null
  return {
    source_report_id: report as string | null,
    source_work_order_id: finding.work_order_id as string | null,
    source_work_order_title: finding.source_work_order_title,
    source_check_item: finding.item_title,
    source_check_item_i18n: finding.item_title_i18n,
    mechanism_type: finding.category_code,
    equipment_group_name: finding.equipment_group_name,
    equipment_group_name_i18n: namesOf(finding.equipment_group_id),
    component_equipment_id: finding.component_equipment_id,
    component_equipment_name: finding.component_equipment_name,
    component_equipment_name_i18n: namesOf(finding.component_equipment_id),
  }
}

type Photos = Record<string, unknown>
/**
 * The fields from `sourceOf` are partial because a line that was asked for by phone has no finding
 * behind it. Photo fields stay open, as their names differ from line to line.
 */
export type QuotationItem = ReturnType<typeof partOf> &
  Partial<ReturnType<typeof sourceOf>> &
  Photos & { id: string; status: string; quantity: number; unit_price: number; line_amount: number }

/**
 * `items` keeps replaced and cancelled lines too, though the amounts leave them out. `reports`
 * holds the ids of the aggregate reports taken up, and is empty when there are none.
 */
export interface Quotation {
  id: string
  quotation_code: string
  title: string
  customer_id: string | null
  customer_name: string | null
  brand: string | null
  period_start: string | null
  period_end: string | null
  quotation_date: string | null
  status: string
  approval_status: string | null
  approved_by_name: string | null
  items_amount: number
  service_charge: number
  total_amount: number
  notes: string | null
  created_by_name: string | null
  created_at: string
  items: QuotationItem[]
  reports: string[]
}

/**
 * The line amount goes through the same `totalOf` as the sums of a quotation, so that both are
 * worked out in one way.
 */
const linePrice = (quantity: number, unit_price: number) => ({
  quantity,
  unit_price,
  line_amount: totalOf([{ quantity, unit_price }]),
})
/** What is no longer offered costs nothing. */
export const isOffered = ({ status }: QuotationItem) => !['replaced', 'cancelled'].includes(status)
/**
 * Whoever changes the lines or their statuses has to call this again, since the sums are stored
 * and not derived on reading.
 */
const sumsOf = (items: QuotationItem[], service_charge: number) => {
  const offered = items.filter(isOffered)
  return {
    items_amount: totalOf(offered),
    service_charge,
    total_amount: totalOf(offered, service_charge),
  }
}

const [worn, fitted] = ['/media/equipment/plate.svg', '/media/equipment/machine.svg']
/** Over the years the app has stored photos in many ways. Those without any are at the finding, or at the work order. */
const photoForms: Photos[] = [
  { before_photo_urls: [worn], before_images: [worn], after_images: [] },
  { before_photo_urls: [], before_images: [{ url: worn }] },
  {},
  { replacement_before_photos: [{ file_url: worn }], after_photo_url: fitted },
  {
    attachments: [
      { file_name: 'worn-part.svg', path: worn },
      { type: 'after_photo', url: fitted },
    ],
  },
]

/**
 * Called while the quotations are being made, so the photo appears at the order only once
 * `quotations` has been asked for this company. The id depends on the order alone, so one call per
 * order keeps it unique.
 */
function addCompletionPhoto({ attachments }: Company, order: string) {
  const photo = {
    id: `ATT-${order}-done`,
    file_name: '完工照片.svg',
    type: 'work_completion_photo',
    url: fitted,
  }
  // A new list takes the place of the old one, and an order without attachments starts from an
  // empty one.
  attachments.set(order, [...(attachments.get(order) ?? []), photo])
}

/** Parts that were booked for an order name the quotation by which the customer has agreed to them. */
function quotedForOrders(company: Company): Quotation[] {
  // Each order gives one quotation or none: none if no material names a quotation item, or if its
  // part isn't in stock records.
  return company.orders.flatMap((order): Quotation[] => {
    const booked = company.materials.get(order.work_order_id)?.find((one) => one.quotation_item_id)
    // Materials refer to a part by `part_id`, while the lines that the app sends use
    // `spare_part_id`.
    const part = company.parts.find((one) => one.part_id === booked?.part_id)
    if (!booked || !part) return []
    // The id is the one that the booking already names, so the two find each other. A quantity
    // that is missing, zero or not a number counts as 1.
    const item = {
      id: booked.quotation_item_id!,
      ...partOf(part),
      status: 'used',
      ...linePrice(Number(booked.quantity) || 1, part.unit_price),
    }
    const customer = customersOf(company).find((one) => one.name === order.customer_name)
    // The code serves as the id as well, so both must be set on the booking, as must the order's
    // creation time below.
    const code = booked.quotation_meta!.quotation_code!
    const day = order.created_at!.slice(0, 10)
    return [
      {
        id: code,
        quotation_code: code,
        title: order.title ?? '',
        customer_id: customer?.customer_id ?? null,
        customer_name: order.customer_name ?? null,
        brand: null,
        period_start: day,
        period_end: day,
        quotation_date: day,
        status: 'used',
        approval_status: null,
        approved_by_name: company.people[0]!.display_name,
        ...sumsOf([item], 0),
        notes: null,
        created_by_name: null,
        created_at: order.created_at!,
        items: [item],
        reports: [],
      },
    ]
  })
}

/**
 * The list is made once per company and then shared: `writeQuotation` adds to it and approvals
 * change its entries in place. It draws no random numbers, so the same records give the same
 * quotations.
 */
export const quotations = perCompany((company): Quotation[] => {
  const { series, equipment, customers } = company
  const parts = company.parts.slice(0, 20)
  const roots = equipment.filter((one) => !one.parent_equipment_id)
  // Reports with the most findings come first, so that the quotations made of reports get as many
  // lines as possible and show more of the photo forms.
  const old = aggregateReports(company)
    .filter((one) => one.period_start < dateIn(-quotedBefore))
    .map((report) => ({ report, findings: toReplace(company, report) }))
    .filter(({ findings }) => findings.length)
    .sort((a, b) => b.findings.length - a.findings.length)

  const written = Array.from({ length: 16 }, (_, index): Quotation => {
    const id = `QT-${series}-${String(index + 1).padStart(3, '0')}`
    const root = roots[(index * 3) % roots.length]!
    // Index 1 takes `old[0]`, 3 takes `old[1]` and 4 takes `old[2]`. For other indexes `indexOf`
    // gives -1, and `old[-1]` is undefined, as is a place beyond the last report. Both mean a
    // quotation without a source.
    const source = old[fromReports.indexOf(index)]
    const status = statuses[index % statuses.length]!
    const isApproved = approvesPapers(company)
    // With a report there is one line per finding, otherwise 2 to 6 lines: index 7 gives 2 + 2 =
    // 4.
    const count = source?.findings.length ?? 2 + (index % 5)
    const items = Array.from({ length: count }, (__, line): QuotationItem => {
      const part = parts[(index * 2 + line * 3) % parts.length]!
      const finding = source?.findings[line]
      if (finding && status === 'approved' && line === 2) addCompletionPhoto(company, finding.work_order_id)
      return {
        id: `${id}-${line + 1}`,
        ...partOf(part),
        ...(finding && sourceOf(company, source!.report.report_id, finding)),
        ...(finding && photoForms[line % photoForms.length]),
        status: status === 'draft' ? 'draft' : lineStatuses[(index + line) % lineStatuses.length]!,
        ...linePrice(1 + ((index + line) % 4), part.unit_price),
      }
    })
    const name = source?.report.customer_name ?? String(root.customer_name ?? customers[0])
    // Where the company doesn't approve quotations, a quoted one is shown as approved with no
    // approval status. Both approval fields follow the status before that change. The service
    // charge runs from 800 to 2150 in steps of 450, so index 1 has 1250.
    return {
      id,
      quotation_code: id.replace('QT', 'BJ'),
      title: source ? `${name} ${work[3]}` : `${root.name} ${work[index % work.length]}`,
      customer_id: customersOf(company).find((one) => one.name === name)?.customer_id ?? null,
      customer_name: name,
      brand: index % 3 ? String(root.manufacturer ?? '') : null,
      period_start: source?.report.period_start ?? dateIn(-index * 2 - 30),
      period_end: source?.report.period_end ?? dateIn(-index * 2 - 1),
      quotation_date: dateIn(-index * 2),
      status: !isApproved && status === 'quoted' ? 'approved' : status,
      approval_status: (isApproved && approvalBehind[status]) || null,
      approved_by_name: ['approved', 'used'].includes(status) ? company.people[0]!.display_name : null,
      ...sumsOf(items, 800 + (index % 4) * 450),
      notes: notes[index % notes.length]!,
      created_by_name: null,
      created_at: `${dateIn(-index * 2)}T08:00:00Z`,
      items,
      reports: source ? [source.report.report_id] : [],
    }
  })
  return [...written, ...quotedForOrders(company)]
})

/**
 * Both the made quotations and `itemOf` go through this, so a line can only be tied to a finding
 * whose verdict is to replace.
 */
export const toReplace = (company: Company, report: AggregateReport) =>
  reportFindings(company, report).filter((one) => one.verdict === 'replace')

/** The quotation that has taken up a report. */
export const quotedBy = (company: Company, report: string, except = '') =>
  quotations(company).find(
    (one) => one.id !== except && one.status !== 'cancelled' && one.reports.includes(report),
  )

/**
 * Missing and null count as 0, which is allowed. The test is written as "not at least 0" because
 * NaN fails every comparison and would slip through `number < 0`.
 */
const numberOf = (value: unknown, what: string) => {
  const number = Number(value ?? 0)
  if (!(number >= 0)) throw new Refusal(422, 'quotation.invalid_number', `${what}不正确`)
  return number
}
const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.filter((one) => typeof one === 'string') : []

/** The app sends what was decided; where a part belongs stands in its finding. */
function itemOf(company: Company, id: string, row: Body, reports: AggregateReport[]): QuotationItem {
  const part = company.parts.find((one) => one.spare_part_id === row.part_id)
  // Only the reports that this quotation takes up are searched. A line that names another one is
  // treated as having no source.
  const report = reports.find((one) => one.report_id === row.source_report_id)
  if (row.part_id && !part) throw new Refusal(422, 'quotation.unknown_part', '备件不存在')
  if (report && !part) throw new Refusal(422, 'quotation.part_required', '来源于报告的明细必须选择备件')
  // An order can have several findings, so the check item's title has to match too. Without a
  // match the line is kept, but without its source fields.
  const finding =
    report &&
    toReplace(company, report).find(
      (one) => one.work_order_id === row.source_work_order_id && one.item_title === row.source_check_item,
    )
  // Quantity and price come from the row, not from the part's own price.
  return {
    id,
    ...(part
      ? partOf(part)
      : { part_id: '', part_code: '', part_name: '', part_name_i18n: null, part_spec: null }),
    ...(finding && sourceOf(company, report.report_id, finding)),
    before_images: textsOf(row.before_images),
    after_images: textsOf(row.after_images),
    status: 'draft',
    ...linePrice(numberOf(row.quantity, '数量'), numberOf(row.unit_price, '单价')),
  }
}

/** A new quotation, or all of an old one but its notes. */
export function writeQuotation(company: Company, person: Person, body: Body, old?: Quotation): Quotation {
  // All checks, including those inside `itemOf`, run before the list or `old` is touched, so a
  // refusal leaves everything as it was.
  const all = quotations(company)
  const customer = customersOf(company).find((one) => one.customer_id === body.customer_id)
  const rows = Array.isArray(body.items) ? body.items.filter(isRecord) : []
  if (!customer || !rows.length) throw new Refusal(422, 'quotation.incomplete', '请选择客户并添加明细')
  const reports = textsOf(body.aggregate_report_ids)
  const known = aggregateReports(company).filter((one) => reports.includes(one.report_id))
  // `known` has each report once, so an id that was sent twice is refused here just like an
  // unknown one.
  if (known.length < reports.length) throw new Refusal(422, 'quotation.unknown_report', '汇总报告不存在')
  // The quotation being changed is left out of the search, or it could not keep its own reports.
  if (reports.some((one) => quotedBy(company, one, old?.id))) {
    throw new Refusal(409, 'quotation.report_taken', '部分汇总报告已被其他报价单引用')
  }
  // Counts on from the highest id that ends in a hyphen and three digits; other ids count as 0. If
  // 016 is the highest, the new one is 017.
  const next = Math.max(0, ...all.map(({ id }) => Number(/-(\d{3})$/.exec(id)?.[1] ?? 0))) + 1
  const id = old?.id ?? `QT-${company.series}-${String(next).padStart(3, '0')}`
  // Lines are made anew at each write, and the time in their ids keeps them apart from the earlier
  // ones.
  const stamp = Date.now().toString(36)
  const items = rows.map((row, index) => itemOf(company, `${id}-${stamp}-${index + 1}`, row, known))
  // The order of the spread decides: defaults first, then what `old` has, then what the body sets.
  // So a change keeps status, approval, notes and creator, but replaces customer, dates, lines,
  // sums and reports.
  const quotation: Quotation = {
    id,
    quotation_code: id.replace('QT', 'BJ'),
    brand: null,
    status: 'draft',
    approval_status: null,
    approved_by_name: null,
    notes: null,
    created_by_name: person.display_name,
    created_at: now(),
    ...old,
    title: textOf(body.title),
    customer_id: customer.customer_id,
    customer_name: textOf(body.customer_name) || customer.name,
    period_start: textOf(body.period_start) || null,
    period_end: textOf(body.period_end) || null,
    quotation_date: textOf(body.quotation_date) || null,
    ...sumsOf(items, numberOf(body.service_charge, '服务费')),
    items,
    reports,
  }
  // An old quotation is changed in place, so it keeps its position and whoever holds it sees the
  // change. A new one goes to the front.
  if (old) Object.assign(old, quotation)
  else all.unshift(quotation)
  return quotation
}

/** What was replaced, cancelled or used goes its own way. */
export function followWithItems({ status, items }: Quotation) {
  // Lines that are replaced, cancelled or used keep their status.
  for (const one of items) if (['draft', 'quoted', 'approved'].includes(one.status)) one.status = status
}

/** What didn't pass can be changed and handed in again. */
export function followQuotationApproval(company: Company, record: ApprovalRecord) {
  const { business_id, status = '' } = record
  const quotation = quotations(company).find((one) => one.id === business_id)
  if (!quotation) return
  const isUnderWay = status === 'pending' || status === 'returned_to_node'
  // Pending or returned to an earlier step counts as quoted. Whatever is neither that nor
  // approved, such as a rejection, makes it a draft again. The lines follow only after this is
  // set.
  quotation.status = status === 'approved' ? status : isUnderWay ? 'quoted' : 'draft'
  followWithItems(quotation)
  quotation.approval_status = status
  // The name is that of the last step with an approval time, and it is cleared again by any status
  // but approved.
  quotation.approved_by_name =
    status === 'approved' ? (record.steps?.findLast((one) => one.approved_at)?.approver_name ?? null) : null
}
