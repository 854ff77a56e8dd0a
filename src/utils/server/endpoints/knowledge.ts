/** Working instructions and knowledge articles, and the user's training. */
import { path, query } from '../address'
import { listed } from '../replies'
import { apiRequest } from '../request'
import { askList, type Reply } from './shared'

/**
 * An absent parameter is dropped, but an empty one is sent: `{ equipment_id: '' }` gives
 * "?equipment_id=". Leave the key out to ask without it.
 */
export const matchSopLinks = async (params: { equipment_id?: string; work_order_type?: string } = {}) =>
  listed(
    await apiRequest<{ items?: Reply[] } | null>(
      `/api/v1/sop-links/match${query(params, { keepEmpty: true })}`,
    ),
  )

/**
 * An empty id rejects before any request is sent.
 */
export const getKnowledge = async (id: string) => apiRequest<Reply>(path`/api/v1/knowledge/${id}`)

export const getMyTrainingRecords = <T = Reply>() => askList<T>('/api/v1/training/records/my')
