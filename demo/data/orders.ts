import type { ApprovalRecord, ApprovalStep, Equipment, WorkOrder } from '@/types'
import { daysAgo } from './clock'
import type { Person } from './people'
import type { Random } from './random'

interface Task {
  type: string
  title: string
  description: string
}

const inspections: Task[] = [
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

const finished = ['completed', 'completed', 'completed', 'rated', 'rated', 'cancelled']
const priorities = ['低', '中', '中', '中', '高', '紧急']

interface Options {
  equipment: Equipment[]
  people: Person[]
  /** Six digits that stand in every number of this company. */
  series: string
  singles: number
  groups: number
  random: Random
}

/** Orders of the last four months. What is older is done, what is new waits. */
export function createOrders({ equipment, people, series, singles, groups, random }: Options): WorkOrder[] {
  const orders: WorkOrder[] = []
  const managers = people.filter((one) => one.permissions.includes('workorder:create'))
  const roots = equipment.filter((one) => !one.parent_equipment_id)
  // The first account is the one that visitors use: its list is never short.
  const likely = [people[0]!, people[0]!, ...people]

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
    const status = more.status ?? statusAt(age)
    const open = status === 'pending' || status === 'in-progress'
    const assignee = open && crew === likely && random.chance(0.15) ? undefined : random.pick(crew)
    const done = status === 'completed' || status === 'rated'
    const customer = String(target.customer_name ?? '')
    const order: WorkOrder = {
      work_order_id: `WO-${series}-${String(orders.length + 1).padStart(4, '0')}`,
      title: `${target.name} ${task.title}`,
      type: task.type,
      description: task.description,
      status,
      draft_completed: status === 'in-progress' && random.chance(0.3),
      priority: random.pick(priorities),
      created_at: daysAgo(age),
      created_by: random.pick(managers).user_id,
      started_at: status === 'pending' ? null : daysAgo(age * 0.8),
      completed_at: done ? daysAgo(age * 0.6) : undefined,
      actual_hours: done ? random.whole(1, 12) / 2 : null,
      rating: status === 'rated' ? random.whole(3, 5) : null,
      assigned_to: assignee?.user_id,
      assigned_to_name: assignee?.display_name,
      assignee_name: assignee?.display_name,
      department_id: assignee?.department_id,
      equipment_id: target.equipment_id,
      equipment_name: target.name,
      equipment_name_i18n: target.name_i18n,
      equipment_type_name: target.equipment_type_name,
      equipment_type_name_i18n: target.equipment_type_name_i18n,
      equipment_model_name: target.model,
      location: target.location_name,
      customer_name: customer,
      total_items: 8,
      completed_items: done ? 8 : status === 'in-progress' ? random.whole(1, 7) : 0,
      ...more,
    }
    orders.push(order)
    return order
  }

  for (let number = 1; number <= groups; number++) {
    const root = roots[number % roots.length]!
    const plan = groupPlans[number % groupPlans.length]!
    const task = inspections[number % 2]!
    const together = {
      hierarchy_group_id: `HG-${series}-${String(number).padStart(3, '0')}`,
      hierarchy_plan_name: `${root.name} ${plan}`,
      hierarchy_root_equipment_id: root.equipment_id,
      root_equipment_id: root.equipment_id,
      root_equipment_name: root.name,
      created_by: random.pick(managers).user_id,
    }
    // Some groups are new: nobody has begun, so they can be approved and started as a whole.
    const untouched = number < 10 && number % 3 !== 0
    const age = untouched ? number * 0.1 : number * 4
    const more = untouched ? { ...together, status: 'pending' } : together
    const crew = [0, 1].map((next) => people[(number + next) % people.length]!)
    const family = [root, ...equipment.filter((one) => one.parent_equipment_id === root.equipment_id)]
    family.forEach((one, index) => add(task, one, age, { ...more, sort_order: index + 1 }, crew))
  }
  for (let number = 1; number <= singles; number++) {
    // The first crane is old and needs much attention: its history fills several pages.
    const target = random.chance(0.35) ? roots[0]! : random.pick(random.chance(0.6) ? roots : equipment)
    add(random.pick(random.chance(0.4) ? inspections : repairs), target, (number / singles) ** 2 * 120 + 0.05)
  }
  return orders
}

