/*
 * Sends the requests for the workbench and its favourites through apiRequest. A favourite is
 * looked up by its target but removed by its own id, the favorite_id that the check answers.
 */
import type { FavoriteTarget, FavoriteType, WorkOrder } from '@/types'
import { path, query } from '../address'
import { apiRequest } from '../request'
import type { Reply } from './replies'

/**
 * Each part may be absent, and the unknown ones have to be narrowed before use.
 */
export interface WorkbenchOverview {
  pending_work_orders?: { items?: WorkOrder[]; total?: number }
  stats?: Reply
  recent_completed?: unknown
  favorites?: unknown
}

export const getWorkbenchOverview = () => apiRequest<WorkbenchOverview>('/api/v1/workbench/overview')

export const checkFavorite = (targetType: FavoriteType, targetId: string) =>
  apiRequest<{ is_favorited?: boolean; favorite_id?: string | null } | null>(
    `/api/v1/workbench/favorites/check${query(
      { target_type: targetType, target_id: targetId },
      { keepEmpty: true },
    )}`,
  )

export const addFavorite = (target: FavoriteTarget) =>
  apiRequest('/api/v1/workbench/favorites', { method: 'POST', data: target })

export const removeFavorite = async (favoriteId: string) =>
  apiRequest(path`/api/v1/workbench/favorites/${favoriteId}`, { method: 'DELETE' })
