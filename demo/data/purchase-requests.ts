/** What the company wants to buy, from the draft to the last parcel. */
import type { ApprovalRecord } from '@/types'
import { rounded } from '@/utils/decimals'
import { find, isRecord, Refusal, textOf, totalOf, type Body } from './values'
import { dateIn, daysAgo, now } from './clock'
import { suppliers } from './suppliers'
import { isShort, putInto, type SparePart } from './parts'
import type { Person } from './people'
import { createRandom } from './random'
import { perCompany, type Company } from './records'

/**
 * Name, number and price are copied from the part when the line is made; spare_part_id remains the
 * link through which receipts reach the stock.
 */
export interface PurchaseLine {
  id: string
  spare_part_id: string
  spare_part_name: string
  part_no: string
  quantity: number
  unit_price: number
  /** Some lines come without. */
  amount?: number
  /** How many have come. It is told as the progress of the receipts. */
  received: number
}

export interface Receipt {
  id: string
  received_at: string
  received_by: string
  received_by_name?: string
  batch_no: string | null
  storage_location_id: string
  storage_location_name: string
  remark: string | null
  /**
   * received_qty is what came with this delivery, while `received` on the line is the sum over all
   * deliveries.
   */
  items: { request_item_id: string; spare_part_id: string; spare_part_name: string; received_qty: number }[]
}

export interface PurchaseRequest {
  request_id: string
  title: string
  status: string
  /**
   * Refines the status: a request in pending_approval may be waiting or may have been returned. It
   * is null for a draft nobody has submitted, and 'cancelled' beside status 'draft' for one that
   * was taken back.
   */
  approval_status: string | null
  trigger_type: 'manual' | 'auto_alert'
  priority: string
  created_at: string
  created_by: string
  created_by_name: string
  department_id: string | null
  department_name: string | null
  supplier_id: string | null
  supplier_name: string | null
  equipment_id: string | null
  equipment_name: string | null
  work_order_id: string | null
  work_order_title: string | null
  expected_date: string | null
  /**
   * Stored, not computed on reading, so whoever replaces the items has to set it again, as
   * fieldsOf does.
   */
  total_amount: number
  remark: string | null
  items: PurchaseLine[]
  receipts: Receipt[]
}

/**
 * Number 7 becomes 007 behind the company's series.
 */
const idOf = ({ series }: Company, number: number) => `PR-${series}-${String(number).padStart(3, '0')}`

/**
 * The amount comes from totalOf, as the total of the request does, so both follow the same
 * arithmetic. Nothing has arrived on a new line.
 */
export function lineOf(id: string, part: SparePart, quantity: number): PurchaseLine {
  const { spare_part_id, name, part_no, unit_price } = part
  const amount = totalOf([{ quantity, unit_price }])
  return { id, spare_part_id, spare_part_name: name, part_no, quantity, unit_price, amount, received: 0 }
}

/** A draft, as it is when somebody has chosen the parts. */
export function draftOf(
  company: Company,
  person: Person,
  items: PurchaseLine[],
  more: Partial<PurchaseRequest> & Pick<PurchaseRequest, 'request_id' | 'title'>,
): PurchaseRequest {
  // A person whose department is not in this company's list gets null for both id and name. What
  // `more` holds is spread last and beats any default, the total included.
  const department = company.departments.find((one) => one.department_id === person.department_id)
  return {
    status: 'draft',
    approval_status: null,
    trigger_type: 'manual',
    priority: 'normal',
    created_at: daysAgo(0),
    created_by: person.user_id,
    created_by_name: person.display_name,
    department_id: department?.department_id ?? null,
    department_name: department?.name ?? null,
    supplier_id: null,
    supplier_name: null,
    equipment_id: null,
    equipment_name: null,
    work_order_id: null,
    work_order_title: null,
    expected_date: null,
    total_amount: totalOf(items),
    remark: null,
    items,
    receipts: [],
    ...more,
  }
}

/** What the server writes itself when parts run short. */
function draftFor(company: Company, person: Person, parts: SparePart[], number: number) {
  const request_id = idOf(company, number)
  // The whole draft goes to the usual supplier of its first part, so the list of parts must not be
  // empty.
  const supplier = suppliers.find((one) => one.id === parts[0]!.default_supplier_id)!
  return draftOf(
    company,
    person,
    parts.map((part, index) => lineOf(`${request_id}-${index + 1}`, part, part.suggested_quantity)),
    {
      request_id,
      title: `库存补货：${parts.map((part) => part.name).join('、')}`,
      trigger_type: 'auto_alert',
      supplier_id: supplier.id,
      supplier_name: supplier.name,
    },
  )
}

