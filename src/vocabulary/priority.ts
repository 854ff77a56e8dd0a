/** Priorities. "urgent" is low on lists, medium on the detail screen and high in the drawer. */
import { vocabulary } from './vocabulary'
import { loose, lower } from './word'

const contains = (text: string, parts: readonly string[]) => parts.some((part) => text.includes(part))

const high = { tone: 'danger' } as const
const medium = { tone: 'warning' } as const
const low = { tone: 'neutral' } as const

/** Cards of the task center, home, quick assignment and the calendar. */
export const listPriority = vocabulary(
  { high, medium, low },
  {
    form(sent) {
      const text = lower(sent)
      if (contains(text, ['高', 'high', '紧急'])) return 'high'
      return contains(text, ['中', 'medium']) ? 'medium' : 'low'
    },
    fallback: 'low',
  },
)

export const detailPriority = vocabulary(
  { high: { ...high, sent: ['高', '紧急'] }, medium, low: { ...low, sent: ['低'] } },
  { form: lower, fallback: 'medium' },
)

export const drawerPriority = vocabulary(
  { high: { ...high, sent: ['高', 'urgent', '紧急'] }, medium, low: { ...low, sent: ['低'] } },
  { form: loose, fallback: 'medium' },
)

/** What a priority is called. The colour is the list's own affair; other words stand as sent. */
export const priorityWord = vocabulary(
  {
    urgent: { key: 'approval.priorityUrgent', sent: ['紧急'] },
    high: { key: 'approval.priorityHigh', sent: ['高'] },
    medium: { key: 'approval.priorityMedium', sent: ['中'] },
    low: { key: 'approval.priorityLow', sent: ['低'] },
  },
  { form: loose },
)

const approvalWords = {
  urgent: { key: 'approval.priorityUrgent', tone: 'critical' },
  high: { key: 'approval.priorityHigh', tone: 'danger' },
  medium: { key: 'approval.priorityMedium', tone: 'warning' },
  low: { key: 'approval.priorityLow', tone: 'neutral' },
} as const

function approvalLevel(sent: string): string {
  const text = loose(sent)
  if (text === '4' || contains(text, ['urgent', 'critical', '紧急'])) return 'urgent'
  if (text === '1' || contains(text, ['high', '高'])) return 'high'
  if (text === '2' || contains(text, ['medium', '中'])) return 'medium'
  return text === '3' || contains(text, ['low', '低']) ? 'low' : text
}
/** Approvals read codes too: 4 is the highest, 3 the lowest. Other words stand as sent, in the colour of low. */
export const approvalPriority = vocabulary(approvalWords, { form: approvalLevel })

/** Purchase requests under approval. */
export const purchasePriority = vocabulary(
  {
    urgent: { ...approvalWords.urgent, sent: ['critical'] },
    high: approvalWords.high,
    medium: { ...approvalWords.medium, sent: ['normal'] },
    low: approvalWords.low,
  },
  { form: loose },
)

/** Purchase requests on their own screen, exactly as sent. */
export const requestPriority = vocabulary({
  low: { key: 'purchaseRequest.priorityLow' },
  normal: { key: 'purchaseRequest.priorityNormal', sent: ['medium'] },
  high: { key: 'purchaseRequest.priorityHigh', tone: 'danger' },
  urgent: { key: 'purchaseRequest.priorityUrgent', tone: 'danger' },
})

/** The choices of a quick repair, lowest first, with what is sent for each. */
export const repairPriority = vocabulary({
  low: { key: 'repair.priorityLow', tone: 'success' },
  medium: { key: 'repair.priorityMedium', tone: 'warning' },
  high: { key: 'repair.priorityHigh', tone: 'danger' },
  urgent: { key: 'repair.priorityUrgent', tone: 'purple' },
})
export type RepairPriority = keyof typeof repairPriority.words

export const inspectionPriority = vocabulary({
  LOW: { key: 'inspectionCreate.priorityLow', tone: 'success' },
  MEDIUM: { key: 'inspectionCreate.priorityMedium', tone: 'warning' },
  HIGH: { key: 'inspectionCreate.priorityHigh', tone: 'danger' },
  URGENT: { key: 'inspectionCreate.priorityUrgent', tone: 'purple' },
})
