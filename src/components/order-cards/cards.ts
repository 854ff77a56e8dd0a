/** What lists say of an order or a group. A screen hands these to its cards and changes what it says otherwise. */
import { faBuilding, faCalendar, faTag, faUser, type IconDefinition } from '@fortawesome/free-solid-svg-icons'
import type { GroupStatusSummary, HierarchyGroup, WorkOrder } from '@/types'
import { formatTime } from '@/utils/text/format'
import { translate as t } from '@/utils/i18n'
import { localizedEquipmentName } from '@/records/localized-record'
import { assignee, assignees, equipmentTypeOf, groupTitle } from '@/records/orders'
import { drawerStatus } from '@/vocabulary/order-status'
import { orderType } from '@/vocabulary/order-types'
import { listPriority, priorityWord } from '@/vocabulary/priority'
import type { Tag } from '@/vocabulary/vocabulary'

export interface CardFact {
  text: string
  icon?: IconDefinition
  /** Nothing is known: "unassigned". */
  faint?: boolean
}

export interface OrderCardData {
  title: string
  /** The status, and what presses, beside the title. */
  tags?: Tag[]
  /** One line of facts below the title. */
  meta?: CardFact[]
  /** Further facts; a text without an icon has its line for itself. */
  lines?: CardFact[]
  assignee?: CardFact
  /** What else it is, in the foot. */
  marks?: Tag[]
  time?: string
}

export interface GroupCardData {
  title: string
  /** The plan that made the group. */
  plan: string
  lines?: CardFact[]
  meta?: CardFact[]
  counts?: Tag[]
  /** With it the card ends in a line that tells what it is and since when. */
  time?: string
}

/** `title` is what the order is called without a title of its own. */
export function orderCard(
  order: WorkOrder,
  status: Tag,
  title = localizedEquipmentName(order),
): OrderCardData {
  const person = assignee(order)
  const [type, priority] = [orderType.tag(order.type), priorityTag(order.priority)]
  const presses = priority.tone === 'danger'
  return {
    title: order.title || title || order.work_order_id,
    tags: presses ? [priority, status] : [status],
    meta: [
      { text: order.customer_name ?? '', icon: faBuilding },
      { text: equipmentTypeOf(order), icon: faTag },
    ],
    assignee: { text: person || t('workorderDetail.unassigned'), icon: faUser, faint: !person },
    marks: presses ? [type] : [type, priority],
    time: formatTime(order.created_at, 'minute'),
  }
}

/** The word in the user's language, in the colour of its level. */
export const priorityTag = (priority: unknown): Tag => ({
  text: priorityWord.tag(priority).text,
  tone: priorityWord.is(priority, 'urgent') ? 'danger' : listPriority.tag(priority).tone,
})

export function groupCard(group: HierarchyGroup): GroupCardData {
  const time = formatTime(group.created_at, 'minute')
  return {
    title: groupTitle(group),
    plan: group.hierarchy_plan_name || t('tasks.hierarchyTask'),
    meta: [
      { text: time, icon: faCalendar },
      { text: assignees(group), icon: faUser },
    ],
    counts: countTags(group.status_summary, countKeys, whereOnlyOpen),
    time,
  }
}

const countKeys = {
  pending: 'status.pending',
  'in-progress': 'status.inProgress',
  draft_completed: 'status.draftCompleted',
  completed: 'status.completed',
}
type CountKeys = Partial<typeof countKeys>

/** In a list of open orders nobody knows how many of a group are done: "0" would be a guess. */
export const whereOnlyOpen = ['draft_completed', 'completed']

/** "Pending 3": a chip for each status in `keys`, quiet when there are none. Those in `some` are told only when there are. */
export function countTags(
  summary: GroupStatusSummary | undefined,
  keys: CountKeys = countKeys,
  some = ['draft_completed'],
): Tag[] {
  return Object.entries(keys).flatMap(([status, key]) => {
    const count = Number(summary?.[status]) || 0
    if (some.includes(status) && count === 0) return []
    const { tone } = drawerStatus.tag(status.replace('_', '-'))
    return { text: `${t(key)} ${count}`, tone: count ? tone : 'neutral' }
  })
}
