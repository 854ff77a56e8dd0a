/**
 * The status words of work orders. Screens decide differently by words that look alike, so each has its own table:
 * never merge them.
 */
import type { WorkOrder } from '@/types'
import type { Labels } from './label'
import { asText, isOneOf, word } from './word'

const loose = { trim: true, anyCase: true } as const

/** Badges of the task center's cards. */
export const cardStatus = (raw: unknown) =>
  word(
    raw,
    {
      pending: ['pending', '待处理', '待分配'],
      'in-progress': ['in-progress', 'in_progress', 'in progress', '进行中'],
      completed: ['completed', '已完成'],
      rated: ['rated', '已评价'],
      cancelled: ['cancelled', 'canceled', '已取消'],
    },
    { ...loose, other: 'hyphens' },
  )

/** What the actions on a group of orders go by. */
export const lifecycleStatus = (raw: unknown) =>
  word(
    raw,
    {
      pending: ['pending', 'assigned', '待处理', '待分配', '已分配'],
      'in-progress': ['in-progress', 'in_progress', 'in progress', 'accepted', '进行中', '已接单'],
      completed: ['completed', 'rated', '已完成', '已评价'],
      cancelled: ['cancelled', 'canceled', '已取消'],
    },
    { ...loose, other: 'lower' },
  )

/** The work order drawer. */
export const drawerStatus = (raw: unknown) =>
  word(
    raw,
    {
      pending: ['pending', 'p', '待处理', '待分配', 'to_do', 'assigned', '已分配'],
      'in-progress': [
        'in-progress',
        'in_progress',
        'in progress',
        '进行中',
        'processing',
        'accepted',
        '已接单',
      ],
      completed: ['completed', 'done', '已完成', 'complete'],
      rated: ['rated', '已评价'],
      cancelled: ['cancelled', 'canceled', '已取消'],
    },
    { ...loose, other: 'lower', empty: 'pending' },
  )

/** The detail screen. */
export const detailStatus = (raw: unknown) =>
  word(
    raw,
    {
      pending: ['pending', '待处理'],
      'in-progress': ['in-progress', 'in_progress', 'in progress', 'inprogress', '进行中'],
      completed: [
        'completed',
        'complete',
        'done',
        'closed',
        'closed_pending_rating',
        'closed-pending-rating',
        '已完成',
        '已关闭',
      ],
      rated: ['rated', '已评价'],
      cancelled: ['cancelled', 'canceled', '已取消'],
    },
    { ...loose, other: 'hyphens' },
  )

/** The pending work on home. */
export const homeStatus = (raw: unknown) =>
  word(
    raw,
    {
      pending: ['待处理', '待辦'],
      'in-progress': ['进行中', '進行中', 'in_progress', 'inprogress', 'in progress'],
      completed: ['已完成'],
      cancelled: ['已取消'],
    },
    { ...loose, other: 'hyphens' },
  )

/** The previews of the workbench. */
export const previewStatus = (raw: unknown) =>
  word(
    raw,
    {
      pending: ['pending', 'p', '待处理', 'to_do'],
      'in-progress': ['in-progress', 'in_progress', 'processing', '进行中'],
      completed: ['completed', 'done', 'closed', '已完成'],
    },
    { anyCase: true, other: 'lower' },
  )

/** What the calendar counts. */
export const calendarCount = (raw: unknown) =>
  word(
    raw,
    {
      pending: ['pending', '待处理'],
      'in-progress': ['in-progress', 'in_progress', '进行中'],
      completed: ['completed', '已完成'],
    },
    { anyCase: true, other: 'lower', empty: 'pending' },
  )

/** What the calendar shows. */
export const calendarStatus = (raw: unknown) =>
  word(raw, { 'in-progress': ['in_progress', 'inprogress', 'in progress'] }, { ...loose, other: 'hyphens' })

/** The colour class in an equipment's history; its text goes by `historyLabels`. */
export const historyStatus = (raw: unknown) =>
  word(
    raw,
    {
      pending: ['pending', '待处理', '待分配'],
      'in-progress': ['in-progress', 'in_progress', 'in progress', 'processing', '进行中', '处理中'],
      completed: ['completed', '已完成'],
      rated: ['rated', '已评价'],
      cancelled: ['cancelled', 'canceled', '已取消'],
      closed: ['closed', '已关闭'],
      assigned: ['assigned', '已分配'],
      dispatched: ['dispatched', '已派单'],
      accepted: ['accepted', '已接单'],
    },
    { ...loose, other: { word: 'default' }, empty: 'default' },
  )

/** What is sent to the server, and what the profile counts. */
export const canonicalStatus = (raw: unknown) => {
  const meaning = word(
    asText(raw).replaceAll('_', '-'),
    {
      'in-progress': ['in-progress', 'in progress', 'processing', '进行中', '处理中'],
      pending: ['pending', '待处理'],
      completed: ['completed', '已完成'],
      cancelled: ['cancelled', 'canceled', '已取消'],
    },
    { ...loose, other: { word: '' }, empty: 'pending' },
  )
  return meaning || asText(raw, true)
}

