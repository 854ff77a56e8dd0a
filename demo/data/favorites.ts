/*
 * Builds one person's list of favourites from the company's own equipment and orders, mixed with
 * fixed entries. The first rows point at records looked up in the company, so its equipment and
 * orders must be filled before the call. Later rows carry ids written out here. Each row is a
 * short tuple, and the last step turns it into a full record, filling in what the tuple leaves
 * out.
 */
import { daysAgo } from './clock'
import { isDone } from './orders'
import type { Person } from './people'
import type { Company, Favorite } from './records'

/** Each kind of target, and of most of them one that is gone. */
export function favoritesOf({ equipment, orders, series }: Company, person: Person): Favorite[] {
  const [first] = equipment
  // The last machine without a parent lends only its name; the row below pairs it with another id.
  const renumbered = equipment.findLast((one) => !one.parent_equipment_id)!
  const order = orders.find((one) => !one.hierarchy_group_id && isDone(one))!
  const child = orders.find((one) => one.hierarchy_group_id)!
  const { status, priority, equipment_name } = order
  const plan = { hierarchy_plan_name: child.hierarchy_plan_name, work_order_count: 4 }
  const rows: [type: string, id: string, title?: string, metadata?: unknown][] = [
    ['equipment', first!.equipment_id, first!.name, { equipment_id: first!.equipment_id, name: first!.name }],
    ['work_order', order.work_order_id, order.title, { status, priority, equipment_name }],
    ['work_order_group', child.hierarchy_group_id!, child.hierarchy_plan_name, plan],
    ['knowledge', 'KN-001', '制动器间隙调整经验'],
    ['pdf_document', 'PDF-101', '起重机月度点检规程'],
    // Found by its name only.
    ['equipment', 'EQ-OLD-7', renumbered.name, { equipment_id: 'EQ-OLD-7', name: renumbered.name }],
    ['pdf_document', 'PDF-301', '年度维保合同'],
    ['equipment', 'EQ-9999', 'CC-09 电动叉车（已报废）'],
    ['work_order', `WO-${series}-9999`, '临时用电检查（已删除）'],
    ['work_order_group', `HG-${series}-999`, '旧厂区搬迁（已删除）', { hierarchy_plan_name: '旧厂区搬迁' }],
    ['knowledge', 'KN-999', '旧型号操作经验（已删除）'],
    ['pdf_document', 'PDF-999', '旧版安全手册（已删除）'],
  ]
  // Position gives both number and age: the first row ends in -1 and is 12 days old, the twelfth
  // ends in -12 and is 23 days old.
  return rows.map(([target_type, target_id, title, metadata], index) => ({
    favorite_id: `FAV-${person.user_id}-${index + 1}`,
    user_id: person.user_id,
    target_type,
    target_id,
    target_title: title ?? target_id,
    target_metadata: metadata ?? {},
    created_at: daysAgo(12 + index),
  }))
}
