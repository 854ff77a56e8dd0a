/*
 * Serves the equipment list, single records, their deletion and their history, all from the
 * company held in the request. The list goes through listed, which turns the query into filters
 * and is shared with the map and the places, so a change to it shows there too. The history routes
 * all start from historyOf, which gathers the orders of a piece of equipment and its components
 * and splits them into maintenance, repairs and used parts. Deletion is refused while orders or
 * components still point at the record.
 */
import { Hono } from 'hono'
import type { Equipment, WorkOrder } from '@/types'
import { rounded } from '@/utils/decimals'
import type { Place } from '../data/places'
import { contains, find, need, paged, Refusal, sorted, textOf, type Ask, type Env } from '../http'

export const equipmentOf = (ask: Ask) =>
  find(ask.var.company.equipment, 'equipment_id', ask.req.param('id')!, '设备')

/** The place with everything below it. */
function placesWithin(places: Place[], id: string): string[] {
  // Walks down the tree by parent_id. A hall H with rooms R1 and R2 gives H, R1, R2, and a place
  // without children gives just itself. Parent links must form no circle, or the recursion
  // wouldn't end.
  const children = places.filter((one) => one.parent_id === id)
  return [id, ...children.flatMap((one) => placesWithin(places, one.location_id))]
}

/** `include_components` decides where it is given. Without it, searches and the whole tree hold components too. */
const wantsComponents = (query: Record<string, string>) =>
  query.include_components
    ? query.include_components === 'true'
    : Boolean(query.name || query.keyword || query.search) || query.include_children === 'true'

/**
 * The default applies only when no place is passed, so a caller with a place in its path decides
 * itself. The result is a new array in stored order, and callers may sort it without touching the
 * company's list.
 */
export function listed(ask: Ask, locationId = ask.req.query('location_id')) {
  const { company } = ask.var
  const { name, keyword, search, status, customer_id, parent_equipment_id, category_id, equipment_id } =
    ask.req.query()
  // Asking for the children of a parent has to let components in, otherwise the first condition of
  // the filter would remove each of them.
  const withComponents = Boolean(parent_equipment_id) || wantsComponents(ask.req.query())
  // Without a place this stays falsy and the filter lets every place through. The ids are
  // collected once here rather than for each row.
  const places = locationId && placesWithin(company.places, locationId)
  // All conditions must hold together, and an empty parameter switches its condition off. The
  // status is compared in capitals, so "idle" finds IDLE. If both keyword and search are given,
  // keyword wins.
  return company.equipment.filter(
    (one) =>
      (withComponents || !one.parent_equipment_id) &&
      (!places || places.includes(one.location_id!)) &&
      (!status || one.status === status.toUpperCase()) &&
      (!customer_id || one.customer_id === customer_id) &&
      (!parent_equipment_id || one.parent_equipment_id === parent_equipment_id) &&
      (!category_id || one.category_id === category_id) &&
      (!equipment_id || one.equipment_id === equipment_id) &&
      contains(name, ...names(one)) &&
      contains(
        keyword || search,
        ...names(one),
        one.equipment_id,
        one.asset_number,
        one.serial_number,
        one.qr_code,
      ),
  )
}

const names = (one: Equipment) => [one.name, ...Object.values(one.name_i18n ?? {})]

/** An order belongs to the history of its equipment and of everything that this is built into. */
function familyOf(all: Equipment[], id: string): Equipment[] {
  // The equipment itself comes first and its descendants follow, each ahead of its own children.
  // The has-children route relies on this when it drops the first entry.
  const self = all.filter((one) => one.equipment_id === id)
  const children = all.filter((one) => one.parent_equipment_id === id)
  return [...self, ...children.flatMap((one) => familyOf(all, one.equipment_id))]
}

/**
 * Orders of these types count as repairs; every other type, or none, counts as maintenance.
 */
const repairTypes = ['故障维修', '大修', '改进升级']
const isRepair = (order: WorkOrder) => repairTypes.includes(order.type!)

