/**
 * The status words of work orders. Screens decide differently by words that look alike, so each has its own list:
 * never merge them.
 */
import type { WorkOrder } from '@/types'
import { reading, vocabulary } from './vocabulary'
import { hyphens, isOneOf, loose, lower, trimmed } from './word'

const pending = { key: 'status.pending', tone: 'warning' } as const
const inProgress = { key: 'status.inProgress', tone: 'info' } as const
const completed = { key: 'status.completed', tone: 'success' } as const
const cancelled = { key: 'status.cancelled', tone: 'neutral' } as const
const draftCompleted = { key: 'status.draftCompleted', tone: 'purple' } as const

/** Badges of the task center's cards. Rated and waiting for submission share one colour. */
export const cardStatus = vocabulary(
  {
    pending: { ...pending, sent: ['待处理', '待分配'] },
    'in-progress': { ...inProgress, sent: ['in_progress', 'in progress', '进行中'] },
    'draft-completed': draftCompleted,
    completed: { ...completed, sent: ['已完成'] },
    rated: { key: 'status.rated', tone: 'purple', sent: ['已评价'] },
    cancelled: { ...cancelled, sent: ['canceled', '已取消'] },
  },
  { form: loose, other: hyphens },
)

/** What the actions on a group of orders go by. */
export const lifecycleStatus = reading(
  {
    pending: ['assigned', '待处理', '待分配', '已分配'],
    'in-progress': ['in_progress', 'in progress', 'accepted', '进行中', '已接单'],
    completed: ['rated', '已完成', '已评价'],
    cancelled: ['canceled', '已取消'],
  },
  { form: loose, other: loose },
)

/** The work order drawer. */
export const drawerStatus = vocabulary(
  {
    pending: { ...pending, sent: ['p', '待处理', '待分配', 'to_do', 'assigned', '已分配'] },
    'in-progress': {
      ...inProgress,
      sent: ['in_progress', 'in progress', '进行中', 'processing', 'accepted', '已接单'],
    },
    'draft-completed': draftCompleted,
    completed: { ...completed, sent: ['done', '已完成', 'complete'] },
    rated: { key: 'tasks.statusRated', tone: 'cyan', sent: ['已评价'] },
    cancelled: { key: 'workorder.statusCancelled', tone: 'neutral', sent: ['canceled', '已取消'] },
  },
  { form: loose, other: loose, empty: 'pending' },
)

/** The detail screen. */
export const detailStatus = vocabulary(
  {
    pending: { ...pending, sent: ['待处理'] },
    'in-progress': { ...inProgress, sent: ['in_progress', 'in progress', 'inprogress', '进行中'] },
    completed: {
      ...completed,
      sent: [
        'complete',
        'done',
        'closed',
        'closed_pending_rating',
        'closed-pending-rating',
        '已完成',
        '已关闭',
      ],
    },
    rated: { key: 'workorderDetail.rating.rated', tone: 'amber', sent: ['已评价'] },
    cancelled: { ...cancelled, sent: ['canceled', '已取消'] },
  },
  { form: loose, other: hyphens },
)

/** The pending work on home. */
export const homeStatus = vocabulary(
  {
    pending: { ...pending, sent: ['待处理', '待辦'] },
    'in-progress': {
      ...inProgress,
      sent: ['进行中', '進行中', 'in_progress', 'inprogress', 'in progress'],
    },
    completed: { ...completed, sent: ['已完成'] },
    cancelled: { ...cancelled, sent: ['已取消'] },
  },
  { form: loose, other: hyphens },
)

/** The previews of the workbench. */
export const previewStatus = reading(
  {
    pending: ['p', '待处理', 'to_do'],
    'in-progress': ['in_progress', 'processing', '进行中'],
    completed: ['done', 'closed', '已完成'],
  },
  { form: lower, other: lower },
)

/** What the calendar counts. */
export const calendarCount = reading(
  { pending: ['待处理'], 'in-progress': ['in_progress', '进行中'], completed: ['已完成'] },
  { form: lower, other: lower, empty: 'pending' },
)

