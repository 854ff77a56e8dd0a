/** A warning that a part runs short, past the names under which its fields arrive. */
import { firstOf, firstText } from '@/utils/server/replies'
import { readTime } from '@/utils/text/format'
import { alertSeverity, stockAlert } from '@/vocabulary/stock'

export interface LinkedRequest {
  /** '' when nobody told it. */
  id: string
  /**
   * '' when the reply names none; a request just made from an alert starts as 'draft'.
   */
  status: string
}

export interface StockAlert {
  id: string
  status: string
  name: string
  /**
   * '-' when no part id was sent, so it is never empty and can stand in for a missing alert id.
   */
  partId: string
  partNo: string
  place: string
  stock: number
  /**
   * 0 when nothing usable was sent; the ratio then divides by 1 instead.
   */
  least: number
  createdAt: string
  resolvedAt: string
  request: LinkedRequest | null
}

/**
 * The first field that is present decides, even with 0: current_qty 0 beside current_stock 9 gives
 * 0, not 9.
 */
function figure(sent: unknown, fields: string[]): number {
  const value = Number(firstOf(sent, fields, 'present') ?? 0)
  // Text such as 'many' becomes NaN, which would spoil the ratio and the severity, so it counts as
  // 0.
  return Number.isFinite(value) ? value : 0
}

export function readAlert(sent: object): StockAlert {
  // An empty object still counts as a linked request, with '' for its id and status.
  const linked = firstOf(sent, ['linked_pr'], 'filled')
  return {
    id: firstText(sent, ['id', 'alert_id', 'inventory_alert_id']),
    status: firstText(sent, ['status']) || 'active',
    name: firstText(sent, ['part_name', 'name', 'part_id', 'spare_part_id']) || '-',
    partId: firstText(sent, ['part_id', 'spare_part_id']) || '-',
    partNo: firstText(sent, ['part_no', 'part_number']),
    place: firstText(sent, ['storage_location_name', 'location_name']),
    stock: figure(sent, ['current_qty', 'current_stock']),
    least: figure(sent, ['threshold_min_qty', 'min_stock']),
    createdAt: firstText(sent, ['created_at']),
    resolvedAt: firstText(sent, ['resolved_at']),
    request: linked
      ? { id: firstText(linked, ['request_id', 'id']), status: firstText(linked, ['status']) }
      : null,
  }
}

/** Without a least stock, every piece counts as one. */
const ratioOf = ({ stock, least }: StockAlert) => stock / (least || 1)
export const ratioText = (alert: StockAlert) => `${Math.round(ratioOf(alert) * 100)}%`
export const severityOf = (alert: StockAlert) => stockAlert.named(alertSeverity(ratioOf(alert)))
/**
 * Only these two states show a tag of their own. Any other status, 'active' included, shows how
 * short the stock is.
 */
export const tagOf = (alert: StockAlert) =>
  stockAlert.is(alert.status, 'processing', 'resolved') ? stockAlert.tag(alert.status) : severityOf(alert)

const timeOf = ({ createdAt }: StockAlert) => readTime(createdAt)?.getTime() ?? -Infinity
/**
 * Compared rather than subtracted: -Infinity minus -Infinity is NaN, while here two alerts without
 * a time are equal and keep their order.
 */
const compare = (one: number, other: number) => (one === other ? 0 : other > one ? 1 : -1)

/** Those without a time come last. */
export const newestFirst = (alerts: readonly StockAlert[]): StockAlert[] =>
  [...alerts].sort((one, other) => compare(timeOf(one), timeOf(other)))