/** With the state of the approval where the status leaves it open. */
const states = [
  'pending_approval',
  'pending_approval returned_to_submitter',
  'approved',
  'pending_approval',
  'ordered',
  'pending_approval',
  'partially_received',
  'rejected',
  'pending_approval',
  'received',
  'pending_approval returned_to_node',
  'approved',
  'cancelled',
  'completed',
  'draft',
]
/**
 * A status that is missing here gives undefined, which is later read as 'approved'. Draft has an
 * explicit null so that it is not mistaken for that.
 */
const approvalBehind: Record<string, string | null> = {
  draft: null,
  pending_approval: 'pending',
  rejected: 'rejected',
  cancelled: 'cancelled',
}
const purposes = ['大修备件', '补充安全库存', '抢修备件', '年检整改备件', '易损件更换']
const priorities = ['normal', 'normal', 'high', 'low', 'urgent', 'medium']
const remarks = [null, '现有库存只够用一周。', '停机等件，请优先处理。', null]
/**
 * Taken by index plus line: the request at index 3 has four lines and asks for 25, 6, 4 and 10.
 */
const quantities = [4, 10, 1, 25, 6]

/** How much has arrived, by the state of the request. */
const shares: Record<string, number> = { partially_received: 0.5, received: 1, completed: 1 }

function receiptsOf(company: Company, id: string, lines: PurchaseLine[], age: number): Receipt[] {
  // Lines of which nothing has come are left out, and if none is left there is no receipt at all.
  const arrived = lines.filter((one) => one.received)
  if (!arrived.length) return []
  // Needs a second store in the list, and the next line needs somebody with the right to manage
  // spare parts.
  const store = company.stores[1]!
  const keeper = company.people.find((one) => one.permissions.includes('spare_part:manage'))!
  return [
    {
      id: `${id}-R1`,
      received_at: daysAgo(age * 0.3),
      received_by: keeper.user_id,
      received_by_name: keeper.display_name,
      batch_no: `B${lines.length}412`,
      storage_location_id: store.location_id,
      storage_location_name: store.name,
      remark: lines.length > 2 ? '外箱有破损，件数无误' : null,
      items: arrived.map((one) => ({
        request_item_id: one.id,
        spare_part_id: one.spare_part_id,
        spare_part_name: one.spare_part_name,
        received_qty: one.received,
      })),
    },
  ]
}

/** Everybody asks now and then; the first request in each state is one of the technician who can sign in. */
function submitters(people: Person[]) {
  // Remembered between calls, so the returned function has to be called in the order of the
  // requests: whichever asks first in a state gets the technician.
  const seen = new Set<string>()
  // A company without that account falls back on its first person.
  const technician = people.find((one) => one.username === 'tech') ?? people[0]!
  return (state: string, number: number) => {
    if (seen.has(state)) return people[number % people.length]!
    seen.add(state)
    return technician
  }
}

/** The first was made for parts that ran short; a notice leads to it. */
export const purchaseRequests = perCompany((company) => {
  // Later functions add to this array and search it, so they rely on perCompany handing out the
  // same one for a company each time.
  const { series, equipment, orders, people } = company
  const parts = company.parts.slice(0, 20)
  // Seeded with the series, so the choice of equipment does not depend on draws made elsewhere.
  const random = createRandom(Number(series))
  const submitterOf = submitters(people)

  // Number 1 is kept for the draft made from short stock, hence index + 2 in the ids.
  const asked = Array.from({ length: 59 }, (_, index): PurchaseRequest => {
    // A second word names the approval; without one, the default looks it up by the status just
    // read. 'pending_approval returned_to_node' keeps its own word, 'draft' gets null and
    // 'ordered' gets undefined.
    const [status = '', approval = approvalBehind[status]] = states[index % states.length]!.split(' ')
    const request_id = idOf(company, index + 2)
    const items = Array.from({ length: 1 + (index % 4) }, (__, line) => {
      // Lines lie five parts apart, so with twenty parts the up to four lines of a request name
      // different ones: index 6 takes positions 18, 3 and 8.
      const part = parts[(index * 3 + line * 5) % parts.length]!
      const item = lineOf(`${request_id}-${line + 1}`, part, quantities[(index + line) % quantities.length]!)
      // Rounded down to whole pieces: at half, quantities of 10, 1 and 25 give 5, 0 and 12.
      const received = Math.floor(item.quantity * (shares[status] ?? 0))
      // Each second line lacks its amount. The total does not need it, as lineOf shows by calling
      // totalOf with quantity and price alone.
      return { ...item, received, amount: line === 1 ? undefined : item.amount }
    })
    const target = index % 3 ? random.pick(equipment) : undefined
    // May be false or undefined. Spreading either adds nothing, so the nulls from draftOf stay in
    // place.
    const order = index % 6 === 1 && orders.find((one) => one.equipment_id === target?.equipment_id)
    const supplier = index % 4 ? suppliers[index % suppliers.length] : undefined
    const isNew = status === 'pending_approval' || status === 'draft'
    // Waiting requests and drafts are days old at most, the rest older: index 1 gives 0.25 days,
    // and index 2, which is approved, gives 5.8 and an expected date 11.1 days ahead.
    const age = isNew ? 0.1 + index * 0.15 : 4 + index * 0.9
    // The key joins status and approval, so a returned request counts as a state of its own beside
    // a waiting one.
    return draftOf(company, submitterOf(`${status} ${approval}`, index), items, {
      request_id,
      title: `${target?.name ?? items[0]!.spare_part_name} ${purposes[index % purposes.length]}`,
      status,
      approval_status: approval === undefined ? 'approved' : approval,
      priority: priorities[index % priorities.length]!,
      created_at: daysAgo(age),
      supplier_id: supplier?.id ?? null,
      supplier_name: supplier?.name ?? null,
      equipment_id: target?.equipment_id ?? null,
      equipment_name: target?.name ?? null,
      ...(order && { work_order_id: order.work_order_id, work_order_title: order.title }),
      expected_date: index % 5 ? dateIn(14 - age / 2) : null,
      remark: remarks[index % remarks.length]!,
      receipts: receiptsOf(company, request_id, items, age),
    })
  })
  // At least one part must be short, since draftFor reads the first; two are enough for the title.
  const short = draftFor(company, people[0]!, company.parts.filter(isShort).slice(0, 2), 1)
  return [{ ...short, created_at: daysAgo(1) }, ...asked]
})

