/** Groups that show one state each, so that every screen finds an example of it by name. */
import type { Equipment } from '@/types'
import { addApproval } from './approvals'
import { createOrder, familyOf, groupFields, inspections, nextOrderId, type Task } from './orders'
import { departmentFor } from './people'
import type { Random } from './random'
import type { Company } from './records'

/**
 * Fixes the order type, so that the tasks below differ only in their words.
 */
const repair = (title: string, description: string): Task => ({ type: '故障维修', title, description })
const overhaul = (title: string, description: string): Task => ({ type: '大修', title, description })

export interface Example {
  /** Tag of the equipment that the group belongs to. */
  tag: string
  plan: string
  task: Task
  /**
   * The age of the orders in days, with fractions: 0.3 is a little over seven hours.
   */
  days: number
  /** Of each order, from the root down; the last one holds for the rest. "draft" is filled in but not handed in. */
  states: string
  /**
   * Leaves every order of the group without an assignee.
   */
  unassigned?: true
  /**
   * The state of the approval, which is attached to the first order of the group only.
   */
  approval?: string
  /** Sign-in name of who asked for it, the first account unless told. */
  by?: string
  /** The last order is an inspection. */
  mixed?: true
}

/**
 * These tasks are shared by several examples, so a change of wording shows in each group that uses
 * them.
 */
const rope = repair('更换钢丝绳', '断丝超标，整组更换并做载荷试验。')
const traction = overhaul('曳引系统大修', '更换曳引轮和钢丝绳，调整平衡系数。')
const flood = repair('进水检修', '暴雨后逐台烘干、测绝缘，合格后送电。')
const spindle = overhaul('精度恢复', '更换轴承，重新标定几何精度。')

/**
 * Each tag must belong to a machine in the company's equipment. For KY-01 the states mean that the
 * first order is in progress, the second is a draft and all further ones are pending.
 */
export const plantExamples: Example[] = [
  { tag: 'QD-02', plan: '钢丝绳更换', task: rope, days: 0.3, states: 'pending' },
  { tag: 'DT-01', plan: '曳引系统大修', task: traction, days: 1.2, states: 'in-progress' },
  {
    tag: 'MG-01',
    plan: '台风后检修',
    task: flood,
    days: 1.5,
    states: 'pending in-progress completed cancelled',
  },
  { tag: 'KY-01', plan: '进水检修', task: flood, days: 1.7, states: 'in-progress draft pending' },
  { tag: 'JC-02', plan: '主轴精度恢复', task: spindle, days: 2.2, states: 'completed' },
  { tag: 'CY-01', plan: '精度恢复', task: spindle, days: 2.4, states: 'rated completed rated' },
  { tag: 'CC-01', plan: '进水检修', task: flood, days: 2.6, states: 'cancelled' },
  { tag: 'QD-04', plan: '钢丝绳更换', task: rope, days: 0.5, states: 'pending', approval: 'pending' },
  { tag: 'DT-02', plan: '曳引系统大修', task: traction, days: 2.8, states: 'pending', approval: 'rejected' },
  { tag: 'CC-02', plan: '进水检修', task: flood, days: 3, states: 'pending', approval: 'approved' },
  { tag: 'CY-02', plan: '停机检修', task: spindle, days: 3.2, states: 'in-progress', mixed: true },
  { tag: 'DT-03', plan: '进水检修', task: flood, days: 0.4, states: 'pending', unassigned: true },
  {
    tag: 'QD-03',
    plan: '月度联合点检',
    task: inspections[0]!,
    days: 0.6,
    states: 'pending',
    unassigned: true,
  },
  {
    tag: 'JC-03',
    plan: '季度联合点检',
    task: inspections[0]!,
    days: 3.4,
    states: 'pending',
    approval: 'pending',
    by: 'tech',
  },
]

export const portExamples: Example[] = [
  { tag: 'LT-02', plan: '钢丝绳更换', task: rope, days: 1.1, states: 'in-progress' },
  { tag: 'ZM-01', plan: '进水检修', task: flood, days: 0.4, states: 'pending', unassigned: true },
  { tag: 'AQ-02', plan: '钢丝绳更换', task: rope, days: 2.2, states: 'completed' },
]

export function addExamples(company: Company, examples: Example[], random: Random) {
  const { series, equipment, orders, people, departments } = company
  // Relies on a whole standing before its components, whose names begin with the same tag. The
  // assertion hides an unknown tag from the compiler, not from the code that uses the result.
  const rootOf = (tag: string): Equipment => equipment.find((one) => one.name?.startsWith(tag))!
  // Goes on from the last group in the list: an id ending in 007 gives 7, and the first example
  // gets 008. At least one grouped order must exist beforehand, because Number(undefined) is NaN
  // and would end up in the ids.
  let number = Number(orders.findLast((one) => one.hierarchy_group_id)?.hierarchy_group_id?.slice(-3))

  for (const { tag, plan, task, days: age, states, unassigned, approval, by, mixed } of examples) {
    // Falls back to the first account both when no name is given and when nobody has it.
    const owner = people.find((one) => one.username === by) ?? people[0]!
    const root = rootOf(tag)
    const words = states.split(' ')
    const group = groupFields(`HG-${series}-${String(++number).padStart(3, '0')}`, plan, root)
    const family = familyOf(root, equipment)
    const { department_id } = departmentFor(departments, root)
    // May be empty. The index modulo zero is then NaN, the lookup gives undefined, and the orders
    // have no assignee.
    const team = people.filter((one) => one.department_id === department_id)
    const added = family.map((target, index) => {
      // With 'rated completed rated' and five orders, the fourth and fifth take the last word and
      // are rated too.
      const word = words[index] ?? words.at(-1)!
      // "draft" is a word of these examples, not a status of orders; it becomes 'in-progress'
      // together with draft_completed.
      const status = word === 'draft' ? 'in-progress' : word
      const id = nextOrderId(series, orders)
      // The group fields and those after them come later than the created order and so replace any
      // of the same name.
      const order = {
        ...createOrder(company, random, {
          id,
          task: mixed && index === family.length - 1 ? inspections[0]! : task,
          target,
          age,
          status,
          assignee: unassigned ? undefined : team[index % team.length],
        }),
        ...group,
        created_by: owner.user_id,
        draft_completed: word === 'draft',
        sort_order: index + 1,
      }
      // Pushed inside the loop, because nextOrderId is given this list for the following order.
      orders.push(order)
      return order
    })
    if (approval) addApproval(company, added[0]!, approval)
  }
}
