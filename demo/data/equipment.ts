/*
 * Turns a fleet, which lists kinds and the places where they stand, into one flat list of
 * equipment records. Each stand yields a whole machine, which is then described in detail and
 * followed by its components, and their parts in turn, linked upwards by parent_equipment_id. All
 * records go through one inner function that appends to a shared list and takes the next number
 * from its length. The order of creation therefore decides the ids, and a whole always comes
 * before what belongs to it.
 */
import type { Equipment } from '@/types'
import { dateIn, daysAgo } from './clock'
import { categoryOf, nameOfType, templateOf } from './equipment-types'
import { kinds, type Component, type Kind, type KindName } from './kinds'
import { languageMap, type Names } from './names'
import { departmentFor, type Department } from './people'
import type { Place } from './places'
import type { Random } from './random'

/** How many of each kind stand at which place. */
export type Fleet = { kind: KindName; places: string[] }[]

const pad = (number: number, length: number) => String(number).padStart(length, '0')

/**
 * The repeats are weights: five of the nine entries are RUNNING, so an even pick yields it five
 * times in nine.
 */
const statuses = [
  'RUNNING',
  'RUNNING',
  'RUNNING',
  'RUNNING',
  'RUNNING',
  'IDLE',
  'MAINTENANCE',
  'FAULT',
  'STOPPED',
]

/**
 * Counts from one, so the first customer is CUS-1. A name that is not in the list gives CUS-0, as
 * indexOf returns -1.
 */
export const customerId = (customers: string[], name: unknown) => `CUS-${customers.indexOf(String(name)) + 1}`

/** Of the brand of the whole where it makes such a component, else a common one. */
const typeOfComponent = ({ brand }: Kind, { code }: Component) =>
  [`${brand}-${code}`, `TY-${code}`].find(nameOfType) ?? null