const common: Labels = {
  pending: { key: 'status.pending', tone: 'warning' },
  'in-progress': { key: 'status.inProgress', tone: 'info' },
  completed: { key: 'status.completed', tone: 'success' },
  cancelled: { key: 'status.cancelled', tone: 'neutral' },
}

/** By `cardStatus`. Rated and waiting for submission share one colour. */
export const cardLabels: Labels = {
  ...common,
  'draft-completed': { key: 'status.draftCompleted', tone: 'purple' },
  rated: { text: '已评价', tone: 'purple' },
}

/** By `drawerStatus`. */
export const drawerLabels: Labels = {
  ...common,
  'draft-completed': { key: 'status.draftCompleted', tone: 'purple' },
  rated: { key: 'tasks.statusRated', tone: 'cyan' },
  cancelled: { key: 'workorder.statusCancelled', tone: 'neutral' },
}

/** By `detailStatus`. */
export const detailLabels: Labels = {
  ...common,
  rated: { key: 'workorderDetail.rating.rated', tone: 'amber' },
}

/** By `homeStatus`. */
export const homeLabels: Labels = common

/** By `calendarStatus`. */
export const calendarLabels: Labels = {
  pending: { key: 'tasks.statusPending', tone: 'warning' },
  'in-progress': { key: 'tasks.statusInProgress', tone: 'info' },
  completed: { key: 'tasks.statusCompleted', tone: 'success' },
  cancelled: { key: 'tasks.statusCancelled', tone: 'neutral' },
}

/** Colours by `historyStatus`. Texts go by the word itself: only English words have one. */
export const historyTones: Labels = {
  pending: { tone: 'amber' },
  'in-progress': { tone: 'info' },
  completed: { tone: 'success' },
  rated: { tone: 'cyan' },
  cancelled: { tone: 'danger' },
  closed: { tone: 'danger' },
  assigned: { tone: 'warning' },
  dispatched: { tone: 'warning' },
  accepted: { tone: 'purple' },
  default: { tone: 'neutral' },
}
export const historyTexts: Labels = {
  pending: { key: 'workorder.statusPending' },
  'in-progress': { key: 'workorder.statusInProgress' },
  in_progress: { key: 'workorder.statusInProgress' },
  completed: { key: 'workorder.statusCompleted' },
  rated: { key: 'tasks.statusRated' },
  cancelled: { key: 'workorder.statusCancelled' },
  canceled: { key: 'workorder.statusCancelled' },
  closed: { key: 'common.close' },
  assigned: { key: 'tasks.statusPending' },
  dispatched: { key: 'workorder.statusDispatched' },
  accepted: { key: 'tasks.statusInProgress' },
}

/** The orders of a group under approval, by their lower-cased word. */
export const approvalOrderLabels: Labels = {
  pending: { key: 'workorder.statusPending', tone: 'warning' },
  in_progress: { key: 'workorder.statusInProgress', tone: 'info' },
  'in-progress': { key: 'workorder.statusInProgress', tone: 'info' },
  completed: { key: 'workorder.statusCompleted', tone: 'success' },
  cancelled: { key: 'workorder.statusCancelled', tone: 'neutral' },
}

/** Whether starting a single order puts it in progress. */
export const canStartOrder = (status: unknown) =>
  isOneOf(status, ['pending', 'p', '待处理', 'to_do'], { anyCase: true })

/** The orders of a group that its start puts in progress. */
export const isWaitingChild = (status: unknown) => isOneOf(status, ['pending', '待处理'], { anyCase: true })

/** Orders that opening their inspection puts in progress. */
export const startsByOpening = (status: unknown) =>
  isOneOf(status, ['pending', 'assigned', '待处理', '已分配'], { anyCase: true })

/** Inspections that can be looked at only. */
export const isReadOnly = (status: unknown) => isOneOf(status, ['completed', '已完成'])

/** Orders that a batch inspection counts as done. */
export const isChildDone = (status: unknown) =>
  isOneOf(status, ['completed', 'evaluated', 'rated', 'dispatched', '已完成', '已评价', '已派单'], {
    anyCase: true,
  })

/** All items are filled in, and the order waits to be submitted. */
export function isDraftCompleted(order: Pick<WorkOrder, 'status' | 'draft_completed'>): boolean {
  return (
    Boolean(order.draft_completed) &&
    !['completed', 'cancelled'].includes(lifecycleStatus(order.status)) &&
    !isOneOf(order.status, ['complete', 'done', 'closed'], loose)
  )
}

/** A stray blank keeps an order from being rated. */
export const isRateable = (status: unknown) => isOneOf(status, ['completed', '已完成'], { anyCase: true })
export const isRateableInBatch = (status: unknown) =>
  isOneOf(status, ['completed', 'rated', '已完成', '已评价'], { anyCase: true })
