import type { ApprovalRecord, ApprovalStep, WorkOrder } from '@/types'
import { groupIds } from './order-view'
import { daysAgo } from './clock'
import type { Person } from './people'
import type { Company } from './records'

const stepNames = ['班组长审核', '设备主管审批', '安全部会签']

/** Several people share a step: each has to agree, or with "any" the first answer counts. */
interface Several {
  people: Person[]
  mode: 'all' | 'any'
}
export type Approver = Person | Several

/** Steps of earlier rounds, with the notes of those who submitted again. */
const earlier = new WeakMap<ApprovalRecord, ApprovalStep[]>()
export const earlierSteps = (record: ApprovalRecord) => earlier.get(record) ?? []
export const keepEarlier = (record: ApprovalRecord, steps: ApprovalStep[]) =>
  earlier.set(record, [...earlierSteps(record), ...steps.map((one) => ({ ...one }))])

export const isOpen = ({ status }: ApprovalRecord) => status === 'pending' || status === 'returned_to_node'

export const stepsNow = (record: ApprovalRecord) =>
  record.steps!.filter((one) => one.step_number === record.current_step)

/** The step that a person can decide now. */
export const stepFor = (record: ApprovalRecord, userId: string) =>
  isOpen(record)
    ? stepsNow(record).find((one) => one.approver_id === userId && one.status === 'pending')
    : undefined

const commentOn: Record<string, string> = {
  approved: '同意',
  rejected: '本月预算已用完，下月再报',
  returned_to_submitter: '请补充现场照片后重新提交',
}

/** An approval that has got as far as its status says: to the step `reached`, or through all of them. */
export function createApproval(options: {
  record_id: string
  business_type: string
  business_id: string
  business_title: string
  submitter: Person
  approvers: Approver[]
  status?: string
  reached?: number
  age?: number
  extra_data?: Record<string, unknown> | string
}): ApprovalRecord {
  const { record_id, submitter, approvers, status = 'pending', age = 0, ...rest } = options
  const { reached: asked = 1, ...fields } = rest
  const reached = status === 'approved' ? approvers.length : asked
  const isDecided = status in commentOn

  const steps = approvers.flatMap((approver, index) => {
    const number = index + 1
    const shared = 'mode' in approver ? (approver as Several) : undefined
    return (shared?.people ?? [approver as Person]).map<ApprovalStep>((person, place) => {
      const decided = number < reached ? 'approved' : number === reached && isDecided ? status : 'pending'
      const isSpared = place > 0 && shared?.mode === 'any' && decided !== 'pending'
      const isActed = decided !== 'pending' && !isSpared
      return {
        step_id: `${record_id}-S${number}${place || ''}`,
        step_number: number,
        step_name: stepNames[index % stepNames.length],
        ...(shared && { group_key: `${record_id}-G${number}`, approve_mode: shared.mode }),
        approver_id: person.user_id,
        approver_name: person.display_name,
        status: isSpared ? 'cancelled' : decided,
        approved_at: isActed ? daysAgo(age * (1 - (0.3 * number) / approvers.length)) : undefined,
        created_at: daysAgo(age),
        comments: isActed ? commentOn[decided] : '',
      }
    })
  })
  const record: ApprovalRecord = {
    ...fields,
    record_id,
    approval_no: record_id.replace('APR', 'SP'),
    status,
    created_by: submitter.user_id,
    created_by_name: submitter.display_name,
    created_at: daysAgo(age),
    completed_at: ['approved', 'rejected'].includes(status) ? daysAgo(age * 0.7) : null,
    current_step: reached,
    total_steps: approvers.length,
    steps,
  }
  if (status === 'returned_to_node') sendBackBefore(record, age)
  return record
}

/** The second step has sent it back to the first, which decides again. */
function sendBackBefore(record: ApprovalRecord, age: number) {
  const answers = [
    { status: 'approved', comments: '同意', approved_at: daysAgo(age * 0.8) },
    { status: 'returned_to_node', comments: '请重新核对数量', approved_at: daysAgo(age * 0.6) },
  ]
  keepEarlier(
    record,
    answers.map((answer, index) => ({ ...record.steps![index], ...answer })),
  )
}

export const nextRecordId = ({ series, approvals }: Pick<Company, 'series' | 'approvals'>) =>
  `APR-${series}-${String(approvals.length + 1).padStart(3, '0')}`

export const approversOf = (people: Person[]) =>
  people.filter((one) => one.permissions.includes('approval:approve'))

/** Reports and quotations of the port need no approval: they are archived, or valid, when they are handed in. */
export const approvesPapers = ({ tenant }: Pick<Company, 'tenant'>) => tenant.tenant_code !== 'port'

const approvalStates = [
  'pending',
  'approved',
  'pending',
  'rejected',
  'returned_to_submitter',
  'cancelled',
  'approved',
]

type Books = Pick<Company, 'series' | 'orders' | 'people' | 'approvals'>

/** The orders of a group stand in its approval as a record, as text, or are to be asked for. */
function ordersWithin({ orders, approvals }: Books, group: string) {
  const work_order_ids = orders
    .filter((one) => one.hierarchy_group_id === group)
    .map((one) => one.work_order_id)
  return [{ work_order_ids }, JSON.stringify({ work_order_ids }), undefined][approvals.length % 3]
}

/** Asks for the approval of an order or, for a child, of its whole group. */
export function addApproval(company: Books, order: WorkOrder, status?: string) {
  const { people, approvals } = company
  const managers = approversOf(people)
  const submitter = people.find((one) => one.user_id === order.created_by) ?? managers[0]!
  const group = order.hierarchy_group_id
  approvals.push(
    createApproval({
      record_id: nextRecordId(company),
      ...(group
        ? {
            business_type: 'work_order_group',
            business_id: group,
            business_title: `组合工单审批：${order.hierarchy_plan_name}`,
            extra_data: ordersWithin(company, group),
          }
        : {
            business_type: approvals.length % 4 === 2 ? 'work_order' : 'work_order_create',
            business_id: order.work_order_id,
            business_title: `工单审批：${order.title}`,
          }),
      submitter,
      // What a manager asks for, two others decide.
      approvers: managers.filter((one) => one !== submitter).slice(0, managers.includes(submitter) ? 2 : 1),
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
