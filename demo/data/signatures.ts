/** What customers and technicians sign: the work that one technician finished for one customer on one day. */
import type { WorkOrder } from '@/types'
import { daysAgo } from './clock'
import { isDone } from './orders'
import type { Company, ServiceDay, Signature } from './records'

export const customersOf = ({ customers }: Company) =>
  customers.map((name, index) => ({
    customer_id: `CUS-${index + 1}`,
    name,
    // The third is new, and the office hasn't given it a code yet.
    code: index < 2 ? `KH-${String(index + 1).padStart(3, '0')}` : null,
  }))

const localDate = (time: string) => new Date(time).toLocaleDateString('sv')

export const isSameDay = (a: ServiceDay, b: ServiceDay) =>
  a.customer_id === b.customer_id && a.technician_id === b.technician_id && a.service_date === b.service_date

/** The work of the last weeks by customer, technician and day, the newest first. */
export function serviceDays(company: Company): (ServiceDay & { orders: WorkOrder[] })[] {
  const days = new Map<string, ServiceDay & { orders: WorkOrder[] }>()
  const since = daysAgo(21)
  for (const order of company.orders) {
    const customer = customersOf(company).find((one) => one.name === order.customer_name)
    if (!customer || !order.assigned_to || !isDone(order) || order.completed_at! < since) continue
    const service_date = localDate(order.completed_at!)
    const key = [service_date, customer.customer_id, order.assigned_to].join()
    const day = days.get(key) ?? {
      customer_id: customer.customer_id,
      customer_name: customer.name,
      technician_id: order.assigned_to,
      technician_name: order.assigned_to_name ?? '',
      service_date,
      orders: [],
    }
    day.orders.push(order)
    days.set(key, day)
  }
  return [...days.values()].sort((a, b) => b.service_date.localeCompare(a.service_date))
}

/** Of every three days of a technician one waits. The others were signed by the customer, half of them by both. */
export function signedBefore(company: Company): Signature[] {
  const days = serviceDays(company)
  return company.people
    .flatMap((person) =>
      days.filter((one) => one.technician_id === person.user_id).filter((_, index) => index % 3 > 0),
    )
    .map(({ orders, ...day }, index) => ({
      ...day,
      signature_id: `SIG-${company.series}-${String(index + 1).padStart(3, '0')}`,
      signed_at: orders[0]!.completed_at!,
      customer_signer_name: index % 4 ? null : '周经理',
      remarks: index % 4 ? null : '请下次提前一天通知。',
      customer_signature_image_path: 'signature-customer.svg',
      technician_signature_image_path: index % 2 ? 'signature-technician.svg' : null,
    }))
}
