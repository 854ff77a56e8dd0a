/** What hangs off the orders: pictures, materials and costs. */
import type { Attachment, MaterialRecord, WorkOrder } from '@/types'
import type { SparePart } from './parts'
import type { Random } from './random'
import { isDone } from './orders'
import type { Comment, Company, CostLine } from './records'
import { suppliers } from './suppliers'

/**
 * The first entry is the one that `laborLine` charges, so the order matters.
 */
export const laborRates = [
  { id: 'LR-1', name: '维修工', rate_per_hour: 80 },
  { id: 'LR-2', name: '高级技师', rate_per_hour: 150 },
]

/**
 * Drops the leading "WO-", so WO-24-0001 becomes 24-0001. Records built from it can be traced back
 * to their order.
 */
const numberOf = (order: WorkOrder) => order.work_order_id.slice(3)

/** Whoever reported a fault took pictures of the equipment and its plate. */
function reportPhotos({ equipment }: Company, order: WorkOrder): Attachment[] {
  // The equipment may be missing or have no picture. The plate then stands alone but keeps the
  // suffix -2, as numbers follow the position before the gap is dropped.
  const target = equipment.find((one) => one.equipment_id === order.equipment_id)
  return [target?.image_url, '/media/equipment/plate.svg'].flatMap((url, index) =>
    url
      ? {
          id: `ATT-${numberOf(order)}-${index + 1}`,
          filename: `现场照片 ${index + 1}.svg`,
          file_type: 'photo',
          content_type: 'image/svg+xml',
          url,
          created_at: order.created_at,
        }
      : [],
  )
}

/**
 * In the order in which a repair goes on, since `notesOn` takes them from the front. An order
 * ending in 01 gets the first two, 02 all four and 03 none; one with images gets all four
 * regardless.
 */
const notes = [
  ['progress', '已到场，切断电源并挂牌。'],
  ['issue', '发现轴承也有磨损，建议下次一并更换。'],
  ['solution', '调整间隙后空载试运行 20 分钟，声音和温度正常。'],
  ['general', '钥匙已交还值班室。'],
] as const

/** What people wrote while they worked: on every second repair up to four notes. */
const notesOn = (order: WorkOrder): Comment[] =>
  notes
    .slice(0, order.images ? 4 : (Number(order.work_order_id.slice(-2)) * 2) % 6)
    .map(([comment_type, content], index) => ({
      comment_id: `CM-${numberOf(order)}-${index + 1}`,
      content,
      comment_type,
      user_name: order.assigned_to_name ?? '',
      created_at: String(order.started_at),
    }))

/**
 * `more` is spread last, so it can replace the quantity of 1 and the creation time taken from the
 * order.
 */
const material = (order: WorkOrder, part: SparePart, more: Partial<MaterialRecord>): MaterialRecord => ({
  id: `MAT-${numberOf(order)}`,
  part_id: part.part_id,
  part_code: part.part_number,
  part_name: part.name,
  quantity: 1,
  unit_cost: part.unit_price,
  created_at: order.created_at,
  ...more,
})

/** The line that the server writes itself from the hours of a finished order. */
export function laborLine(order: WorkOrder): CostLine {
  // Charges the first rate whatever the work was: 3 hours at 80 make an amount of 240.
  const [{ id, rate_per_hour }] = laborRates as [(typeof laborRates)[number]]
  // Call this for finished orders only, since both the hours and the completion time must be set.
  const quantity = order.actual_hours as number
  return {
    id: `COST-${numberOf(order)}-0`,
    cost_type: 'labor',
    description: '按实际工时自动生成',
    quantity,
    unit_price: rate_per_hour,
    amount: quantity * rate_per_hour,
    labor_rate_id: id,
    supplier_id: null,
    receipt_no: '',
    cost_date: order.completed_at!.slice(0, 10),
    is_auto_generated: true,
    created_at: order.completed_at!,
  }
}

/** Bills that the office entered. Its lines carry their id under another name. */
const officeLine = (order: WorkOrder): CostLine => ({
  cost_item_id: `CI-${numberOf(order)}`,
  cost_type: 'outsource',
  description: '外协吊装',
  quantity: 1,
  unit_price: 680,
  amount: 680,
  labor_rate_id: null,
  supplier_id: suppliers[0]!.id,
  receipt_no: `FP${numberOf(order).replace('-', '')}`,
  cost_date: order.created_at!.slice(0, 10),
  is_auto_generated: false,
  created_at: order.created_at!,
})

/**
 * Fills the company's maps for attachments, materials, costs and comments, keyed by order id.
 * Orders, equipment and parts have to be complete beforehand, as nothing is added for orders that
 * come later.
 */
export function addOrderRecords(company: Company, random: Random) {
  const { orders, equipment, parts, attachments, materials, costs, comments } = company
  for (const order of orders) {
    const id = order.work_order_id
    const type = equipment.find((one) => one.equipment_id === order.equipment_id)?.equipment_type_id
    // An order without known equipment matches on the text "undefined", which normally leaves this
    // list empty, while the branches that write materials need a fitting part.
    const fitting = parts.filter((one) => one.fits.includes(String(type)))
    if (order.type === '故障维修' && order.equipment_id) {
      attachments.set(id, reportPhotos(company, order))
      // Notes carry the start time of the work, so an order not yet begun has none.
      if (order.started_at) comments.set(id, notesOn(order))
    }
    if (isDone(order)) {
      // One example has everything.
      const isFull = Boolean(order.images)
      // The full example also gets the bill from the office; other finished orders have labour
      // alone.
      costs.set(id, isFull ? [laborLine(order), officeLine(order)] : [laborLine(order)])
      // The draw comes before the test for the full example, so it is made for every finished
      // order and the sequence of random values does not depend on which one is full. Skipping
      // here leaves out the material only, as the costs are already stored.
      if (random.chance(0.35) && !isFull) continue
      const part = random.pick(fitting)
      // These replace the defaults of `material`; the part counts as used when the order was
      // completed, not when it was created.
      const details = {
        quantity: random.whole(1, 3),
        storage_location_id: part.storage_location_id,
        batch_no: `B${random.whole(2301, 2612)}`,
        notes: '',
        created_at: order.completed_at,
      }
      materials.set(id, [material(order, part, details)])
    } else if (order.hierarchy_group_id) {
      // Open orders of a group come with a part that was quoted to the customer.
      const quotation_meta = { quotation_code: `QT-${numberOf(order)}` }
      const quoted = { quotation_item_id: `QI-${numberOf(order)}`, quotation_meta }
      // Takes the first fitting part without a draw, and the quantity stays at 1.
      materials.set(id, [material(order, fitting[0]!, quoted)])
      // Work under way can have an outside bill already, but no labour line, which needs the final
      // hours.
      if (order.status === 'in-progress') costs.set(id, [officeLine(order)])
    }
  }
}
