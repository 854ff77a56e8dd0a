/** The notifications that the server writes, one text for each business type. */
import type { ApprovalRecord, Notification, WorkOrder } from '@/types'
import type { Company } from './company'
import type { Person } from './people'

type Content = Omit<Notification, 'id'>
interface Subject {
  company: Company
  person: Person
  /** An order that the person may open, a child of a group, and an equipment. */
  order: WorkOrder
  child: WorkOrder
  record: ApprovalRecord
  /** Whose action the notification tells. */
  actor: string
}
export type About = Partial<Pick<Subject, 'order' | 'child' | 'record' | 'actor'>>
type Writer = (subject: Subject) => Content

const approval =
  (title: string, body: string): Writer =>
  ({ record, actor }) => ({
    category: 'approval',
    title: `${title}：${record.business_title}`,
    body: `${actor} ${body}`,
    business_id: record.business_id,
    record_id: record.record_id,
    approval_no: record.approval_no,
    business_title: record.business_title,
  })

const dispatch =
  (title: string, body: string, more: Partial<Notification> = {}): Writer =>
  ({ order }) => ({
    category: 'dispatch',
    title: `${title}：${order.work_order_id}`,
    body: `工单: ${order.work_order_id}\n${body}`,
    business_id: order.work_order_id,
    action_url: '/dispatch?tab=dispatch-mgmt',
    ...more,
  })

const alert =
  (title: string, body: string): Writer =>
  ({ company }) => {
    const equipment = company.equipment.find((one) => one.is_special_equipment) ?? company.equipment[0]!
    return {
      category: 'alert',
      title: `${title}：${equipment.name}`,
      body,
      business_id: equipment.equipment_id,
    }
  }

export const noticeWriters: Record<string, Writer> = {
  work_order_assigned: ({ order }) => ({
    category: 'work_order',
    title: `新工单：${order.title}`,
    body: `工单: ${order.work_order_id}`,
    business_id: order.work_order_id,
  }),
  work_order_batch_assigned: ({ child }) => ({
    category: 'work_order',
    title: '您收到 1 个组合工单',
    body: `${child.hierarchy_plan_name}，共 4 个子工单`,
    business_id: child.hierarchy_group_id,
    hierarchy_group_id: child.hierarchy_group_id,
    body_params: { wo_title: child.hierarchy_plan_name, equipment_name: child.root_equipment_name, count: 4 },
  }),
  approval_submit: approval('待审批', '提交了审批申请'),
  approval_resubmitted: approval('重新提交', '重新提交了审批申请'),
  approval_approved: approval('审批通过', '已审批通过。同意，注意现场安全'),
  approval_rejected: approval('审批被拒绝', '拒绝了您的审批申请\n原因: 本月预算已用完'),
  approval_returned: approval('审批被退回', '退回了您的审批申请，请修改后重新提交\n原因: 缺少现场照片'),
  dispatch_created: dispatch('新派单', '派单备注: 请今天内到场', { note: '请今天内到场' }),
  dispatch_accepted: dispatch('派单已接受', '港口物流中心已接受'),
  dispatch_rejected: dispatch('派单被拒绝', '原因: 人手不足'),
  dispatch_returned: dispatch('派单被退回', '原因: 备件未到'),
  dispatch_cancelled: dispatch('派单已取消', '派出方取消了派单'),
  dispatch_completed: dispatch('派单已完成', '工作已完成，请验收'),
  mandatory_inspection_due: alert('强制检验即将到期', '请在到期前安排检验机构。'),
  warranty_expiring: alert('质保即将到期', '质保期还剩 30 天，请安排全面检查。'),
  scrap_due: alert('接近报废年限', '请评估是否大修或更新。'),
  tool_inspection_due: alert('工具检定到期', '请送检后再使用。'),
  sensor_alert: ({ company }) => ({
    category: 'alert',
    title: '温度过高',
    body: `${company.equipment[0]!.name} 电机温度 92 °C，超过 85 °C`,
    business_id: 'SA-0001',
  }),
  cert_expiry_warning: ({ person }) => ({
    category: 'alert',
    title: '证书即将到期',
    body: '您的起重机械作业证将在 25 天后到期。',
    business_id: person.user_id,
    action_url: `/users/${person.user_id}/certifications`,
  }),
  system_notice: () => ({
    category: 'system',
    title: '系统维护通知',
    body: '本周六 22:00 至 23:00 系统维护，期间请使用离线功能。',
  }),
}

export function writeNotice(type: string, company: Company, person: Person, about: About = {}): Content {
  const open = company.orders.filter((one) => one.status === 'pending' || one.status === 'in-progress')
  const mine = open.filter((one) => one.assigned_to === person.user_id)
  const order = [...mine, ...open, ...company.orders].find((one) => !one.hierarchy_group_id)!
  const child = [...mine, ...open, ...company.orders].find((one) => one.hierarchy_group_id)!
  const record = company.approvals[0]!
  const subject = { company, person, order, child, record, actor: '王芳', ...about }
  return { ...noticeWriters[type]!(subject), business_type: type }
}
