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
import { addApprovals } from './approvals'
import { daysAgo } from './clock'
import { addDispatches, type Dispatch } from './dispatches'
import { createEquipment, type Fleet } from './equipment'
import { addExamples, plantExamples, portExamples, type Example } from './examples'
import { noticeWriters, writeNotice, type About } from './notices'
import { createOrders } from './orders'
import { addOrderRecords, type CostLine } from './order-records'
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
  /** Six digits that stand in every number of this company. */
  series: string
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
  costs: Map<string, CostLine[]>
  drafts: Map<string, unknown>
  favorites: Favorite[]
  /** Work that other tenants ask this one to do. */
  dispatches: Dispatch[]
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
  days: number
  groups: number
  examples: Example[]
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
  const { tenant, departments, customers, places, fleet, firstNumber, series, examples, ...amounts } = profile
  const random = createRandom(firstNumber)
  const people = staff.people.filter(staff.worksFor(tenant))
  const equipment = createEquipment({ fleet, places, customers, firstNumber, random })
  const orders = createOrders({ equipment, people, departments, series, ...amounts, random })
  const stores = createStores(`ST-${series.slice(0, 4)}`)
  const parts = createParts(`SP-${series.slice(0, 4)}`, stores)
  const company: Company = {
    tenant,
    series,
    people,
    departments,
    customers,
    places,
    equipment,
    orders,
    approvals: [],
    notices: [],
    parts,
    stores,
    materials: new Map(),
    attachments: new Map(),
    costs: new Map(),
    drafts: new Map(),
    favorites: people.flatMap((one) => favoritesOf(one, equipment)),
    dispatches: [],
  }

  addApprovals(company)
  addExamples(company, examples, createRandom(firstNumber + 1))
  addOrderRecords(company, random)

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
    singles: 300,
    days: 234,
    groups: 20,
    examples: plantExamples,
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
    days: 120,
    groups: 8,
    examples: portExamples,
  })
  addDispatches(plant, port)
  addDispatches(port, plant)
  return new Map([plant, port].map((company) => [company.tenant.tenant_id, company]))
}
