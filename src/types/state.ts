/** What the app keeps on the device (`platform/storage/store`) and tells itself (`platform/bus`). */
import type { LocalFile } from './platform'
import type { Equipment, FavoriteType, Notification, Tenant, TopNotice, User, WorkOrder } from './records'

export type Locale = 'zh-CN' | 'en' | 'ja'

/** The JSON text of a T. Readers accept a T as well. */
export type Json<T> = string & { readonly __json?: T }

/** 'photo': only the files of an order, without a write behind them. */
export type OfflineRequestType = 'material' | 'comment' | 'rating' | 'extra_finding' | 'photo'

export type WorkOrderFileKind =
  | 'inspection'
  | 'photo'
  | 'inspection_attachment'
  | 'finding'
  | 'inspection_signature'

/** A picture that goes out before its write. */
export interface QueuedFile {
  file: LocalFile
  kind: WorkOrderFileKind | null
  /** The list in the body that takes its address. */
  field?: string
}

/** A write that could not reach the server and waits for the next sync. */
export interface OfflineRequest {
  /** "req_<milliseconds>_<nine base-36 characters>" */
  id: string
  /** Server path; resolved against the address in force when it is sent. */
  url: string
  method: string
  /** The content type only: token and tenant are added when it is sent. */
  headers: Record<string, string>
  body: string
  metadata: {
    type: OfflineRequestType
    workOrderId: string
    files?: QueuedFile[]
    [field: string]: unknown
  }
  timestamp: number
  status: 'pending' | 'failed'
  retryCount: number
  error?: string | null
  /** Why the server refuses it, in a word for code. */
  code?: string
  lastAttempt?: number
  /** The last try, unless the server has answered it: it may have arrived all the same. */
  attempt?: Attempt
  /** The server lists the written records under the same address: the fields that tell this one. */
  fields?: string[]
}

/** A write that has arrived: a record of its is none of an equal one's that waits. */
export interface SentWrite {
  id: string
  url: string
  body: string
  fields: string[]
  attempt: Attempt
}

/** When a try can have reached the server, in ms by the phone's clock. */
export interface Attempt {
  from: number
  to: number
  /** How far the server's clock was ahead, if that was known. */
  ahead?: number
}

export interface OfflineDraft<T = unknown> {
  id: string
  type: string
  data: T
  timestamp: number
  syncedToServer: boolean
  syncedAt?: number | null
  lastSyncError?: string | null
}

/** What somebody entered in an item of an inspection that was submitted without it. */
export interface LateAnswer {
  /** Names the item, too. */
  text: string
  /** Those that are on the server already are among the files of the order. */
  photos: string[]
}

/** Whose work it is. Nobody else on this phone sees or sends it. */
export interface Owner {
  userId: string
  /** Names the server as well when users have set one. What is sent to it takes `resolveRequestTenantId`. */
  tenantId: string
}

export interface ApprovalNoticeSuppression {
  recordId: string
  approvalId: string
  businessId: string
  approvalNo: string
  businessTitle: string
  action: string
  expiresAt: number
}

/** A grouped work order handed to the workbench. */
export interface PendingGroupTarget {
  hierarchy_group_id: string
  title: string
  message: string
  detail: string
  category: string
  business_type: string
  business_id: string
  action_url: string
  body_params: Record<string, unknown> | null
  title_params: Record<string, unknown> | null
  ts: number
}

/** A notification handed to the notification center, as it was received, with the time of storing. */
export type PendingNotificationTarget = (Partial<Notification> | TopNotice) & { ts: number }

/** What the server lists, as its addresses name it. */
export type ServerList =
  | 'aggregate-reports'
  | 'alerts'
  | 'approvals'
  | 'cross-tenant'
  | 'equipment'
  | 'favorites'
  | 'notifications'
  | 'purchase-requests'
  | 'quotations'
  /** Of training. What a lesson counts while it is read doesn't name them. */
  | 'records'
  | 'service-signatures'
  | 'shift-handovers'
  | 'shift-schedules'
  | 'work-orders'

/** Markers hold the time of the last change in ms. */
export type RefreshMarker =
  | 'kalvio_tenant_refresh_version'
  | 'kalvio_home_refresh_version'
  | 'kalvio_workorders_refresh_version'
  | 'kalvio_equipment_refresh_version'
  | 'kalvio_workbench_favorite_refresh_version'

