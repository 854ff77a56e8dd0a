/** What the screen was opened for. */
import type { Routes } from '@/types'

export interface Wanted {
  /** In a group the order to begin with, '' for its first. */
  workOrderId: string
  isBatch: boolean
  groupId: string
  groupName: string
  workOrderIds: string[]
}

/** Links and older screens write some names otherwise. */
type Query = Routes['inspection'] & { id?: string; group_id?: string; group_name?: string }

export function readQuery(query: Query): Wanted {
  const groupId = query.groupId || query.group_id || ''
  const isBatch = query.batch === 'true' || groupId !== ''
  return {
    workOrderId: (isBatch ? query.focus : query.workOrderId || query.id) || '',
    isBatch,
    groupId,
    groupName: query.groupName || query.group_name || '',
    workOrderIds: (query.ids ?? '').split(',').filter(Boolean),
  }
}