export function createEquipment(options: {
  fleet: Fleet
  places: Place[]
  customers: string[]
  departments: Department[]
  /**
   * Must lie above the numbers already in use, or ids repeat; addYard passes the highest plus one.
   */
  firstNumber: number
  random: Random
  /** How far from the middle of its place a piece may stand, in steps of about ten metres. */
  spread?: number
}): Equipment[] {
  const { fleet, places, customers, departments, firstNumber, random, spread = 1 } = options
  const all: Equipment[] = []

  const add = (
    names: Names,
    kind: Kind,
    place: Place,
    parent?: Equipment,
    component?: Component,
  ): Equipment => {
    // With a first number of 1 and twelve records made, the next is 13 and its id EQ-0013. Longer
    // numbers are not cut.
    const number = firstNumber + all.length
    // A component keeps the equipment type of its whole here and has its own in type. The
    // department is looked up by this id, so both get the same one.
    const equipment_type_id = `TYPE-${kind.code}`
    const category = categoryOf(kind.category)!
    const department = departmentFor(departments, { equipment_type_id })
    const installed = parent ? 0 : random.whole(400, 4200)
    // A component takes the customer of its parent but draws its own status, health score and
    // position. The serial number multiplies the number by 7919: 13 gives 102947, padded to
    // 00102947. With a spread of 8, nine steps move a piece by 0.00072 degrees.
    const equipment: Equipment = {
      equipment_id: `EQ-${pad(number, 4)}`,
      name: names[0],
      name_i18n: languageMap(names),
      type: component ? typeOfComponent(kind, component) : equipment_type_id,
      equipment_type_id,
      equipment_type_name: kind.names[0],
      equipment_type_name_i18n: languageMap(kind.names),
      category_id: category.category_id,
      category_name: category.name,
      category_name_i18n: category.name_i18n,
      status: random.pick(statuses),
      location_id: place.location_id,
      location_name: place.name,
      customer_name: parent?.customer_name ?? random.pick(customers),
      department_id: department.department_id,
      department_name: department.name,
      asset_number: `ZC-${kind.code}-${pad(number, 5)}`,
      qr_code: `EQ-${pad(number, 4)}`,
      serial_number: `SN${kind.code}${pad(number * 7919, 8)}`,
      health_score: random.whole(52, 99),
      gps_latitude: place.latitude + (random.whole(-9, 9) * spread) / 100_000,
      gps_longitude: place.longitude + (random.whole(-9, 9) * spread) / 100_000,
      is_component: Boolean(parent),
      parent_equipment_id: parent?.equipment_id ?? null,
      component_kind: component?.code ?? null,
      has_children: false,
      created_at: daysAgo(installed),
    }
    // Set afterwards, because the customer may only have been picked while the record was built.
    equipment.customer_id = customerId(customers, equipment.customer_name)
    all.push(equipment)
    return equipment
  }

  const describe = (equipment: Equipment, kind: Kind) => {
    // All dates below hang on this one age. With 1000 days, installation is at -1000,
    // commissioning at -970, the end of the warranty at +95 and scrapping at +4475.
    const age = random.whole(400, 4200)
    Object.assign(equipment, {
      model: kind.model,
      manufacturer: kind.maker,
      specification: Object.values(kind.parameters).slice(0, 2).join(' / '),
      image_url: `/media/equipment/${kind.picture}.svg`,
      structure_template_id: templateOf(kind.category),
      installation_date: dateIn(-age),
      commissioning_date: dateIn(30 - age),
      warranty_end_date: dateIn(1095 - age),
      scrap_date: dateIn(5475 - age),
      next_maintenance_date: dateIn(random.whole(2, 60)),
      main_parameters: Object.entries(kind.parameters).map(([key, value]) => ({ key, value })),
      extra_attributes: {
        ...(kind.brand && { brand_type: kind.brand }),
        responsible: random.pick(['班组长', '车间主任', '安全员']),
        remote_monitoring: random.chance(0.5),
        environment: random.pick([['indoor'], ['outdoor', 'dusty'], ['indoor', 'humid']]),
        ...(kind.special === 'crane' && { rail_length: random.whole(60, 240), control: 'cabin' }),
        ...(equipment.equipment_id.endsWith('1') && { old_code: 'A-17' }),
        photos: [`/media/equipment/${kind.picture}.svg`, '/media/equipment/plate.svg'],
      },
    })
    // The inspection fields exist only on special equipment.
    if (!kind.special) return
    // May be negative, which makes the inspection overdue by up to 20 days. Even with 300 the last
    // inspection falls at -65, so it is in the past.
    const due = random.whole(-20, 300)
    Object.assign(equipment, {
      is_special_equipment: true,
      special_equipment_type: kind.special,
      mandatory_inspection_cycle: kind.special === 'elevator' ? 12 : 24,
      last_mandatory_inspection: dateIn(due - 365),
      next_mandatory_inspection: dateIn(due),
      inspection_certificate_no: `TS${random.whole(100_000, 999_999)}`,
      certificate_expiry: dateIn(due),
    })
  }

  const addComponents = (
    components: Component[],
    tag: string,
    kind: Kind,
    place: Place,
    parent: Equipment,
  ) => {
    // Corrects the false that each record starts with. A component without parts arrives here with
    // an empty list, which leaves it false and ends the recursion.
    parent.has_children = components.length > 0
    for (const component of components) {
      const [chinese, english, japanese] = component.names
      // The assertion makes this a tuple of three, which Names asks for, instead of an array of
      // any length.
      const names = [`${tag} ${chinese}`, `${tag} ${english}`, `${tag} ${japanese}`] as const
      // The arguments are evaluated first, so the component is added and numbered before its own
      // parts.
      addComponents(component.parts ?? [], tag, kind, place, add(names, kind, place, parent, component))
    }
  }

  for (const { kind: kindName, places: stands } of fleet) {
    const kind: Kind = kinds[kindName]
    // Tags count within one fleet entry: the second stand of kind code QD is QD-02. A second entry
    // of the same kind would start at 01 again.
    stands.forEach((stand, index) => {
      // Each stand must match the name of a place exactly, otherwise adding the record throws.
      const place = places.find((one) => one.name === stand)!
      const tag = `${kind.code}-${pad(index + 1, 2)}`
      const [chinese, english, japanese] = kind.names
      // The Chinese name begins with the tag, and addExamples finds the machine by that. Its
      // components begin with it too, so the whole has to come first in the list.
      const root = add([`${tag} ${chinese}`, `${english} ${tag}`, `${tag} ${japanese}`], kind, place)
      describe(root, kind)
      addComponents(kind.components, tag, kind, place, root)
    })
  }
  return all
}
