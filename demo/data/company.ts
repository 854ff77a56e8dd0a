/** Everything that the server knows about one tenant. It lives in memory and starts afresh. */
import type {
  ApprovalRecord,
  Attachment,
  Equipment,
  MaterialRecord,
  Notification,
  Tenant,
  WorkOrder,
} from '@/types'
import { daysAgo } from './clock'
import { createEquipment, type Fleet } from './equipment'
import { noticeWriters, writeNotice, type About } from './notices'
import { createApprovals, createOrders } from './orders'
import { createParts, createStores, type SparePart, type StorageLocation } from './parts'
import * as staff from './people'
import type { Department, Person } from './people'
import { plantPlaces, portPlaces, type Place } from './places'
import { createRandom } from './random'

export interface Favorite {
  favorite_id: string
  user_id: string
  target_type: string
  target_id: string
  target_title: string
  target_metadata: unknown
  created_at: string
}

/** A notification and the person that it is for. */
export type Notice = Notification & { user_id: string; target_user: string; category: string }

export interface Company {
  tenant: Tenant
  people: Person[]
  departments: Department[]
  customers: string[]
  places: Place[]
  equipment: Equipment[]
  orders: WorkOrder[]
  approvals: ApprovalRecord[]
  notices: Notice[]
  parts: SparePart[]
  stores: StorageLocation[]
  /** What hangs off a work order, by its id. */
  materials: Map<string, MaterialRecord[]>
  attachments: Map<string, Attachment[]>
  costs: Map<string, Record<string, unknown>[]>
  drafts: Map<string, unknown>
  favorites: Favorite[]
}

interface Profile {
  tenant: Tenant
  departments: Department[]
  customers: string[]
  places: Place[]
  fleet: Fleet
  firstNumber: number
  series: string
  singles: number
  groups: number
}

let noticeNumber = 0

/** Writes a notification of the type into the person's list. */
export function addNotice(
  company: Company,
  person: Person,
  type: string,
  { age = 0, ...about }: About & { age?: number } = {},
): Notice {
  noticeNumber += 1
  const notice: Notice = {
    category: 'system',
    ...writeNotice(type, company, person, about),
    id: `NOTIF-20250101-${String(noticeNumber).padStart(10, '0')}`,
    user_id: person.user_id,
    target_user: person.username,
    is_read: age > 3,
    created_at: daysAgo(age),
  }
  company.notices.unshift(notice)
  return notice
}

/** Whoever reported a fault took pictures of the equipment and its plate. */
function reportPhotos({ equipment }: Company, order: WorkOrder): Attachment[] {
  const target = equipment.find((one) => one.equipment_id === order.equipment_id)
  return [target?.image_url, '/media/equipment/plate.svg'].flatMap((url, index) =>
    url
      ? {
          id: `ATT-${order.work_order_id.slice(3)}-${index + 1}`,
          filename: `现场照片 ${index + 1}.svg`,
          file_type: 'photo',
          url,
          created_at: order.created_at,
        }
      : [],
  )
}

function favoritesOf(person: Person, equipment: Equipment[]): Favorite[] {
  return equipment.slice(0, 1).map((one) => ({
    favorite_id: `FAV-${person.user_id}-${one.equipment_id}`,
    user_id: person.user_id,
    target_type: 'equipment',
    target_id: one.equipment_id,
    target_title: one.name ?? one.equipment_id,
    target_metadata: { equipment_id: one.equipment_id, name: one.name, location_name: one.location_name },
    created_at: daysAgo(12),
  }))
}

