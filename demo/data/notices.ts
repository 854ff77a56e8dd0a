/** The notifications that the server writes, one text for each business type. */
import type { ApprovalRecord, Notification, WorkOrder } from '@/types'
import { certificatesOf } from './certificates'
import { daysAgo } from './clock'
import type { Person } from './people'
import { sensorAlerts } from './sensor-alerts'
import type { Company, Notice } from './records'

/**
 * Writers leave out the id, because `addNotice` numbers the notification when it files it.
 */
type Content = Omit<Notification, 'id'>
/**
 * Everything a writer may draw on. `contentOf` fills it with defaults, and each writer picks the
 * few fields it needs.
 */
interface Subject {
  company: Company
  person: Person
  /** An order that the person may open, and a child of a group. */
  order: WorkOrder
  /**
   * Stands for its whole group: writers take the group id and plan name from it.
   */
  child: WorkOrder
  record: ApprovalRecord
  /** Whose action the notification tells, and what they said to it. */
  actor: string
  /**
   * When it is undefined, approval writers fall back to their own example text; an empty string
   * counts as given.
   */
  note?: string
}
/**
 * What a caller may set in place of the defaults. Company and person are left out since they are
 * passed separately.
 */
export type About = Partial<Pick<Subject, 'order' | 'child' | 'record' | 'actor' | 'note'>>
type Writer = (subject: Subject) => Content

/**
 * Makes a writer for one step of an approval. The note follows the body directly, so bodies that
 * take a reason end in its label: a rejection by 王芳 without a note reads "王芳 拒绝了您的审批申请", then on a
 * new line "原因: 本月预算已用完".
 */
const approval =
  (title: string, body: string, example = ''): Writer =>
  ({ record, actor, note = example }) => ({
    category: 'approval',
    title: `${title}：${record.business_title}`,
    body: `${actor} ${body}${note}`,
    business_id: record.business_id,
    record_id: record.record_id,
    approval_no: record.approval_no,
    business_title: record.business_title,
  })

/**
 * Makes a writer about a single order. `more` is spread last and can replace any field, including
 * the link to the dispatch page.
 */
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

/**
 * Makes a writer about a machine. Since `more` wins over the fields built here, `scrap_due:gone`
 * can pass blanks for title and body and supply its own, along with the id of a machine of its own
 * choosing.
 */
const alert =
  (title: string, body: string, more: Partial<Notification> = {}): Writer =>
  ({ company }) => {
    // Prefers the first machine under special supervision and otherwise takes the first of all, so
    // the company needs at least one.
    const equipment = company.equipment.find((one) => one.is_special_equipment) ?? company.equipment[0]!
    return {
      category: 'alert',
      title: `${title}：${equipment.name}`,
      body,
      business_id: equipment.equipment_id,
      ...more,
    }
  }

/**
 * The number is a position in the company's list of sensor alerts, counted from 0. The writers
 * below use 0 and 2, so the list needs three entries or more.
 */
const sensor =
  (number: number): Writer =>
  ({ company }) => {
    const { alert_id, equipment_name, message } = sensorAlerts(company)[number]!
    return { category: 'alert', title: `传感器报警：${equipment_name}`, body: message, business_id: alert_id }
  }

/**
 * Makes a writer about somebody's expiring certificate. The 25 days in the text are fixed and not
 * worked out from the certificate.
 */
const certificate =
  (holder?: string, more: Partial<Notification> = {}): Writer =>
  ({ company, person }) => {
    // Without a holder, or with one who is not in this company, the notice is about its recipient.
    const { user_id, display_name } = company.people.find((one) => one.user_id === holder) ?? person
    // A person with no valid certificate still gets a notice, with a general name and a
    // placeholder id.
    const own = certificatesOf(user_id).find((one) => one.status === 'valid')
    return {
      category: 'alert',
      title: '证书即将到期',
      body: `${display_name}的${own?.name ?? '作业证'}将在 25 天后到期。`,
      business_id: own?.certification_id ?? 'CERT-0000',
      action_url: `/users/${user_id}/certifications`,
      ...more,
    }
  }