const stepNames = ['班组长审核', '设备主管审批', '安全部会签']

/** An approval that has got as far as its status says. */
export function createApproval(options: {
  record_id: string
  business_type: string
  business_id: string
  business_title: string
  submitter: Person
  approvers: Person[]
  status?: string
  age?: number
  extra_data?: Record<string, unknown>
}): ApprovalRecord {
  const { record_id, submitter, approvers, status = 'pending', age = 0, ...rest } = options
  const reached = status === 'approved' ? approvers.length : 1
  const steps = approvers.map<ApprovalStep>((approver, index) => {
    const acted = index + 1 < reached || (index + 1 === reached && !['pending', 'cancelled'].includes(status))
    return {
      step_id: `${record_id}-S${index + 1}`,
      step_number: index + 1,
      step_name: stepNames[index % stepNames.length],
      approver_id: approver.user_id,
      approver_name: approver.display_name,
      status: acted ? status : 'pending',
      approved_at: acted ? daysAgo(age * 0.7) : undefined,
      created_at: daysAgo(age),
      comments: acted ? (status === 'approved' ? '同意' : '请补充现场照片后重新提交') : '',
    }
  })
  return {
    ...rest,
    record_id,
    approval_no: record_id.replace('APR', 'SP'),
    status,
    created_by: submitter.user_id,
    created_by_name: submitter.display_name,
    created_at: daysAgo(age),
    completed_at: status === 'approved' ? daysAgo(age * 0.7) : null,
    current_step: reached,
    total_steps: steps.length,
    steps,
  }
}

const approvalStates = [
  'pending',
  'approved',
  'pending',
  'rejected',
  'returned_to_submitter',
  'cancelled',
  'approved',
]

/** Every fourth waiting order and half of the untouched groups went through an approval, in each of its states. */
export function createApprovals(orders: WorkOrder[], people: Person[], series: string): ApprovalRecord[] {
  const byId = (id?: string) => people.find((one) => one.user_id === id)
  const managers = people.filter((one) => one.permissions.includes('approval:approve'))
  const records: ApprovalRecord[] = []
  const add = (
    order: WorkOrder,
    business: Pick<ApprovalRecord, 'business_type' | 'business_id'>,
    more = {},
  ) => {
    const submitter = byId(order.created_by) ?? managers[0]!
    const others = managers.filter((one) => one !== submitter)
    records.push(
      createApproval({
        record_id: `APR-${series}-${String(records.length + 1).padStart(3, '0')}`,
        business_type: business.business_type!,
        business_id: business.business_id!,
        business_title: `工单审批：${order.title}`,
        submitter,
        approvers: others.slice(0, 2),
        status: approvalStates[records.length % approvalStates.length],
        age: (Date.now() - Date.parse(order.created_at!)) / 86_400_000,
        ...more,
      }),
    )
  }
  const waiting = orders.filter((order) => order.status === 'pending')
  waiting
    .filter((order) => !order.hierarchy_group_id)
    .filter((_, index) => index % 4 === 3)
    .forEach((order) => add(order, { business_type: 'work_order_create', business_id: order.work_order_id }))

  const groups = new Map(
    orders.filter((one) => one.hierarchy_group_id).map((one) => [one.hierarchy_group_id!, one]),
  )
  ;[...groups.values()].forEach((order, index) => {
    const children = orders.filter((one) => one.hierarchy_group_id === order.hierarchy_group_id)
    if (index % 2 || children.some((one) => one.status !== 'pending')) return
    add(
      order,
      { business_type: 'work_order_group', business_id: order.hierarchy_group_id },
      {
        business_title: `组合工单审批：${order.hierarchy_plan_name}`,
        extra_data: { work_order_ids: children.map((child) => child.work_order_id) },
      },
    )
  })
  return records
}
