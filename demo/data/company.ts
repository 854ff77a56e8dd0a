/** Everything that the server knows about one tenant. It lives in memory and starts afresh. */
import type { Tenant } from '@/types'
import { addApprovals } from './approvals'
import { addBusinessApprovals } from './business-approvals'
import { addDispatches } from './dispatches'
import { createEquipment, type Fleet } from './equipment'
import { addYard, spreadOver } from './equipment-yard'
import { favoritesOf } from './favorites'
import { addExamples, plantExamples, portExamples, type Example } from './examples'
import { addNotices } from './notices'
import { createOrders } from './orders'
import { addOrderRecords } from './order-records'
import { addRounds } from './rounds'
import { createParts, createStores } from './parts'
import * as staff from './people'
import type { Department } from './people'
import { plantPlaces, portPlaces, type Place } from './places'
import { createRandom } from './random'
import { signedBefore } from './signatures'
import { addSingleExamples } from './single-examples'
import type { Company } from './records'

/**
 * Builds the two companies of the demo from a profile each and returns them by tenant id.
 * `createCompany` first makes the people, equipment, orders, stores and parts, then hands the
 * company object to one function after another, which add to it in place. Their order matters,
 * because later ones read what earlier ones have left there. What needs both companies, or comes
 * on top of a finished one, is added in `createCompanies`.
 */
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

function createCompany(profile: Profile): Company {
  // `amounts` collects whatever is not named here, now `singles`, `days` and `groups`, and goes to
  // `createOrders` as it is. A new field of the profile ends up there too unless it is taken out
  // in this line.
  const { tenant, departments, customers, places, fleet, firstNumber, series, examples, ...amounts } = profile
  const random = createRandom(firstNumber)
  const people = staff.people.filter(staff.worksFor(tenant))
  const equipment = createEquipment({ fleet, places, customers, departments, firstNumber, random })
  const orders = createOrders({ equipment, people, departments, series, ...amounts, random })
  // Only the first four digits of the series are used: 310000 gives `ST-3100`, and 315800 gives
  // `ST-3158`.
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
    comments: new Map(),
    drafts: new Map(),
    favorites: [],
    dispatches: [],
    signatures: [],
  }

  // Record ids come from the number of approvals so far, so moving a step that adds some would
  // renumber those after it.
  addApprovals(company)
  // The examples, single examples and rounds each get a generator of their own, seeded next to
  // `firstNumber`, instead of the `random` that equipment, orders and order records share.
  addExamples(company, examples, createRandom(firstNumber + 1))
  addSingleExamples(company, createRandom(firstNumber + 2))
  addOrderRecords(company, random)
  // This compares the object itself, so a copy of the port's tenant would get no rounds.
  if (tenant === staff.port) addRounds(company, createRandom(firstNumber + 3))
  // It has to follow the other approvals, because it counts those that already wait for the first
  // manager and only fills up the rest.
  addBusinessApprovals(company)
  company.signatures = signedBefore(company)
  // One flat list holds the favorites of everybody in the company.
  company.favorites = people.flatMap((one) => favoritesOf(company, one))
  return company
}

export function createCompanies(): Map<string, Company> {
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
  // The yard comes after `createCompany` has finished, so the orders and approvals made there draw
  // on the fleet alone.
  addYard(
    plant,
    [spreadOver('lightMast', 12, ['一号厂区', '二号厂区', '成品仓库', 'A 排', 'B-01 货位', 'B-02 货位'])],
    createRandom(11),
  )
  const yard = portPlaces.map((one) => one.name)
  // These four add up to 300: 110 + 100 + 50 + 40.
  addYard(
    port,
    [
      spreadOver('tractor', 110, yard),
      spreadOver('trailer', 100, yard),
      spreadOver('lightMast', 50, yard),
      spreadOver('reeferRack', 40, ['冷藏箱区', 'A 区']),
    ],
    createRandom(12),
  )
  // Each company is passed once as the first and once as the other side, so both have to exist by
  // now.
  addDispatches(plant, port)
  addDispatches(port, plant)
  addNotices(plant)
  addNotices(port)
  // Every call builds new companies, so a caller has to keep the map for changes to last.
  return new Map([plant, port].map((company) => [company.tenant.tenant_id, company]))
}
