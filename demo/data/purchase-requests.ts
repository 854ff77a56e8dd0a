/** What the company wants to buy. */
import { daysAgo, now } from './clock'
import { suppliers } from './order-records'
import { isShort, type SparePart } from './parts'
import type { Person } from './people'
import { perCompany, type Company } from './records'

export interface PurchaseLine {
  id: string
  spare_part_id: string
  spare_part_name: string
  part_no: string
  quantity: number
  unit_price: number
  amount: number
}

export interface PurchaseRequest {
  request_id: string
  title: string
  status: string
  approval_status: string | null
  trigger_type: 'manual' | 'auto_alert'
  priority: string
  created_at: string
  created_by: string
  created_by_name: string
  supplier_id: string | null
  supplier_name: string | null
  total_amount: number
  remark: string
  items: PurchaseLine[]
}

const cents = (amount: number) => Math.round(amount * 100) / 100

function draftFor({ series }: Company, person: Person, parts: SparePart[], number: number): PurchaseRequest {
  const request_id = `PR-${series}-${String(number).padStart(3, '0')}`
  const supplier = suppliers.find((one) => one.id === parts[0]!.default_supplier_id)!
  const items = parts.map((part, index) => ({
    id: `${request_id}-${index + 1}`,
    spare_part_id: part.spare_part_id,
    spare_part_name: part.name,
    part_no: part.part_no,
    quantity: part.suggested_quantity,
    unit_price: part.unit_price,
    amount: cents(part.suggested_quantity * part.unit_price),
  }))
  return {
    request_id,
    title: `库存补货：${parts.map((part) => part.name).join('、')}`,
    status: 'draft',
    approval_status: null,
    trigger_type: 'auto_alert',
    priority: 'normal',
    created_at: now(),
    created_by: person.user_id,
    created_by_name: person.name!,
    supplier_id: supplier.id,
    supplier_name: supplier.name,
    total_amount: cents(items.reduce((sum, line) => sum + line.amount, 0)),
    remark: '',
    items,
  }
}

/** The first was made for parts that ran short; a notice leads to it. */
export const purchaseRequests = perCompany((company) => [
  {
    ...draftFor(company, company.people[0]!, company.parts.filter(isShort).slice(0, 2), 1),
    created_at: daysAgo(1),
  },
])

/** A draft that buys what the part needs to be in stock again. */
export function draftFromStock(company: Company, person: Person, part: SparePart): PurchaseRequest {
  const requests = purchaseRequests(company)
  const draft = draftFor(company, person, [part], requests.length + 1)
  requests.unshift(draft)
  return draft
}
