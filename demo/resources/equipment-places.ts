/** Where equipment stands: on the map, in the tree of places and on floor plans. */
import { Hono } from 'hono'
import type { Equipment } from '@/types'
import { floorPlanOf, positionOnPlan } from '../data/equipment-floor-plans'
import { find, paged, sorted, type Ask, type Env } from '../http'
import { listed } from './equipment'

/** The map gets no more than it shows. */
const mapFields = [
  'equipment_id',
  'name',
  'name_i18n',
  'status',
  'type',
  'equipment_type_name',
  'equipment_type_name_i18n',
  'model',
  'manufacturer',
  'customer_id',
  'customer_name',
  'location_name',
  'health_score',
  'image_url',
]

/**
 * GeoJSON puts longitude before latitude; swapping them would move each point. Equipment without a
 * latitude stays in the list with a null geometry, so it is still counted though it has no point.
 */
const feature = (one: Equipment) => ({
  type: 'Feature',
  geometry: one.gps_latitude
    ? { type: 'Point', coordinates: [Number(one.gps_longitude), Number(one.gps_latitude)] }
    : null,
  properties: Object.fromEntries(mapFields.map((field) => [field, one[field]])),
})

/**
 * The filters of the equipment list work here too, because listed reads them from the same query.
 * There are no pages: the map gets all matches at once.
 */
export const map = () =>
  new Hono<Env>().get('/equipments/map', (ask) =>
    ask.json({ type: 'FeatureCollection', features: listed(ask).map(feature) }),
  )

interface PlaceNode {
  key: string
  title: string
  /** What stands there itself, without the places below. */
  equipment_count: number
  children: PlaceNode[]
}

/**
 * Starts at the places whose parent is null and calls itself for each level below. The equipment
 * is filtered once by the caller and handed down, so the query's filters also shape the counts,
 * while places that count 0 still appear.
 */
function tree(ask: Ask, all: Equipment[], parent: string | null): PlaceNode[] {
  return ask.var.company.places
    .filter((one) => one.parent_id === parent)
    .map(({ location_id, name }) => ({
      key: location_id,
      title: name,
      equipment_count: all.filter((one) => one.location_id === location_id).length,
      children: tree(ask, all, location_id),
    }))
}

/**
 * The place comes from the path. Routes that hand its id to listed thereby override a location_id
 * in the query.
 */
const placeOf = (ask: Ask) => find(ask.var.company.places, 'location_id', ask.req.param('id')!, '位置')

export const locations = () =>
  new Hono<Env>()
    .get('/tree', (ask) => ask.json(tree(ask, listed(ask), null)))
    .get('/options', (ask) => ask.json({ items: ask.var.company.places }))
    .get('/:id/equipments', (ask) =>
      ask.json(paged(ask, sorted(ask, listed(ask, placeOf(ask).location_id), 'equipment_id', 'asc'))),
    )
    .get('/:id/floor-plan', (ask) => {
      const place = placeOf(ask)
      const floor_plan = floorPlanOf(place)
      // The equipment is sent even where there is no plan. As listed also takes in the places
      // below, equipment from a room inside a hall appears with the hall's plan. The position is
      // spread first, so the fields after it win over equal names.
      return ask.json({
        has_floor_plan: Boolean(floor_plan),
        floor_plan,
        equipments: listed(ask, place.location_id).map((one) => ({
          ...positionOnPlan(one),
          equipment_id: one.equipment_id,
          equipment_status: one.status,
          equipment: one,
        })),
      })
    })
