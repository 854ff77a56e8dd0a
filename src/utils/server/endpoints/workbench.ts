/*
 * Reads the workbench in one request, and checks, adds and removes favorites. Checking and adding
 * go by the target, while removing needs the `favorite_id`, which the check or the overview's
 * entries supply. The favorite calls give up after `patience`; the overview sets no time of its
 * own. Nothing is kept here, so callers hold the id between calls.
 */
import { patience } from '@/platform/patience'
import type { FavoriteTarget, FavoriteType, WorkOrder } from '@/types'
import { path, query } from '../address'
import { apiRequest } from '../request'

export interface FavoriteEntry {
  favorite_id: string
  /** One of `FavoriteType`, or a kind that this version doesn't know. */
  target_type: string
  target_id?: string
  target_title?: string
  target_metadata?: Record<string, unknown> | null
}

/**
 * Each part may be missing or null, and so may the lists within, so readers guard every level.
 */
export interface WorkbenchOverview {
  pending_work_orders?: { items?: WorkOrder[]; total?: number; overdue_count?: number } | null
  stats?: {
    total_assigned?: number
    total_pending?: number
    total_completed?: number
    completion_rate?: number
    on_time_rate?: number
  } | null
  recent_completed?: { items?: WorkOrder[] } | null
  favorites?: { items?: FavoriteEntry[] } | null
}

export const getWorkbenchOverview = () => apiRequest<WorkbenchOverview>('/api/v1/workbench/overview')

/**
 * `keepEmpty` sends an empty id as `target_id=` instead of leaving it out of the question.
 */
export const checkFavorite = (targetType: FavoriteType, targetId: string) =>
  apiRequest<{ is_favorited?: boolean; favorite_id?: string | null } | null>(
    `/api/v1/workbench/favorites/check${query(
      { target_type: targetType, target_id: targetId },
      { keepEmpty: true },
    )}`,
    { timeout: patience },
  )

export const addFavorite = (target: FavoriteTarget) =>
  apiRequest('/api/v1/workbench/favorites', { method: 'POST', data: target, timeout: patience })

/**
 * Async because `path` throws on an empty id: callers get a rejection.
 */
export const removeFavorite = async (favoriteId: string) =>
  apiRequest(path`/api/v1/workbench/favorites/${favoriteId}`, { method: 'DELETE', timeout: patience })
