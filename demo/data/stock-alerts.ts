/** Warnings of parts that run short. They follow the stock when somebody has it checked. */
import { daysAgo, now } from './clock'
import { isShort, type SparePart } from './parts'
import type { Person } from './people'
import { draftFromStock, purchaseRequests } from './purchase-requests'
import { perCompany, type Company } from './records'

export interface StockAlert {
  id: string
  status: 'active' | 'processing' | 'resolved'
  part_id: string
  part_name: string
  part_no: string
  current_qty: number
  threshold_min_qty: number
  storage_location_name: string
  created_at: string
  resolved_at: string | null
  /** The purchase request that was made for it. */
  request_id: string | null
}

/**
 * Builds an active alert from the part as it is now. Callers that need another status, date or
 * quantity spread it and overwrite those fields. The store of the part must be among the company's
 * stores.
 */
function alertFor({ series, stores }: Company, part: SparePart, number: number): StockAlert {
  const store = stores.find((one) => one.location_id === part.storage_location_id)!
  return {
    id: `IA-${series}-${String(number).padStart(3, '0')}`,
    status: 'active',
    part_id: part.part_id,
    part_name: part.name,
    part_no: part.part_no,
    current_qty: part.quantity,
    threshold_min_qty: part.safety_stock,
    storage_location_name: store.full_path,
    created_at: now(),
    resolved_at: null,
    request_id: null,
  }
}

/** For every part that is short. Some are being bought already, and two were short a while ago. */
export const stockAlerts = perCompany((company): StockAlert[] => {
  const { parts } = company
  const requests = purchaseRequests(company).filter((one) => one.trigger_type === 'auto_alert')
  const alerts = parts.filter(isShort).map((part, index): StockAlert => {
    const request = requests.find(({ items }) => items.some((line) => line.spare_part_id === part.part_id))
    return {
      ...alertFor(company, part, index + 1),
      status: request ? 'processing' : 'active',
      created_at: daysAgo(1 + index * 0.7),
      request_id: request?.request_id ?? null,
    }
  })
  // These parts have enough now, so their alerts are closed ones with low stocks of 1 and 2. Their
  // numbers go on after the open ones: after five of those come 006 and 007.
  const over = parts.filter((part) => !isShort(part)).slice(0, 2)
  return [
    ...alerts,
    ...over.map((part, index): StockAlert => ({
      ...alertFor(company, part, alerts.length + index + 1),
      status: 'resolved',
      current_qty: 1 + index,
      created_at: daysAgo(20 + index),
      resolved_at: daysAgo(12 + index),
    })),
  ]
})

export function resolveAlert(alert: StockAlert) {
  alert.status = 'resolved'
  alert.resolved_at = now()
}

export function buyFor(company: Company, person: Person, alert: StockAlert) {
  const part = company.parts.find((one) => one.part_id === alert.part_id)!
  const request = draftFromStock(company, person, part)
  // Processing still counts as open in checkStock, so a part that is being bought gets no second
  // alert.
  alert.status = 'processing'
  alert.request_id = request.request_id
  return request
}

/** Compares all stocks with their alerts. An alert that somebody resolved comes back when the stock has changed. */
export function checkStock(company: Company) {
  // The list is changed in place and only the counts are returned, so new alerts last only if
  // perCompany hands out this same array next time.
  const alerts = stockAlerts(company)
  const result = { alerts_created: 0, alerts_updated: 0, alerts_resolved: 0 }
  for (const part of company.parts) {
    // New alerts go to the front, so the first match is the latest one of this part.
    const last = alerts.find((one) => one.part_id === part.part_id)
    const isOpen = last && last.status !== 'resolved'
    // A part without an alert compares undefined with its quantity, which counts as changed. An
    // alert closed by hand at 2 stays closed while the stock is 2. If it falls to 1 and that is
    // short, a new alert is made.
    const isSame = last?.current_qty === part.quantity
    // Stored before the alert may be closed below, so that it remembers the stock that closed it.
    // If 12 closed it, a later fall to 3 differs and can warn again.
    if (isOpen && !isSame) last.current_qty = part.quantity
    if (isOpen && !isShort(part)) {
      resolveAlert(last)
      result.alerts_resolved++
    } else if (isOpen && !isSame) {
      result.alerts_updated++
    } else if (!isOpen && !isSame && isShort(part)) {
      // Nothing leaves the list here, so its length plus one is the next number: eight alerts give
      // 009.
      alerts.unshift(alertFor(company, part, alerts.length + 1))
      result.alerts_created++
    }
  }
  return result
}
