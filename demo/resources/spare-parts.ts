/*
 * Finds spare parts and books them on work orders, through two routers that share the company's
 * parts and stores. The first one only reads: it searches parts, hands out defaults and option
 * lists, and splits scanned labels into their fields. The second changes state, taking quantities
 * out of stock and writing the records to company.materials under the order's id. Its POST route
 * finishes all checks before the first part is taken, and that order must be kept.
 */
import { Hono } from 'hono'
import type { MaterialRecord } from '@/types'
import { rounded } from '@/utils/decimals'
import { now } from '../data/clock'
import { partCategories, takeFrom, type SparePart } from '../data/parts'
import { contains, find, isRecord, need, paged, readBody, Refusal, textOf, type Ask, type Env } from '../http'
import { orderOf } from './work-orders'

const searched = (ask: Ask) => {
  const { keyword, bom_equipment_id } = ask.req.query()
  const { company } = ask.var
  const known = (id: unknown) => company.equipment.find((one) => one.equipment_id === id)
  // A component is built of what its equipment is built of.
  let equipment = known(bom_equipment_id)
  // The climb ends at equipment without a parent. An id that isn't found leaves equipment
  // undefined, and the filter then looks for the text "undefined" among the types instead of being
  // switched off.
  while (equipment?.parent_equipment_id) equipment = known(equipment.parent_equipment_id)
  return company.parts.filter(
    (one) =>
      (!bom_equipment_id || one.fits.includes(String(equipment?.equipment_type_id))) &&
      contains(keyword, one.name, one.part_number, one.spare_part_id, ...Object.values(one.name_i18n ?? {})),
  )
}

/** Labels on the shelves read "part number * batch", such as 6308-2RS*B2412. */
const label = /^(?<part_no>[^*\s]+)\*(?<batch_no>[^*\s]+)$/

export const spareParts = () =>
  new Hono<Env>()
    .get('/spare-parts', (ask) => ask.json(paged(ask, searched(ask))))
    .get('/spare-parts/options', (ask) =>
      ask.json({ items: searched(ask).slice(0, Number(ask.req.query('limit')) || 50) }),
    )
    .get('/spare-parts/:id/quick-create-defaults', (ask) => {
      const part = find(ask.var.company.parts, 'spare_part_id', ask.req.param('id'), '备件')
      const { suggested_quantity, unit_price: suggested_unit_price, default_supplier_id } = part
      return ask.json({ suggested_quantity, suggested_unit_price, default_supplier_id })
    })
    .get('/spare-part-categories/options', (ask) => ask.json({ items: partCategories }))
    .get('/storage-locations/options', (ask) => ask.json({ data: ask.var.company.stores }))
    .post('/barcode-rules/parse', async (ask) => {
      const raw = textOf((await readBody(ask)).barcode)
      // 6308-2RS*B2412 gives part_no 6308-2RS and batch_no B2412. A label with a space or a second
      // star doesn't match; groups is then undefined and spreads to an empty fields object.
      const fields = label.exec(raw)?.groups
      return ask.json({ matched: Boolean(fields), fields: { ...fields }, raw })
    })

/**
 * One requested row after its checks. The part is the company's own stock record, not a copy, and
 * body keeps the raw row for the fields read while booking.
 */
interface Line {
  part: SparePart
  quantity: number
  body: Record<string, unknown>
}

/**
 * Adds up what all lines want of one part, matched by identity. The rounding is there for
 * fractions, since 0.1 + 0.2 gives 0.30000000000000004 in JavaScript.
 */
const sum = (lines: Line[], part: SparePart) =>
  rounded(lines.filter((one) => one.part === part).reduce((total, one) => total + one.quantity, 0))

/**
 * Shared by all orders and companies while the module is loaded, so no two bookings in that time
 * get the same number.
 */
let bookings = 0

/** Spare parts taken for a work order. Either every line is booked or none. */
export const materials = () =>
  new Hono<Env>()
    .get('/:id/materials', (ask) =>
      ask.json({ items: ask.var.company.materials.get(orderOf(ask).work_order_id) ?? [] }),
    )
    .post('/:id/materials', async (ask) => {
      need(ask, 'mobile:workorder:execute', 'inventory:manage')
      const { company } = ask.var
      const { work_order_id } = orderOf(ask)
      const body = await readBody(ask)
      // The body names a single line twice: at the top and in the list.
      const listed = Array.isArray(body.items) ? body.items.filter(isRecord) : []
      // The list wins when it holds at least one object. Otherwise the body itself serves as the
      // only row, provided it names a part.
      const rows = listed.length ? listed : body.part_id ? [body] : []
      if (!rows.length) throw new Refusal(422, 'workorder.material.missing_items', '缺少领料明细')

      // Every row is checked before anything is booked, so a refusal at the last row leaves stock
      // and materials as they were.
      const lines = rows.map<Line>((row) => {
        const part = company.parts.find((one) => one.part_id === row.part_id)
        if (!part) throw new Refusal(422, 'inventory.spare_part.not_found', '备件不存在')
        const quantity = Number(row.quantity)
        // Written as a negation so that NaN, from a missing or unreadable quantity, is refused
        // together with zero and negative numbers.
        if (!(quantity > 0)) throw new Refusal(422, 'workorder.material.invalid_quantity', '数量必须大于 0')
        // The result isn't needed; the lookup is made to refuse an unknown location.
        find(company.stores, 'location_id', textOf(row.storage_location_id), '仓库')
        return { part, quantity, body: row }
      })
      // Quantities are summed per part first. With 5 in stock, two lines of 3 would each pass
      // alone, but together they want 6.
      const short = lines.some(({ part }) => sum(lines, part) > part.quantity)
      if (short && body.allow_adjust !== true) throw new Refusal(422, 'inventory.insufficient', '库存不足')

      const before = company.materials.get(work_order_id) ?? []
      // The first condition keeps a record without a quotation item from matching a body that
      // names none, as undefined equals undefined.
      const replaced = before.find(
        (one) => one.quotation_item_id && one.quotation_item_id === body.replace_quotation_item_id,
      )
      const booked = before.filter((one) => one !== replaced)
      const saved = lines.map<MaterialRecord>(({ part, quantity, body: row }) => {
        // From here on stock changes, so no check that can refuse the request belongs below this
        // line.
        takeFrom(part, textOf(row.storage_location_id), quantity)
        // The first three characters of the order's id are cut off: WO-17 with four earlier
        // bookings gives MAT-17-5. A unit cost that is missing or zero falls back to the part's
        // price.
        return {
          id: `MAT-${work_order_id.slice(3)}-${++bookings}`,
          part_id: part.part_id,
          part_code: part.part_number,
          part_name: part.name,
          quantity,
          unit_cost: Number(row.unit_cost) || part.unit_price,
          storage_location_id: textOf(row.storage_location_id),
          batch_no: textOf(row.batch_no),
          notes: textOf(body.notes),
          ...(replaced && {
            quotation_item_id: replaced.quotation_item_id,
            quotation_meta: replaced.quotation_meta,
          }),
          created_by: ask.var.person.user_id,
          created_at: now(),
        }
      })
      // New records go in front. A replaced record is gone from the list, and its quotation fields
      // live on in the lines saved for it.
      company.materials.set(work_order_id, [...saved, ...booked])
      return ask.json({ saved: saved.length, items: saved }, 201)
    })