function historyOf(ask: Ask) {
  const { company } = ask.var
  const { equipment_id } = equipmentOf(ask)
  const family = new Map(familyOf(company.equipment, equipment_id).map((one) => [one.equipment_id, one]))
  // Newest first, which summary needs for its last date. The filter has already made a new array,
  // so sorting leaves the company's own order list alone.
  const orders = company.orders
    .filter((one) => family.has(one.equipment_id!))
    .sort((a, b) => textOf(b.created_at).localeCompare(textOf(a.created_at)))
  // Maintenance and repairs come from orders on the equipment itself. The used parts below come
  // from the whole family and are marked when a component is their source.
  const own = orders.filter((one) => one.equipment_id === equipment_id)
  // Gives one row for each use of a part, and an order without materials adds none. Three pieces
  // at 12.5 cost 37.5; a missing quantity or price counts as 0.
  const uses = orders.flatMap((order) =>
    (company.materials.get(order.work_order_id) ?? []).map((use) => ({
      id: use.id,
      work_order_id: order.work_order_id,
      work_order_title: order.title,
      part_id: use.part_id,
      part_name: use.part_name,
      quantity: use.quantity,
      total_cost: rounded((use.quantity ?? 0) * (use.unit_cost ?? 0), 2),
      is_child_source: order.equipment_id !== equipment_id,
      source_equipment_id: order.equipment_id,
      source_equipment_name: order.equipment_name,
      created_at: use.created_at,
    })),
  )
  return { maintenance: own.filter((one) => !isRepair(one)), repairs: own.filter(isRepair), uses }
}

/**
 * Expects the rows newest first, because the last date is read from the first row and is null for
 * an empty list. The year is taken in the server's time zone for both sides of the comparison.
 */
const summary = (rows: WorkOrder[]) => ({
  total_count: rows.length,
  this_year_count: rows.filter((one) => new Date(one.created_at!).getFullYear() === new Date().getFullYear())
    .length,
  last_date: rows[0]?.created_at ?? null,
})

export const equipment = () =>
  new Hono<Env>()
    .get('/', (ask) => ask.json(paged(ask, sorted(ask, listed(ask), 'equipment_id', 'asc'))))
    .get('/:id', (ask) => ask.json(equipmentOf(ask)))
    .get('/:id/has-children', (ask) => {
      const { equipment_id, has_children } = equipmentOf(ask)
      const [, ...children] = familyOf(ask.var.company.equipment, equipment_id)
      return ask.json({ has_children: Boolean(has_children), children_preview: children })
    })
    .delete('/:id', (ask) => {
      need(ask, 'equipment:delete')
      const { company } = ask.var
      const { equipment_id, parent_equipment_id } = equipmentOf(ask)
      const children = company.equipment.filter((one) => one.parent_equipment_id === equipment_id)
      // Kinds with a count of 0 are dropped, so equipment with no orders and two components is
      // refused with component_children 2 alone. The orders of components needn't be counted, as
      // the components block the deletion themselves.
      const references = [
        {
          type: 'work_orders',
          count: company.orders.filter((one) => one.equipment_id === equipment_id).length,
        },
        { type: 'component_children', count: children.length },
      ].filter((one) => one.count)
      if (references.length) {
        const message = '该设备仍被引用'
        throw new Refusal(409, { message, references }, message)
      }
      // A new array replaces the old one, so a list taken from the company before this line still
      // holds the deleted record.
      company.equipment = company.equipment.filter((one) => one.equipment_id !== equipment_id)
      const parent = company.equipment.find((one) => one.equipment_id === parent_equipment_id)
      if (parent) {
        // This runs after the removal, otherwise the deleted component would count as a remaining
        // child. When the last one goes, the parent's flag turns false.
        parent.has_children = company.equipment.some((one) => one.parent_equipment_id === parent_equipment_id)
      }
      return ask.json({ success: true })
    })
    .get('/:id/history-summary', (ask) => {
      const { maintenance, repairs, uses } = historyOf(ask)
      return ask.json({
        maintenance_summary: summary(maintenance),
        repair_summary: summary(repairs),
        spare_usage_summary: {
          total_count: uses.length,
          total_cost: rounded(
            uses.reduce((sum, one) => sum + one.total_cost, 0),
            2,
          ),
        },
      })
    })
    .get('/:id/maintenance-history', (ask) => ask.json(paged(ask, historyOf(ask).maintenance)))
    .get('/:id/repair-history', (ask) => ask.json(paged(ask, historyOf(ask).repairs)))
    .get('/:id/spare-usage-history', (ask) => ask.json(paged(ask, historyOf(ask).uses)))
