/** Single orders that show one state each: of their approval, their safety data, their report, and how full they are. */
import type { WorkOrder } from '@/types'
import { addApproval } from './approvals'
import { daysAgo } from './clock'
import { createOrder, nextOrderId } from './orders'
import type { Random } from './random'
import type { Company } from './records'

/**
 * One order to be made. Examples with `on` go through createOrder, the others become a bare
 * record.
 */
interface Example {
  /** How the name of the equipment begins. An order without one has no details at all. */
  on?: string
  title: string
  status: string
  /**
   * Age in days. The fractions keep neighbours apart in time: 2.4 and 2.5 lie 0.1 day, or 2.4
   * hours, from each other.
   */
  days: number
  approval?: string
  /**
   * Spread last over the order, so these values win over those from createOrder. An order without
   * equipment doesn't get them.
   */
  more?: Partial<WorkOrder>
}

const photos = ['/media/equipment/gantry.svg', '/media/equipment/plate.svg']

const examples: Example[] = [
  {
    on: 'MG-01 门',
    title: '更换航空障碍灯',
    status: 'rated',
    days: 6,
    approval: 'approved',
    more: {
      images: photos,
      close_reason: 'completed',
      close_remark: '夜间试灯正常，旧灯已回收。',
      completion: { operator: '李伟', result: '恢复正常' },
      required_approvals: ['高处作业票'],
      required_approvals_i18n: { en: ['Permit for work at height'], ja: ['高所作業許可'] },
      affected_systems: ['原料堆场照明', '门式起重机'],
      rating: 5,
      feedback: '处理及时，现场清理得很干净。',
    },
  },
  { on: 'MG-01 门', title: '检修司机室空调', status: 'in-progress', days: 2.2, approval: 'approved' },
  { title: '巡视厂区照明', status: 'pending', days: 2.3 },

  { on: 'QD-03 桥', title: '更换限位开关', status: 'pending', days: 2.4, approval: 'pending' },
  { on: 'QD-03 桥', title: '更换滑触线', status: 'pending', days: 2.5, approval: 'approved' },
  { on: 'QD-03 桥', title: '加装检修平台', status: 'pending', days: 2.6, approval: 'rejected' },
  { on: 'QD-03 桥', title: '更换吊钩组', status: 'pending', days: 2.7, approval: 'returned_to_submitter' },
  { on: 'QD-03 桥', title: '更换减速机', status: 'pending', days: 2.8, approval: 'returned_to_node' },
  { on: 'QD-03 桥', title: '更换电缆卷筒', status: 'pending', days: 2.9, approval: 'cancelled' },

  {
    on: 'QD-04 电',
    title: '带电检测',
    status: 'pending',
    days: 3,
    // One text where others have a list.
    more: {
      risk_level: 'critical',
      risk_categories: 'electrical，hot-work; Work at Height、粉尘',
      required_ppe: '绝缘手套',
      required_approvals: '带电作业票',
      affected_systems: '二号线照明',
      required_ppe_i18n: { en: 'Insulating gloves', ja: '絶縁手袋' },
    },
  },
  {
    on: 'DT-01 电',
    title: '更换进口变频器',
    status: 'pending',
    days: 3.1,
    // Written in one language only.
    more: {
      risk_level: 'extreme',
      required_ppe_i18n: { ja: ['絶縁手袋', '保護メガネ'] },
      safety_notes_i18n: { ja: '電源遮断後 10 分間は端子に触れないこと。' },
    },
  },
  {
    on: 'JC-01 主',
    title: '清理切屑',
    status: 'pending',
    days: 3.2,
    more: { required_ppe: [], required_ppe_i18n: {}, safety_notes: '', safety_notes_i18n: { zh: '' } },
  },

  { on: 'JC-01 立', title: '更换冷却泵', status: 'completed', days: 5, more: { report: 'late' } },
  { on: 'JC-03 立', title: '更换刀库链条', status: 'completed', days: 5.2, more: { report: 'missing' } },
]

export function addSingleExamples(company: Company, random: Random) {
  // The first person is both assignee and creator of the examples with equipment, so the company
  // needs at least one person.
  const [owner] = company.people
  for (const { on, title, status, days: age, approval, more } of examples) {
    // The id is asked for with the list as it stands, so an order has to be pushed before the next
    // turn. A skipped example adds nothing to that list.
    const id = nextOrderId(company.series, company.orders)
    // The first equipment whose name begins so is taken, and examples with the same beginning
    // share it: six approval states land on one QD-03. Without `on` nothing matches.
    const target = company.equipment.find((one) => on && one.name!.startsWith(on))
    // The port has other equipment.
    if (on && !target) continue
    const task = { type: '故障维修', title, description: `${title}，完成后试运行并拍照。` }
    // The order of the spreads decides who wins: createOrder, then created_by, then `more`. The
    // other branch carries just five fields, for an order of which little more than the title is
    // known.
    const order = target
      ? {
          ...createOrder(company, random, { id, task, target, age, status, assignee: owner }),
          created_by: owner!.user_id,
          ...more,
        }
      : { work_order_id: id, title, status, created_at: daysAgo(age), logs: [] }
    company.orders.push(order)
    // Comes after the push, so the order already stands in the company's list when its approval is
    // added.
    if (approval) addApproval(company, order, approval)
  }
}
