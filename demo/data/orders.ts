/*
 * Makes up a company's work orders, first those of the groups and then the single ones. For each
 * order createOrders settles target, age, status and assignee, and createOrder derives dates,
 * hours, rating and progress from them, so that these agree with each other. Random choices draw
 * on the generator that is handed in, while some values come from the digits of the order id
 * instead. The small exported helpers give the fields for an assignee, an equipment or a group in
 * one fixed shape.
 */
import type { Equipment, WorkOrder } from '@/types'
import { progressOf } from './checklist'
import { daysAgo } from './clock'
import { departmentFor, type Department, type Person } from './people'
import type { Random } from './random'

export interface Task {
  type: string
  title: string
  description: string
}

/**
 * Groups use only the first two, by number % 2; the third can turn up in single orders alone.
 */
export const inspections: Task[] = [
  {
    type: '定期检查',
    title: '月度点检',
    description: '由点检计划【月度点检】自动生成\n检查结构、润滑和安全装置，异常处拍照。',
  },
  { type: '巡检', title: '班前巡检', description: '逐项确认运行声音、温度和限位开关。' },
  { type: '强制检验', title: '年度检验准备', description: '核对证书和检验记录，准备载荷试验。' },
]

const repairs: Task[] = [
  { type: '故障维修', title: '制动器异响', description: '下降时制动器有金属摩擦声，请检查闸瓦磨损。' },
  { type: '故障维修', title: '运行中突然停机', description: '报过载故障，复位后十分钟再次出现。' },
  { type: '故障维修', title: '液压油渗漏', description: '接头处滴油，地面已铺吸油毡。' },
  { type: '预防性维护', title: '季度保养', description: '更换滤芯，加注润滑脂，紧固连接螺栓。' },
  { type: '改进升级', title: '加装限位报警', description: '按安全部要求加装声光报警。' },
  { type: '校准', title: '称重装置校准', description: '使用标准砝码校准，误差不超过 1%。' },
]

const groupPlans = ['月度联合点检', '季度设备点检', '节前安全检查', '停机检修计划']

/**
 * Repeated entries serve as weights: of six, three are completed, two rated and one cancelled.
 */
const finished = ['completed', 'completed', 'completed', 'rated', 'rated', 'cancelled']
/**
 * Each word needs its entry in daysAllowed, because createOrder subtracts that number to get the
 * planned end.
 */
const priorities = ['低', '中', '中', '中', '高', '紧急']
/** Days from the report to the planned end, by priority. */
const daysAllowed: Record<string, number> = { 低: 10, 中: 5, 高: 2, 紧急: 1 }
/**
 * Chosen by the id, not by a draw: an order ending in 0007 gets 7 % 4 = 3, the last text.
 */
const feedbacks = ['处理及时，说明清楚。', '按时完成。', '', '现场清理得很干净。']

/**
 * A cancelled order does not count as done, so it gets neither a completion time nor hours.
 */
export const isDone = ({ status }: WorkOrder) => status === 'completed' || status === 'rated'

export interface Staff {
  people: Person[]
  departments: Department[]
}

/** An order as it stands after that many days in that status. */
export function createOrder(
  { people, departments }: Staff,
  random: Random,
  plan: { id: string; task: Task; target: Equipment; age: number; status: string; assignee?: Person },
): WorkOrder {
  const { id, task, target, age, status, assignee } = plan
  // The order does not exist yet, so a stub with the id and the status is enough to ask.
  const done = isDone({ work_order_id: id, status })
  const managers = people.filter((one) => one.permissions.includes('workorder:create'))
  const team = departmentFor(departments, target)
  // The draw happens only for orders in progress; for the others && stops before it.
  const draft_completed = status === 'in-progress' && random.chance(0.3)
  const priority = random.pick(priorities)
  // Half a day to 6.5 days by the id, but at most 40% of the age, so that even the rating at 1.1
  // times this span lies in the past. Age 10 and id 0012 give min(4, 5.5) = 4: begun 8 days ago,
  // completed 6, rated 5.6.
  const spent = Math.min(age * 0.4, 0.5 + (Number(id.slice(-3)) % 7))
  const order: WorkOrder = {
    work_order_id: id,
    title: `${target.name} ${task.title}`,
    type: task.type,
    description: task.description,
    status,
    draft_completed,
    priority,
    created_at: daysAgo(age),
    created_by: random.pick(managers).user_id,
    scheduled_start: daysAgo(age - 0.2),
    scheduled_end: daysAgo(age - daysAllowed[priority]!),
    started_at: status === 'pending' ? null : daysAgo(age - spent / 2),
    completed_at: done ? daysAgo(age - spent) : undefined,
    actual_hours: done ? random.whole(1, 12) / 2 : null,
    rating: status === 'rated' ? random.whole(3, 5) : null,
    ...(status === 'rated' && {
      rated_at: daysAgo(age - spent * 1.1),
      feedback: feedbacks[Number(id.slice(-3)) % feedbacks.length],
    }),
    ...assignment(assignee),
    department_id: team.department_id,
    department_name: team.name,
    ...equipmentFields(target),
  }
  // Progress is worked out from the finished order and spread over it. Only an order in progress
  // passes a share, in eighths; the others pass 0.
  return { ...order, ...progressOf(order, status === 'in-progress' ? random.whole(1, 7) / 8 : 0) }
}

