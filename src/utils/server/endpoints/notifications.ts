/*
 * Lists notifications, counts the unread ones and marks one as read. The list and the count both
 * leave out the category 'dispatch' by default, so a caller who changes the exclusion for one
 * should change it for the other, or the two numbers won't match.
 */
import type { Notification } from '@/types'
import { path, query } from '../address'
import { listed } from '../replies'
import { apiRequest } from '../request'

interface NotificationParams {
  page?: number
  page_size?: number
  category?: string
  /** Dispatch notices are left out unless this is given; '' asks for every category. */
  excludeCategory?: string
}

export const getNotifications = async (params: NotificationParams = {}) => {
  const { page, page_size, category } = params
  // An `excludeCategory` that is present but undefined also lifts the exclusion, since `query`
  // drops it.
  const excludeCategory = 'excludeCategory' in params ? params.excludeCategory : 'dispatch'
  // A chosen category replaces the exclusion; 'all' counts as none chosen and so still leaves out
  // 'dispatch' by default.
  const one = category && category !== 'all' ? { category } : { exclude_category: excludeCategory }
  return listed(
    await apiRequest<{ items?: Notification[]; total?: number }>(
      `/api/v1/notifications${query({ page: page || 1, page_size: page_size || 20, ...one })}`,
    ),
  )
}

/**
 * Passing '' counts every category, because `query` drops the empty text.
 */
export const getUnreadNotificationCount = (excludeCategory = 'dispatch') =>
  apiRequest<{ count?: number }>(
    `/api/v1/notifications/unread-count${query({ exclude_category: excludeCategory })}`,
  )

export const markNotificationRead = async (id: string) =>
  apiRequest(path`/api/v1/notifications/${id}/read`, { method: 'PUT' })