/** What the calendar shows. */
export const calendarStatus = vocabulary(
  {
    pending: { key: 'tasks.statusPending', tone: 'warning', sent: ['待处理'] },
    'in-progress': {
      key: 'tasks.statusInProgress',
      tone: 'info',
      sent: ['in_progress', 'inprogress', 'in progress', '进行中'],
    },
    'draft-completed': draftCompleted,
    completed: { key: 'tasks.statusCompleted', tone: 'success', sent: ['已完成'] },
    rated: { key: 'tasks.statusRated', tone: 'cyan', sent: ['已评价'] },
    cancelled: { key: 'tasks.statusCancelled', tone: 'neutral', sent: ['canceled', '已取消'] },
    assigned: { key: 'tasks.statusPending', tone: 'warning' },
  },
  { form: loose, other: hyphens },
)

/** The history of an equipment. */
export const historyStatus = vocabulary(
  {
    pending: { key: 'workorder.statusPending', tone: 'amber', sent: ['待处理', '待分配'] },
    'in-progress': {
      key: 'workorder.statusInProgress',
      tone: 'info',
      sent: ['in_progress', 'in progress', 'processing', '进行中', '处理中'],
    },
    completed: { key: 'workorder.statusCompleted', tone: 'success', sent: ['已完成'] },
    rated: { key: 'tasks.statusRated', tone: 'cyan', sent: ['已评价'] },
    cancelled: { key: 'workorder.statusCancelled', tone: 'danger', sent: ['canceled', '已取消'] },
    closed: { key: 'common.close', tone: 'danger', sent: ['已关闭'] },
    assigned: { key: 'tasks.statusPending', tone: 'warning', sent: ['已分配'] },
    dispatched: { key: 'workorder.statusDispatched', tone: 'warning', sent: ['已派单'] },
    accepted: { key: 'tasks.statusInProgress', tone: 'purple', sent: ['已接单'] },
  },
  { form: loose, other: trimmed },
)

/** The orders of a group under approval. */
export const approvalOrderStatus = vocabulary(
  {
    pending: { key: 'workorder.statusPending', tone: 'warning', sent: ['待处理'] },
    'in-progress': { key: 'workorder.statusInProgress', tone: 'info', sent: ['in_progress', '进行中'] },
    completed: { key: 'workorder.statusCompleted', tone: 'success', sent: ['已完成'] },
    rated: { key: 'tasks.statusRated', tone: 'cyan', sent: ['已评价'] },
    cancelled: { key: 'workorder.statusCancelled', tone: 'neutral', sent: ['已取消'] },
  },
  { form: lower },
)

/** Whether starting a single order puts it in progress. */
export const canStartOrder = (status: unknown) =>
  isOneOf(status, ['pending', 'p', '待处理', 'to_do'], { anyCase: true })

/** The orders of a group that its start puts in progress. */
export const isWaitingChild = (status: unknown) => isOneOf(status, ['pending', '待处理'], { anyCase: true })

/** Orders that opening their inspection puts in progress. */
export const startsByOpening = (status: unknown) =>
  isOneOf(status, ['pending', 'assigned', '待处理', '已分配'], { anyCase: true })

/** Inspections that can be looked at only. */
export const isReadOnly = (status: unknown) => isOneOf(status, ['completed', '已完成', 'rated', '已评价'])

/** Orders that a batch inspection counts as done. */
export const isChildDone = (status: unknown) =>
  isOneOf(status, ['completed', 'evaluated', 'rated', 'dispatched', '已完成', '已评价', '已派单'], {
    trim: true,
    anyCase: true,
  })

/** All items are filled in, and the order waits to be submitted. */
export function isDraftCompleted(order: Pick<WorkOrder, 'status' | 'draft_completed'>): boolean {
  return (
    Boolean(order.draft_completed) &&
    !['completed', 'cancelled'].includes(lifecycleStatus.read(order.status)) &&
    !isOneOf(order.status, ['complete', 'done', 'closed'], { trim: true, anyCase: true })
  )
}

/** A stray blank keeps an order from being rated. */
export const isRateable = (status: unknown) => isOneOf(status, ['completed', '已完成'], { anyCase: true })
export const isRateableInBatch = (status: unknown) =>
  isOneOf(status, ['completed', 'rated', '已完成', '已评价'], { anyCase: true })