/**
 * Without a person the three keys are still there, as undefined, so spreading the result over an
 * order clears its assignee.
 */
export const assignment = (assignee?: Person) => ({
  assigned_to: assignee?.user_id,
  assigned_to_name: assignee?.display_name,
  assignee_name: assignee?.display_name,
})

export const equipmentFields = (target: Equipment) => ({
  equipment_id: target.equipment_id,
  equipment_name: target.name,
  equipment_name_i18n: target.name_i18n,
  equipment_type_name: target.equipment_type_name,
  equipment_type_name_i18n: target.equipment_type_name_i18n,
  equipment_model_name: target.model,
  asset_number: target.asset_number,
  location: target.location_name,
  customer_name: String(target.customer_name ?? ''),
})

/** What the orders of one group have in common. */
export const groupFields = (id: string, plan: string, root: Equipment) => ({
  hierarchy_group_id: id,
  hierarchy_plan_name: `${root.name} ${plan}`,
  hierarchy_root_equipment_id: root.equipment_id,
  root_equipment_id: root.equipment_id,
  root_equipment_name: root.name,
  root_equipment_name_i18n: root.name_i18n,
})

/**
 * The root comes first, then its direct children; what hangs below those is not included.
 */
export const familyOf = (root: Equipment, equipment: Equipment[]) => [
  root,
  ...equipment.filter((one) => one.parent_equipment_id === root.equipment_id),
]

/**
 * One above the highest number in use, so gaps stay open: 0007 and 0012 lead to 0013, and an empty
 * list to 0001.
 */
export const nextOrderId = (series: string, orders: WorkOrder[]) =>
  `WO-${series}-${String(Math.max(0, ...orders.map((one) => Number(one.work_order_id.slice(-4)))) + 1).padStart(4, '0')}`

interface Options extends Staff {
  random: Random
  equipment: Equipment[]
  /** Six digits that stand in every number of this company. */
  series: string
  singles: number
  /** How far the single orders reach back. */
  days: number
  /**
   * Each group yields one order for every member of its root's family, not just one.
   */
  groups: number
}

/** The orders of the last months. What is older is done, what is new waits. */
export function createOrders(options: Options): WorkOrder[] {
  const { equipment, people, series, singles, days, groups, random } = options
  const orders: WorkOrder[] = []
  const roots = equipment.filter((one) => !one.parent_equipment_id)
  // The first account is the one that visitors use: its list is never short.
  const likely = [people[0]!, people[0]!, ...people]

  // Below 6 days 85% are open, below 20 days 30%, after that 2%. Two of the three open entries are
  // pending.
  const statusAt = (age: number) => {
    const open = random.chance(age < 6 ? 0.85 : age < 20 ? 0.3 : 0.02)
    return random.pick(open ? ['pending', 'pending', 'in-progress'] : finished)
  }

  const add = (
    task: Task,
    target: Equipment,
    age: number,
    more: Partial<WorkOrder> = {},
    crew: Person[] = likely,
  ) => {
    // A given status must be known before createOrder runs, since its dates depend on it;
    // spreading it in afterwards would change only the word.
    const status = more.status ?? statusAt(age)
    const open = status === 'pending' || status === 'in-progress'
    // The comparison is by identity: only single orders, which use the default crew, can stay
    // without an assignee.
    const assignee = open && crew === likely && random.chance(0.15) ? undefined : random.pick(crew)
    const id = `WO-${series}-${String(orders.length + 1).padStart(4, '0')}`
    orders.push({ ...createOrder(options, random, { id, task, target, age, status, assignee }), ...more })
  }

  for (let number = 1; number <= groups; number++) {
    const root = roots[number % roots.length]!
    const plan = groupPlans[number % groupPlans.length]!
    const task = inspections[number % 2]!
    const managers = people.filter((one) => one.permissions.includes('workorder:create'))
    const together = {
      ...groupFields(`HG-${series}-${String(number).padStart(3, '0')}`, plan, root),
      created_by: random.pick(managers).user_id,
    }
    // Some groups are new: nobody has begun, so they can be approved and started as a whole.
    const untouched = number < 10 && number % 3 !== 0
    // Untouched groups are hours old: number 1 gives 0.9 days and number 8 gives 0.2. Number 3 is
    // not untouched and gives 12 days.
    const age = untouched ? (10 - number) * 0.1 : number * 4
    const more = untouched ? { ...together, status: 'pending' } : together
    // Two neighbours in the list share a group, and the remainder wraps around at its end.
    const crew = [0, 1].map((next) => people[(number + next) % people.length]!)
    familyOf(root, equipment).forEach((one, index) =>
      add(task, one, age, { ...more, sort_order: index + 1 }, crew),
    )
  }
  for (let number = 1; number <= singles; number++) {
    // The first crane is old and needs much attention: its history fills several pages.
    const target = random.chance(0.35) ? roots[0]! : random.pick(random.chance(0.6) ? roots : equipment)
    // Squaring crowds the orders towards today: with 100 singles over 180 days, number 50 is 45.05
    // days old and not 90. Higher numbers are therefore older here.
    add(
      random.pick(random.chance(0.4) ? inspections : repairs),
      target,
      (number / singles) ** 2 * days + 0.05,
    )
  }
  return orders
}