function createCompany(profile: Profile): Company {
  const { tenant, departments, customers, places, fleet, firstNumber, series, singles, groups } = profile
  const random = createRandom(firstNumber)
  const people = staff.people.filter(staff.worksFor(tenant))
  const equipment = createEquipment({ fleet, places, customers, firstNumber, random })
  const orders = createOrders({ equipment, people, series, singles, groups, random })
  const stores = createStores(`ST-${series.slice(0, 4)}`)
  const parts = createParts(`SP-${series.slice(0, 4)}`, stores)
  const company: Company = {
    tenant,
    people,
    departments,
    customers,
    places,
    equipment,
    orders,
    approvals: createApprovals(orders, people, series),
    notices: [],
    parts,
    stores,
    materials: new Map(),
    attachments: new Map(),
    costs: new Map(),
    drafts: new Map(),
    favorites: people.flatMap((one) => favoritesOf(one, equipment)),
  }

  for (const order of orders) {
    if (order.type === '故障维修') company.attachments.set(order.work_order_id, reportPhotos(company, order))
    if (!order.completed_at || random.chance(0.35)) continue
    const type = equipment.find((one) => one.equipment_id === order.equipment_id)?.equipment_type_id
    const part = random.pick(parts.filter((one) => one.fits.includes(String(type))))
    company.materials.set(order.work_order_id, [
      {
        id: `MAT-${order.work_order_id.slice(3)}`,
        part_id: part.part_id,
        part_code: part.part_number,
        part_name: part.name,
        quantity: random.whole(1, 3),
        unit_cost: part.unit_price,
        storage_location_id: part.storage_location_id,
        batch_no: `B${random.whole(2301, 2612)}`,
        notes: '',
        created_at: order.completed_at,
      },
    ])
  }

  // Open orders of a group come with a part that was quoted to the customer.
  for (const order of orders) {
    if (!order.hierarchy_group_id || order.completed_at) continue
    const type = equipment.find((one) => one.equipment_id === order.equipment_id)?.equipment_type_id
    const part = parts.find((one) => one.fits.includes(String(type)))!
    const number = order.work_order_id.slice(3)
    company.materials.set(order.work_order_id, [
      {
        id: `MAT-${number}`,
        part_id: part.part_id,
        part_code: part.part_number,
        part_name: part.name,
        quantity: 1,
        unit_cost: part.unit_price,
        quotation_item_id: `QI-${number}`,
        quotation_meta: { quotation_code: `QT-${number}` },
        created_at: order.created_at,
      },
    ])
  }

  const types = Object.keys(noticeWriters)
  for (const person of people) {
    types.forEach((type, index) => addNotice(company, person, type, { age: (types.length - index) * 0.45 }))
  }
  return company
}

export function createCompanies(): Map<string, Company> {
  noticeNumber = 0
  const plant = createCompany({
    tenant: staff.plant,
    departments: staff.plantDepartments,
    customers: ['华东制造一厂', '钱江重工', '江南精密'],
    places: plantPlaces,
    fleet: [
      { kind: 'bridgeCrane', places: ['东跨', '东跨', '西跨', '机加车间'] },
      { kind: 'gantryCrane', places: ['原料堆场'] },
      { kind: 'lift', places: ['一层月台', '三层货位', '总装车间'] },
      { kind: 'machiningCentre', places: ['机加车间', '机加车间', '机加车间'] },
      { kind: 'press', places: ['冲压车间', '冲压车间'] },
      { kind: 'compressor', places: ['空压站'] },
      { kind: 'forklift', places: ['成品仓库', '一层月台'] },
    ],
    firstNumber: 1,
    series: '310000',
    singles: 215,
    groups: 20,
  })
  const port = createCompany({
    tenant: staff.port,
    departments: staff.portDepartments,
    customers: ['东海航运', '远通物流'],
    places: portPlaces,
    fleet: [
      { kind: 'quayCrane', places: ['一号泊位', '二号泊位', '三号泊位'] },
      { kind: 'yardCrane', places: ['A 区', 'B 区', '冷藏箱区'] },
      { kind: 'reachStacker', places: ['A 区', '维修中心'] },
    ],
    firstNumber: 5001,
    series: '315800',
    singles: 90,
    groups: 8,
  })
  return new Map([plant, port].map((company) => [company.tenant.tenant_id, company]))
}
