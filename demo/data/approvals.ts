import type { ApprovalRecord, ApprovalStep, WorkOrder } from '@/types'
import { groupIds } from '../order-view'
import { daysAgo } from './clock'
import type { Person } from './people'
import type { Company } from './records'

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

type Books = Pick<Company, 'orders' | 'people' | 'approvals'>

/** Asks for the approval of an order or, for a child, of its whole group. */
export function addApproval({ orders, people, approvals }: Books, order: WorkOrder, status?: string) {
  const managers = people.filter((one) => one.permissions.includes('approval:approve'))
  const submitter = people.find((one) => one.user_id === order.created_by) ?? managers[0]!
  const group = order.hierarchy_group_id
  const number = String(approvals.length + 1).padStart(3, '0')
  approvals.push(
    createApproval({
      record_id: `APR-${order.work_order_id.slice(3, 9)}-${number}`,
      ...(group
        ? {
            business_type: 'work_order_group',
            business_id: group,
            business_title: `组合工单审批：${order.hierarchy_plan_name}`,
            extra_data: {
              work_order_ids: orders
                .filter((one) => one.hierarchy_group_id === group)
                .map((one) => one.work_order_id),
            },
          }
        : {
            business_type: 'work_order_create',
            business_id: order.work_order_id,
            business_title: `工单审批：${order.title}`,
          }),
      submitter,
      approvers: managers.filter((one) => one !== submitter).slice(0, 2),
      status: status ?? approvalStates[approvals.length % approvalStates.length],
      age: (Date.now() - Date.parse(order.created_at!)) / 86_400_000,
    }),
  )
}

/** Every fourth waiting order and half of the untouched groups went through an approval, in each of its states. */
export function addApprovals(company: Books) {
  company.orders
    .filter((order) => order.status === 'pending' && !order.hierarchy_group_id)
    .filter((_, index) => index % 4 === 3)
    .forEach((order) => addApproval(company, order))

  groupIds(company.orders)
    .map((id) => company.orders.filter((one) => one.hierarchy_group_id === id))
    .filter((children, index) => index % 2 === 0 && children.every((one) => one.status === 'pending'))
    .forEach(([first]) => addApproval(company, first!))
}
