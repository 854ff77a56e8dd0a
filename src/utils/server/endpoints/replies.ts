/** What the endpoints share. */
import type { HierarchyGroup } from '@/types'
import { readList } from '../replies'
import { apiRequest } from '../request'

export type Params = Record<string, unknown>
export type Body = object
export type Reply = Record<string, unknown>

export type ListReply<T = Reply> = T[] | { items?: T[]; data?: T[]; total?: number; [field: string]: unknown }

export interface GroupListReply {
  groups?: HierarchyGroup[]
  total_groups?: number
  total_pages?: number
}

/** The record itself, or a wrapper with the record in `data`. `readRecord` takes both. */
export type RecordReply<T = Reply> = T & { data?: T }

/** A list that comes as a whole, however the server wraps it. */
export const askList = async <T = Reply>(target: string): Promise<T[]> => readList(await apiRequest(target))
