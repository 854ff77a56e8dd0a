/** Priorities. "urgent" is low on lists, medium on the detail screen and high in the drawer. */
import type { Labels } from './label'
import { asText, isOneOf } from './word'

export type Level = 'urgent' | 'high' | 'medium' | 'low'

const contains = (text: string, parts: readonly string[]) => parts.some((part) => text.includes(part))

/** Cards of the task center, home, quick assignment and the calendar. */
export function listPriority(priority: unknown): Level {
  const text = asText(priority).toLowerCase()
  if (contains(text, ['高', 'high', '紧急'])) return 'high'
  return contains(text, ['中', 'medium']) ? 'medium' : 'low'
}

export function detailPriority(priority: unknown): Level {
  if (isOneOf(priority, ['high', '高', '紧急'], { anyCase: true })) return 'high'
  return isOneOf(priority, ['low', '低'], { anyCase: true }) ? 'low' : 'medium'
}

export function drawerPriority(priority: unknown): Level {
  const loose = { trim: true, anyCase: true }
  if (isOneOf(priority, ['高', 'high', 'urgent', '紧急'], loose)) return 'high'
  return isOneOf(priority, ['低', 'low'], loose) ? 'low' : 'medium'
}

/** Approvals read codes too: 4 is the highest, 3 the lowest. Null for a word of another kind. */
export function approvalPriority(priority: unknown): Level | null {
  const text = asText(priority, true).toLowerCase()
  if (text === '4' || contains(text, ['urgent', 'critical', '紧急'])) return 'urgent'
  if (text === '1' || contains(text, ['high', '高'])) return 'high'
  if (text === '2' || contains(text, ['medium', '中'])) return 'medium'
  if (text === '3' || contains(text, ['low', '低'])) return 'low'
  return null
}

/** The colour of an approval's priority text; anything unknown is low. */
export function approvalPriorityLevel(shown: string): Level {
  const text = shown.toLowerCase()
  if (contains(text, ['urgent', 'critical', '紧急'])) return 'urgent'
  if (contains(text, ['high', '高'])) return 'high'
  return contains(text, ['medium', '中']) ? 'medium' : 'low'
}

/** Colours of all levels; texts of approvals. */
export const approvalPriorityLabels: Labels = {
  urgent: { key: 'approval.priorityUrgent', tone: 'critical' },
  high: { key: 'approval.priorityHigh', tone: 'danger' },
  medium: { key: 'approval.priorityMedium', tone: 'warning' },
  low: { key: 'approval.priorityLow', tone: 'neutral' },
}

/** Purchase requests under approval, by the trimmed lower-cased word. */
export const purchasePriorityLabels: Labels = {
  low: { key: 'approval.priorityLow' },
  normal: { key: 'approval.priorityMedium' },
  medium: { key: 'approval.priorityMedium' },
  high: { key: 'approval.priorityHigh' },
  urgent: { key: 'approval.priorityUrgent' },
  critical: { key: 'approval.priorityUrgent' },
}

/** Purchase requests on their own screen, exactly as sent. */
export const requestPriorityLabels: Labels = {
  low: { key: 'purchaseRequest.priorityLow' },
  normal: { key: 'purchaseRequest.priorityNormal' },
  medium: { key: 'purchaseRequest.priorityNormal' },
  high: { key: 'purchaseRequest.priorityHigh' },
  urgent: { key: 'purchaseRequest.priorityUrgent' },
}

/** The choices of a quick repair, lowest first, with what is sent for each. */
export const repairPriorities = [
  { value: 'low', key: 'repair.priorityLow' },
  { value: 'medium', key: 'repair.priorityMedium' },
  { value: 'high', key: 'repair.priorityHigh' },
  { value: 'urgent', key: 'repair.priorityUrgent' },
] as const
export type RepairPriority = (typeof repairPriorities)[number]['value']

export const inspectionPriorities = [
  { value: 'LOW', key: 'inspectionCreate.priorityLow' },
  { value: 'MEDIUM', key: 'inspectionCreate.priorityMedium' },
  { value: 'HIGH', key: 'inspectionCreate.priorityHigh' },
  { value: 'URGENT', key: 'inspectionCreate.priorityUrgent' },
] as const