/** What follows the colon tells apart notices of one business type. */
export const noticeWriters: Record<string, Writer> = {
  work_order_assigned: ({ order }) => ({
    category: 'work_order',
    title: `新工单：${order.title}`,
    body: `工单: ${order.work_order_id}`,
    business_id: order.work_order_id,
  }),
  'work_order_assigned:gone': ({ company }) => ({
    category: 'work_order',
    title: '新工单：临时用电检查',
    body: `工单: WO-${company.series}-9999`,
    business_id: `WO-${company.series}-9999`,
  }),
  work_order_batch_assigned: ({ company, child }) => {
    const group = child.hierarchy_group_id
    // Counts all orders of the group, including those assigned to other people.
    const count = company.orders.filter((one) => one.hierarchy_group_id === group).length
    return {
      category: 'work_order',
      title: '您收到 1 个组合工单',
      body: `${child.hierarchy_plan_name}，共 ${count} 个子工单`,
      business_id: group,
      hierarchy_group_id: group,
      body_params: { wo_title: child.hierarchy_plan_name, equipment_name: child.root_equipment_name, count },
    }
  },
  work_order_due: () => ({
    category: 'work_order',
    title: '今天有工单到期',
    body: '请在下班前完成或说明原因。',
    business_id: '',
  }),
  approval_submit: approval('待审批', '提交了审批申请'),
  'approval_submit:business': ({ record }) => ({
    category: 'approval',
    title: `待审批：${record.business_title}`,
    body: '王芳 提交了审批申请',
    business_id: record.business_id,
    business_title: record.business_title,
  }),
  approval_resubmitted: approval('重新提交', '重新提交了审批申请'),
  approval_cancelled: approval('审批已撤回', '撤回了审批申请，无需处理'),
  approval_approved: approval('审批通过', '已审批通过。', '同意，注意现场安全'),
  approval_rejected: approval('审批被拒绝', '拒绝了您的审批申请\n原因: ', '本月预算已用完'),
  approval_returned: approval('审批被退回', '退回了您的审批申请，请修改后重新提交\n原因: ', '缺少现场照片'),
  approval_return_to_node: approval(
    '审批被退回',
    '退回了您的审批申请，需要您重新审批\n原因: ',
    '请重新核对数量',
  ),
  'approval_returned:gone': ({ company }) => ({
    category: 'approval',
    title: '审批被退回：旧备件报废',
    body: '林涛 退回了您的审批申请，请修改后重新提交\n原因: 单据已作废',
    record_id: `APR-${company.series}-999`,
    business_title: '旧备件报废',
  }),
  dispatch_created: (subject) => {
    // Takes the first order of the first dispatch and sets it over the subject's own, even over
    // one that the caller passed, so that the notice matches a real dispatch.
    const { source } = subject.company.dispatches[0]!.orders[0]!
    const write = dispatch('新派单', '派单备注: 请今天内到场', { note: '请今天内到场' })
    return write({ ...subject, order: source })
  },
  'dispatch_created:group': ({ company }) => {
    // The company must have a dispatch with a plan name, or this writer throws.
    const group = company.dispatches.find((one) => one.plan)!
    return {
      category: 'dispatch',
      title: `组合派单：${group.plan}`,
      body: `${group.plan}，共 ${group.orders.length} 个子工单`,
      business_id: group.id,
      action_url: '/dispatch?tab=dispatch-mgmt',
      body_params: { wo_title: group.plan, count: group.orders.length },
    }
  },
  dispatch_unassigned: () => ({
    category: 'dispatch',
    title: '有工单等待分配',
    body: '新工单还没有负责人，请尽快分配。',
    business_id: '',
    action_url: '/dispatch?tab=quick-assign',
  }),
  dispatch_accepted: dispatch('派单已接受', '对方已接受'),
  dispatch_rejected: dispatch('派单被拒绝', '原因: 人手不足'),
  dispatch_returned: dispatch('派单被退回', '原因: 备件未到'),
  dispatch_cancelled: dispatch('派单已取消', '派出方取消了派单'),
  dispatch_completed: dispatch('派单已完成', '工作已完成，请验收'),
  mandatory_inspection_due: alert('强制检验即将到期', '请在到期前安排检验机构。'),
  warranty_expiring: alert('质保即将到期', '质保期还剩 30 天，请安排全面检查。'),
  scrap_due: alert('接近报废年限', '请评估是否大修或更新。'),
  'scrap_due:gone': alert('', '', {
    title: '已到报废年限：CC-09 电动叉车',
    body: '请办理报废手续。',
    business_id: 'EQ-9999',
  }),
  tool_inspection_due: alert('工具检定到期', '请送检后再使用。'),
  sensor_alert: sensor(0),
  'sensor_alert:other': sensor(2),
  'sensor_alert:gone': () => ({
    category: 'alert',
    title: '传感器报警：旧空压机',
    body: '传感器已拆除。',
    business_id: 'SA-9999',
  }),
  cert_expiry_warning: certificate(),
  'cert_expiry_warning:one': certificate('U-1004'),
  'cert_expiry_warning:several': certificate('U-1005', { business_id: 'CERT-0000' }),
  'cert_expiry_warning:none': certificate('U-1007'),
  inventory_alert_low: ({ company }) => {
    // Picks the first part below its safety stock. If none is short, the first part serves and the
    // figures in the text show enough in stock.
    const part = company.parts.find((one) => one.quantity < one.safety_stock) ?? company.parts[0]!
    return {
      category: 'alert',
      title: `库存不足：${part.name}`,
      body: `现有 ${part.quantity} ${part.unit}，安全库存 ${part.safety_stock} ${part.unit}`,
      business_id: part.part_id,
    }
  },
  purchase_request_auto_created: ({ company }) => ({
    category: 'system',
    title: '已自动生成采购申请',
    body: '库存低于安全库存的备件已列入采购申请，请核对数量。',
    business_id: `PR-${company.series}-001`,
  }),
  training_assigned: () => ({
    category: 'system',
    title: '新的培训任务：有限空间作业',
    body: '请在 14 天内完成学习和考试。',
    business_id: 'TR-001',
  }),
  system_notice: () => ({
    category: 'system',
    title: '系统维护通知',
    body: '本周六 22:00 至 23:00 系统维护，期间请使用离线功能。',
  }),
}