/** Small values, by key (`platform/storage/store`). */
export interface Stored extends Record<RefreshMarker, number> {
  api_base_url: string
  /** Host and port of a server that isn't the build's own. */
  kalvio_other_server: string
  kalvio_language: Locale
  kalvio_token: string
  kalvio_user: Json<User>
  kalvio_permissions: Json<string[]>
  kalvio_remember: 'true'
  kalvio_is_global_user: 'true'
  kalvio_username: string
  kalvio_last_tenant_id: string
  kalvio_tenant_id: string
  kalvio_tenant_name: string
  kalvio_tenant_code: string
  kalvio_accessible_tenants: Json<Tenant[]>
  /** The lit main tab: its path, or "__none__". */
  kalvio_main_tab_source: string
  notification_source_tab: string
  workOrderViewMode: 'list' | 'hierarchy'
  'kalvio.equipmentMap.includeComponents': 'true' | 'false'
  'kalvio.equipmentMap.filters': Json<Record<string, unknown>>
  workorders_view_mode: 'list' | 'hierarchy'
  dispatch_view_mode: 'dispatch-mgmt' | 'quick-assign'
  kalvio_pending_grouped_workorder_target: PendingGroupTarget
  kalvio_pending_notification_target: PendingNotificationTarget
  kalvio_workorders_notice: TopNotice | Json<TopNotice>
  /** The ids of the notices that were shown last. */
  kalvio_shown_notices: string[]
  user_work_stats: { total: number; pending: number; completed: number; user_id?: string; tenant_id?: string }
  kalvio_update_last_prompt_ts: number
  kalvio_update_last_prompt_ver: number
  kalvio_update_skipped_version: number
  /** The way out for drafts that the database refused or had no time for, one for each user. */
  [perOrder: `inspection_draft_${string}`]: Json<Record<string, unknown>[]>
  [perUser: `kalvio_approval_notice_suppression:${string}`]: ApprovalNoticeSuppression
  [perUser: `kalvio_approval_notice_dismissed:${string}`]: ApprovalNoticeSuppression[]
  [perUser: `kalvio_dismissed_notification_ids:${string}`]: { id: string; expiresAt: number }[]
}

/** What grows, by kind: one record each (`platform/storage/database`). */
export interface Kept {
  kalvio_offline_queue: OfflineRequest
  /** The latest that left the queue. */
  sent_writes: SentWrite
  kalvio_drafts: OfflineDraft
  /** What an inspection showed last, by its order: it opens without a network. */
  inspection_snapshot: object
  kalvio_work_orders: WorkOrder
  kalvio_equipments: Equipment
  kalvio_inspection_templates: object
  kalvio_inspection_tasks: object
  /** What was read last, by its name, and when. */
  read_lists: { value: unknown; readAt: number }
}

export interface TenantInfo {
  tenantId: string
  tenantName?: string
  tenantCode?: string
}

/** A newer version as the update dialog offers it. */
export interface UpdatePrompt {
  versionName: string
  versionCode: number
  /** Entries, or one text with line breaks. */
  changelog: string[] | string
  apkSize: string
  publishTime: string
  /** The app can't be used on without it. */
  isForce: boolean
}

/** Screens listen from load to unload, so covered screens hear these too. */
export interface Events {
  'locale-changed': Locale
  'tenant-changed': TenantInfo
  'tenant-switched': TenantInfo
  'tenant-refresh-required': { tenant_id: string; version: number }
  /** The stored user changed or was removed. */
  'ws-auth-changed': void
  'ws-toggle': void
  'ws-status-query': void
  'ws-status-changed': boolean
  /** The unread count; -1 means one more. */
  'notification-count-changed': number
  'top-notice-received': TopNotice
  /** The names of lists and records that may say something else by now: see `utils/changes`. */
  'records-changed': readonly string[]
  'pending-notification-target': void
  /** The lit main tab's path, or ''. */
  'main-tab-source-changed': string
  'deeplink-account-mismatch': { targetUser: string; currentUser: string }
  /** `source` names the screen whose list of favourites shows the change already. */
  'workbench-favorite-changed': {
    target_type: FavoriteType
    target_id: string
    is_favorited: boolean
    favorite_id: string | null
    version: number
    source?: 'workorders' | 'workbench' | 'equipment'
  }
  /** The user has done something about these approvals, which may have settled them: their record ids. Told more than once. */
  'approvals-acted': readonly string[]
  /** The id of a report or a quotation. */
  'paper-deleted': string
  'app-update:show': UpdatePrompt
  'app-update:download-start': { url: string }
  'app-update:download-progress': { percent: number; downloaded: number; total: number }
  'app-update:installing': void
  'app-update:install-launched': void
  'app-update:download-error': { message: string; canFallback?: boolean }
  'app-update:confirm': UpdatePrompt
  'app-update:cancel': UpdatePrompt
  'app-update:retry': void
}
