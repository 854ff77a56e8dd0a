import type { Equipment } from '@/types'
import { dateIn, daysAgo } from './clock'
import { categories, kinds, type Component, type Kind, type KindName } from './kinds'
import { languageMap, type Names } from './names'
import type { Place } from './places'
import type { Random } from './random'

/** How many of each kind stand at which place. */
export type Fleet = { kind: KindName; places: string[] }[]

const pad = (number: number, length: number) => String(number).padStart(length, '0')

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

export function createEquipment(options: {
  fleet: Fleet
  places: Place[]
  customers: string[]
  firstNumber: number
  random: Random
}): Equipment[] {
  const { fleet, places, customers, firstNumber, random } = options
  const all: Equipment[] = []

  const add = (names: Names, kind: Kind, place: Place, parent?: Equipment): Equipment => {
    const number = firstNumber + all.length
    const category = categories.find((one) => one.category_id === kind.category)!
    const installed = parent ? 0 : random.whole(400, 4200)
    const equipment: Equipment = {
      equipment_id: `EQ-${pad(number, 4)}`,
      name: names[0],
      name_i18n: languageMap(names),
      equipment_type_id: `TYPE-${kind.code}`,
      equipment_type_name: kind.names[0],
      equipment_type_name_i18n: languageMap(kind.names),
      category_id: category.category_id,
      category_name: category.name,
      category_name_i18n: languageMap(category.names),
      status: random.pick(statuses),
      location_id: place.location_id,
      location_name: place.name,
      customer_name: parent?.customer_name ?? random.pick(customers),
      asset_number: `ZC-${kind.code}-${pad(number, 5)}`,
      qr_code: `EQ-${pad(number, 4)}`,
      serial_number: `SN${kind.code}${pad(number * 7919, 8)}`,
      health_score: random.whole(52, 99),
      gps_latitude: place.latitude + random.whole(-9, 9) / 100_000,
      gps_longitude: place.longitude + random.whole(-9, 9) / 100_000,
      is_component: Boolean(parent),
      parent_equipment_id: parent?.equipment_id ?? null,
      has_children: false,
      created_at: daysAgo(installed),
    }
    all.push(equipment)
    return equipment
  }

  const describe = (equipment: Equipment, kind: Kind) => {
    const age = random.whole(400, 4200)
    Object.assign(equipment, {
      model: kind.model,
      manufacturer: kind.maker,
      specification: Object.values(kind.parameters).slice(0, 2).join(' / '),
      image_url: `/media/equipment/${kind.picture}.svg`,
      structure_template_id: `TPL-${kind.code}`,
      installation_date: dateIn(-age),
      commissioning_date: dateIn(30 - age),
      warranty_end_date: dateIn(1095 - age),
      scrap_date: dateIn(5475 - age),
      next_maintenance_date: dateIn(random.whole(2, 60)),
      main_parameters: Object.entries(kind.parameters).map(([key, value]) => ({ key, value })),
      extra_attributes: {
        responsible: random.pick(['班组长', '车间主任', '安全员']),
        remote_monitoring: random.chance(0.5),
        environment: random.pick([['indoor'], ['outdoor', 'dusty'], ['indoor', 'humid']]),
        ...(kind.category === 'CAT-LIFTING' && { rail_length: random.whole(60, 240), control: 'cabin' }),
        photos: [`/media/equipment/${kind.picture}.svg`, '/media/equipment/plate.svg'],
      },
    })
    if (!kind.special) return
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
    parent.has_children = components.length > 0
    for (const { names, parts = [] } of components) {
      const [chinese, english, japanese] = names
      const component = add(
        [`${tag} ${chinese}`, `${tag} ${english}`, `${tag} ${japanese}`],
        kind,
        place,
        parent,
      )
      addComponents(parts, tag, kind, place, component)
    }
  }

  for (const { kind: kindName, places: stands } of fleet) {
    const kind: Kind = kinds[kindName]
    stands.forEach((stand, index) => {
      const place = places.find((one) => one.name === stand)!
      const tag = `${kind.code}-${pad(index + 1, 2)}`
      const [chinese, english, japanese] = kind.names
      const root = add([`${tag} ${chinese}`, `${english} ${tag}`, `${tag} ${japanese}`], kind, place)
      describe(root, kind)
      addComponents(kind.components, tag, kind, place, root)
    })
  }
  return all
}

const option = (value: string, names: Names) => ({ value, label: names[0], label_i18n: languageMap(names) })
const field = (field_code: string, field_type: string, group_name: string, names: Names, more = {}) => ({
  field_code,
  field_type,
  group_name,
  label: names[0],
  label_i18n: languageMap(names),
  is_active: true,
  ...more,
})

/** The fields that the company added to its equipment records. */
export const customFields = [
  field('responsible', 'text', '基础信息', ['责任人', 'Responsible', '責任者']),
  field('remote_monitoring', 'boolean', '基础信息', ['远程监控', 'Remote monitoring', '遠隔監視']),
  field('environment', 'multiselect', '基础信息', ['使用环境', 'Environment', '使用環境'], {
    options: [
      option('indoor', ['室内', 'Indoor', '屋内']),
      option('outdoor', ['室外', 'Outdoor', '屋外']),
      option('dusty', ['粉尘', 'Dusty', '粉じん']),
      option('humid', ['潮湿', 'Humid', '多湿']),
    ],
  }),
  field('rail_length', 'number', '起重机参数', ['轨道长度', 'Rail length', 'レール長'], { unit: 'm' }),
  field('control', 'select', '起重机参数', ['操纵方式', 'Control', '操作方式'], {
    options: [option('cabin', ['司机室', 'Cabin', '運転室']), option('remote', ['遥控', 'Remote', '無線'])],
  }),
  field('photos', 'attachment', '附件', ['现场照片', 'Site photos', '現場写真']),
  field('old_code', 'text', '其他', ['旧编号', 'Old code', '旧番号'], { is_active: false }),
]