/** What has become of the approval that such a notice tells of. */
const approvalStates: Record<string, string> = {
  approval_approved: 'approved',
  approval_rejected: 'rejected',
  approval_returned: 'returned_to_submitter',
  approval_return_to_node: 'returned_to_node',
  approval_cancelled: 'cancelled',
}

/**
 * Chooses fitting examples from the company, lets the caller override them and runs the writer.
 * The type must be a key of `noticeWriters`; an unknown one throws.
 */
function contentOf(type: string, company: Company, person: Person, about: About): Content {
  const open = company.orders.filter((one) => one.status === 'pending' || one.status === 'in-progress')
  const mine = open.filter((one) => one.assigned_to === person.user_id)
  // Searches the person's own open orders first, then anybody's open ones, then all. Duplicates in
  // the joined list do no harm because the first match ends the search.
  const order = [...mine, ...open, ...company.orders].find((one) => !one.hierarchy_group_id)!
  const child = [...mine, ...open, ...company.orders].find((one) => one.hierarchy_group_id)!
  // Looks up the full key, suffix included. Types not listed, such as `approval_submit`, speak of
  // an approval that is still pending.
  const state = approvalStates[type] ?? 'pending'
  const records = company.approvals.filter((one) => one.status === state)
  const concerns = (one: ApprovalRecord) =>
    one.created_by === person.user_id || one.steps!.some((step) => step.approver_id === person.user_id)
  // An approval in the right state that the person submitted or has to decide comes first, then
  // any in that state, then any at all. In the last case its state need not match the notice.
  const record = records.find(concerns) ?? records[0] ?? company.approvals[0]!
  // The spread comes last, so a key in `about` replaces the default even when its value is
  // undefined.
  const subject = { company, person, order, child, record, actor: '王芳', ...about }
  // Cuts off the suffix: `sensor_alert:other` is stored as `sensor_alert`.
  return { ...noticeWriters[type]!(subject), business_type: type.split(':')[0] }
}

/** Writes a notification of the type into the person's list. */
export function addNotice(
  company: Company,
  person: Person,
  type: string,
  { age = 0, ...about }: About & { age?: number } = {},
): Notice {
  // Derived from the length of the company's list before the insertion, so numbers run on across
  // all people. They stay unique as long as no notice is removed from that list.
  const number = String(company.notices.length + 1).padStart(6, '0')
  // The category is only a fallback that the content may replace. Id, recipient, read mark and
  // time follow the content and cannot be overridden by a writer.
  const notice: Notice = {
    category: 'system',
    ...contentOf(type, company, person, about),
    id: `NOTIF-${company.series}-${number}`,
    user_id: person.user_id,
    target_user: person.username,
    is_read: age > 3,
    created_at: daysAgo(age),
  }
  // Newest first holds only if callers add older notices before younger ones.
  company.notices.unshift(notice)
  return notice
}

/**
 * The most notices about past work that one person gets.
 */
const historyLength = 45

/** One notification of each kind, and before them those of the work that the person was given. */
export function addNotices(company: Company) {
  // Reversed so that the first writer ends up with the smallest age, and so at the top of the
  // list.
  const kinds = Object.keys(noticeWriters).toReversed()
  for (const person of company.people) {
    // Keyed by group where there is one, so a group with five orders for this person yields one
    // notice. The last of them in the list supplies the details.
    const given = new Map(
      company.orders
        .filter((one) => one.assigned_to === person.user_id)
        .map((one) => [one.hierarchy_group_id ?? one.work_order_id, one]),
    )
    // Age in days, with fractions: an order created 36 hours ago gives 1.5.
    const ageOf = (order: WorkOrder) => (Date.now() - Date.parse(order.created_at!)) / 86_400_000
    // Sorted youngest first before the cut, so the oldest work is dropped. The order is passed as
    // `child` too, because group notices read that field and single ones read `order`.
    const history = [...given.values()]
      .map((order) => ({
        type: order.hierarchy_group_id ? 'work_order_batch_assigned' : 'work_order_assigned',
        age: ageOf(order),
        order,
        child: order,
      }))
      .sort((a, b) => a.age - b.age)
      .slice(0, historyLength)
    // Spaced 0.3 days apart. With 37 writers the ages run from 11.1 down to 0.3, and since
    // `addNotice` marks whatever is older than 3 days as read, the ten youngest examples stay
    // unread.
    const examples = kinds.map((type, index) => ({ type, age: (kinds.length - index) * 0.3 }))
    ;[...examples, ...history]
      .sort((a, b) => b.age - a.age)
      .forEach(({ type, ...about }) => addNotice(company, person, type, about))
  }
}
