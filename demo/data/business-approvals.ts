/** Approvals of everything but work that waits, in each state, and enough of them to fill an approver's morning. */
import { aggregateReports } from './aggregate-reports'
import { approversOf, createApproval, nextRecordId, stepFor, type Approver } from './approvals'
import { isDone } from './orders'
import type { Person } from './people'
import { purchaseRequests } from './purchase-requests'
import { quotations } from './quotations'
import type { Company } from './records'

/**
 * Gathers things from all over the company that ask for approval, and appends an approval for each
 * to `company.approvals`. `subjectsOf` brings the different records into one shape, and
 * `addBusinessApprovals` drops those without a status and gives the rest a submitter and a chain
 * of approvers. The chain comes from `ways`, picked by position, so the order of the subjects
 * decides who approves what. At the end it counts what waits for the first manager and tops that
 * up with spare part issues, so it has to run after the other steps that add approvals.
 */
interface Subject {
  business_type: string
  business_id: string
  business_title: string
  /** Days since somebody asked. */
  age: number
  status: string | null
  created_by?: string
}

/** Ways through one to three steps, with the step that has been reached. */
type Way = (first: Person, second: Person, third: Person) => [reached: number, ...approvers: Approver[]]
/**
 * `reached` counts from 1, and steps before it become approved. In the third way `second` has
 * agreed and `first` is asked now. While an approval is pending, `first` has an open step in each
 * way but the last, where they take no part.
 */
const ways: Way[] = [
  (first) => [1, first],
  (first, second) => [1, first, second],
  (first, second) => [2, second, first],
  (first, second, third) => [1, { people: [first, third], mode: 'any' }, second],
  (first, second, third) => [3, third, second, first],
  (first, second, third) => [2, third, { people: [first, second], mode: 'all' }],
  (_, second, third) => [1, second, third],
]
/** Whoever decided the first step stands in the second one too, and may not decide it. */
const twice: Way = (first, _, third) => [2, first, { people: [first, third], mode: 'any' }]

/**
 * Days since the date, as a fraction. It needs a date that can be parsed: a missing one gives NaN,
 * and `daysAgo` would then throw on `toISOString`.
 */
const ageOf = (date: unknown) => (Date.now() - Date.parse(String(date))) / 86_400_000
/**
 * Three of the five are pending, so more than half of any full cycle still waits for an answer.
 */
const states = ['pending', 'pending', 'approved', 'pending', 'rejected']

function subjectsOf(company: Company): Subject[] {
  const { equipment, orders, series } = company
  const roots = equipment.filter((one) => !one.parent_equipment_id)
  const bought = purchaseRequests(company).map((one) => ({
    business_type: 'purchase_request',
    business_id: one.request_id,
    business_title: one.title,
    age: ageOf(one.created_at),
    status: one.approval_status,
    created_by: one.created_by,
  }))
  // No `created_by` here, so `add` picks a submitter by position. The ages run 0.3, 1.4, 2.5 and
  // so on.
  const offered = quotations(company).map((one, index) => ({
    business_type: 'quotation',
    business_id: one.id,
    business_title: one.title,
    age: 0.3 + index * 1.1,
    status: one.approval_status,
  }))
  const reported = aggregateReports(company).map((one, index) => ({
    business_type: 'aggregate_report',
    business_id: one.report_id,
    business_title: one.title,
    age: 0.6 + index * 1.7,
    status: one.approval_status,
  }))
  // The technician asks for the confirmation. The factor 0.9 puts the request after the
  // completion: work finished 10 days ago was submitted 9 days ago.
  const finished = orders
    .filter((one) => isDone(one) && !one.hierarchy_group_id && !one.rating && one.equipment_id)
    .slice(0, 5)
    .map((one, index) => ({
      business_type: 'work_order_complete',
      business_id: one.work_order_id,
      business_title: `完工确认：${one.title}`,
      age: ageOf(one.completed_at) * 0.9,
      status: states[index % states.length]!,
      created_by: one.assigned_to,
    }))
  // Each root gives two subjects, and the second reads `states` one place further on. The second
  // root (index 1) thus has a pending change of equipment and an approved change of maintenance.
  const changed = roots.slice(0, 6).flatMap((one, index) => [
    {
      business_type: 'equipment',
      business_id: one.equipment_id,
      business_title: `${['设备移位', '设备停用', '参数变更'][index % 3]}：${one.name}`,
      age: 0.4 + index * 2.3,
      status: states[index % states.length]!,
    },
    {
      business_type: 'maintenance',
      business_id: `MP-${series}-${index + 1}`,
      business_title: `${['延长保养周期', '提前年度保养'][index % 2]}：${one.name}`,
      age: 0.9 + index * 1.9,
      status: states[(index + 1) % states.length]!,
    },
  ])
  return [...bought, ...offered, ...reported, ...finished, ...changed]
}

const waitingForFirst = 45

export function addBusinessApprovals(company: Company) {
  const { people, approvals, parts, series } = company
  const managers = approversOf(people)

  const add = (
    { age, created_by, status, ...subject }: Subject,
    number: number,
    way = ways[number % ways.length]!,
  ) => {
    // Without a known creator the choice goes round everybody but the first person: with nine
    // people, number 10 gives `people[3]`. This needs at least two people.
    const submitter =
      people.find((one) => one.user_id === created_by) ?? people[1 + (number % (people.length - 1))]!
    // Nobody approves their own request. If only two other managers are left, the second also
    // stands in for the third.
    const [first, second, third = second] = managers.filter((one) => one !== submitter)
    // `createApproval` writes the earlier round of such a record from its first two steps, and the
    // first step decides again. That takes two steps of one person each with step 1 reached, which
    // is the second way.
    const isSentBack = status === 'returned_to_node'
    const [reached, ...approvers] = isSentBack
      ? ways[1]!(first!, second!, third!)
      : way(first!, second!, third!)
    const record_id = nextRecordId(company)
    approvals.push(
      createApproval({ ...subject, record_id, submitter, approvers, status: status!, reached, age }),
    )
  }

  const subjects = subjectsOf(company).filter((one) => one.status)
  subjects.forEach((one, index) => add(one, index))

  // `stepFor` finds only a pending step of the current round, so approvals where this manager's
  // turn is yet to come do not count. Those made before this function ran do.
  const waiting = approvals.filter((one) => stepFor(one, managers[0]!.user_id)).length
  // With 30 waiting this runs 15 times; with 45 or more, not at all.
  for (let number = 1; number <= waitingForFirst - waiting; number++) {
    const part = parts[(number * 3) % parts.length]!
    const subject = {
      business_type: 'spare_part_out',
      business_id: `OUT-${series}-${number}`,
      business_title: `备件出库：${part.name} × ${1 + (number % 4)}`,
      age: number * 0.7,
      status: 'pending',
    }
    // Only the first of these uses `twice`, the rest need a single approver.
    add(subject, number, number === 1 ? twice : ways[0])
  }
}