/** A draft that buys what the part needs to be in stock again. */
export function draftFromStock(company: Company, person: Person, part: SparePart): PurchaseRequest {
  const requests = purchaseRequests(company)
  // The number comes from the length of the list, so ids stay unique only while no request is
  // removed from it: after 60 requests the next is 061.
  const draft = draftFor(company, person, [part], requests.length + 1)
  requests.unshift(draft)
  return draft
}

/** A draft, or one that came back. */
export const isOpenToChange = ({
  status,
  approval_status,
}: Pick<PurchaseRequest, 'status' | 'approval_status'>) =>
  status === 'draft' || (status === 'pending_approval' && approval_status === 'returned_to_submitter')

/**
 * An empty or missing id means that nothing was chosen and gives undefined without a search, which
 * the caller turns into null.
 */
const named = <T extends object>(list: readonly T[], key: keyof T, id: unknown, what: string) =>
  id ? find(list, key, textOf(id), what) : undefined

/** What a form sends, with the names that belong to its ids. */
function fieldsOf({ departments, equipment, orders, parts }: Company, id: string, body: Body) {
  // Anything but an array counts as no rows, and entries that are not objects are dropped before
  // the check for an empty form.
  const rows = Array.isArray(body.items) ? body.items.filter(isRecord) : []
  if (!rows.length) throw new Refusal(422, 'purchase.no_items', '请至少选择一个备件')
  const items = rows.map((row, index) => {
    const part = find(parts, 'spare_part_id', textOf(row.spare_part_id), '备件')
    const [quantity, unit_price] = [Number(row.quantity), Number(row.unit_price)]
    // Written as a negation so that NaN fails as well: a quantity of 'abc' is refused just like 0
    // or -1. The price check below works the same way but lets 0 pass.
    if (!(quantity > 0)) throw new Refusal(422, 'purchase.invalid_quantity', `${part.name}：数量必须大于 0`)
    if (!(unit_price >= 0)) throw new Refusal(422, 'purchase.invalid_price', `${part.name}：单价不能小于 0`)
    // The price from the form goes into a copy of the part, so the stock list keeps its own. Lines
    // are numbered by position and start again with nothing received.
    return lineOf(`${id}-${index + 1}`, { ...part, unit_price }, quantity)
  })
  const department = named(departments, 'department_id', body.department_id, '部门')
  const supplier = named(suppliers, 'id', body.supplier_id, '供应商')
  const target = named(equipment, 'equipment_id', body.equipment_id, '设备')
  const order = named(orders, 'work_order_id', body.work_order_id, '工单')
  // Contains neither status nor receipts nor request_id, which is why the same result can fill a
  // new request or overwrite an existing one.
  return {
    title: textOf(body.title),
    priority: textOf(body.priority) || 'normal',
    trigger_type: 'manual' as const,
    department_id: department?.department_id ?? null,
    department_name: department?.name ?? null,
    supplier_id: supplier?.id ?? null,
    supplier_name: supplier?.name ?? null,
    equipment_id: target?.equipment_id ?? null,
    equipment_name: target?.name ?? null,
    work_order_id: order?.work_order_id ?? null,
    work_order_title: order?.title ?? null,
    expected_date: textOf(body.expected_date) || null,
    remark: textOf(body.remark) || null,
    items,
    total_amount: totalOf(items),
  }
}

