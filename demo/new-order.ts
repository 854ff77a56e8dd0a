/** Orders that are made while the server runs. */
import type { Equipment, WorkOrder } from '@/types'
import { now } from './data/clock'
import { assignment, equipmentFields, nextOrderId } from './data/orders'
import { departmentFor } from './data/people'
import { textOf, type Ask, type Body } from './http'

/** Words that screens send, with the ones that are stored. */
const typeWords: Record<string, string> = {
  corrective: '故障维修',
  preventive: '预防性维护',
  inspection: '定期检查',
  patrol: '巡检',
  mandatory_inspection: '强制检验',
}
/**
 * Lower case comes first, so MANDATORY_INSPECTION is stored as 强制检验. Words outside the table stay
 * as they were sent, and a missing type gives an empty text, which addOrder turns into 故障维修.
 */
export const storedType = (type: unknown) => typeWords[textOf(type).toLowerCase()] ?? textOf(type)

const priorityWords: Record<string, string> = { low: '低', medium: '中', high: '高', urgent: '紧急' }

export function addOrder(ask: Ask, target: Equipment, body: Body, more: Partial<WorkOrder> = {}): WorkOrder {
  const { company, person } = ask.var
  // A department counts only if it belongs to the company. Otherwise the equipment decides.
  const department =
    company.departments.find((one) => one.department_id === body.department_id) ??
    departmentFor(company.departments, target)
  // Fields in more are spread last and win over everything above, including status and type.
  const order: WorkOrder = {
    work_order_id: nextOrderId(company.series, company.orders),
    title: textOf(body.title),
    type: storedType(body.type) || '故障维修',
    description: textOf(body.description),
    priority: priorityWords[textOf(body.priority).toLowerCase()] ?? '中',
    status: 'pending',
    created_at: now(),
    created_by: person.user_id,
    scheduled_start: textOf(body.scheduled_start) || undefined,
    ...assignment(company.people.find((one) => one.user_id === body.assigned_to)),
    department_id: department.department_id,
    department_name: department.name,
    ...equipmentFields(target),
    ...more,
  }
  // The new order goes to the front. Nothing is awaited between taking the number and storing the
  // order, so two requests cannot interleave here.
  company.orders.unshift(order)
  return order
}