export function writeRequest(company: Company, person: Person, body: Body): PurchaseRequest {
  const requests = purchaseRequests(company)
  // Needed before the fields are read, because the ids of the lines are built from it.
  const request_id = idOf(company, requests.length + 1)
  const fields = fieldsOf(company, request_id, body)
  const request = draftOf(company, person, fields.items, { request_id, ...fields })
  requests.unshift(request)
  return request
}

/**
 * The fields are worked out first, so a refusal leaves the request as it was. The object is
 * changed in place and keeps its position in the list. No status is checked here; isOpenToChange
 * answers that for the caller.
 */
export const changeRequest = (company: Company, request: PurchaseRequest, body: Body) =>
  Object.assign(request, fieldsOf(company, request.request_id, body))

/**
 * A request that has come in part stays receivable, so that the next delivery can be booked.
 */
const receivable = ['approved', 'ordered', 'partially_received']

/** Books what has come: into the named store, and on the request. Either every line or none. */
export function receive(company: Company, person: Person, request: PurchaseRequest, body: Body): Receipt {
  if (!receivable.includes(request.status)) {
    throw new Refusal(409, 'purchase.not_receivable', '当前状态不能登记到货')
  }
  const store = find(company.stores, 'location_id', textOf(body.storage_location_id), '仓库')
  // This pass only looks up and checks; amounts are changed in the loop further down, once the
  // rows have gone through.
  const rows = (Array.isArray(body.items) ? body.items.filter(isRecord) : []).map((row) => {
    const line = find(request.items, 'id', textOf(row.request_item_id), '申请明细')
    const count = Number(row.received_qty)
    if (!(count > 0)) throw new Refusal(422, 'purchase.invalid_quantity', '数量必须大于 0')
    // With 25 ordered and 12 received the rest is 13, so a count of 14 is refused and 13 is
    // accepted.
    const rest = rounded(line.quantity - line.received)
    if (count > rest) {
      throw new Refusal(422, 'purchase.too_much', `${line.spare_part_name}：最多还可入库 ${rest}`)
    }
    return { line, count, batch_no: textOf(row.batch_no) || null }
  })
  if (!rows.length) throw new Refusal(422, 'purchase.no_items', '缺少到货明细')
  // `line` is the object inside the request, so adding to it updates the request itself. putInto
  // opens a bin in this store if the part has none there, and sums up the part's stock again.
  for (const { line, count } of rows) {
    line.received = rounded(line.received + count)
    putInto(find(company.parts, 'spare_part_id', line.spare_part_id, '备件'), store.location_id, count)
  }
  // Rows without a batch turn into an empty array, which flatMap removes, and the Set drops
  // repeats: B1, B1, null and B2 become 'B1、B2'. If no batch was named, the receipt gets null.
  const batches = [...new Set(rows.flatMap((one) => one.batch_no ?? []))]
  const receipt: Receipt = {
    id: `${request.request_id}-R${request.receipts.length + 1}`,
    received_at: now(),
    received_by: person.user_id,
    received_by_name: person.display_name,
    batch_no: batches.join('、') || null,
    storage_location_id: store.location_id,
    storage_location_name: store.full_path,
    remark: textOf(body.remark) || null,
    items: rows.map(({ line, count }) => ({
      request_item_id: line.id,
      spare_part_id: line.spare_part_id,
      spare_part_name: line.spare_part_name,
      received_qty: count,
    })),
  }
  request.receipts.push(receipt)
  // Has to follow the loop, because it compares the new sums. One line still short, such as 12 of
  // 25, keeps the request at partially_received.
  const isComplete = request.items.every((one) => one.received >= one.quantity)
  request.status = isComplete ? 'received' : 'partially_received'
  return receipt
}

const statusAfter: Record<string, string> = {
  approved: 'approved',
  rejected: 'rejected',
  // Whoever takes it back may change it.
  cancelled: 'draft',
}

/** The request does what its approval says. */
export function followApproval(company: Company, { business_id, status = '' }: ApprovalRecord) {
  // Approvals also belong to work orders and groups; their ids match no request here, and nothing
  // happens.
  const request = purchaseRequests(company).find((one) => one.request_id === business_id)
  if (!request) return
  // Results that are not in the table keep the request waiting: 'returned_to_submitter' gives
  // pending_approval, and the line below stores the exact word that isOpenToChange looks for.
  request.status = statusAfter[status] ?? 'pending_approval'
  request.approval_status = status
}
