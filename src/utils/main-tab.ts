/**
 * The five main tabs. Moving between them replaces all screens; the tab from which the user came stays lit on the
 * screens behind it. Also hands a group or a notification to the screen that is to open it.
 */
import * as bus from '@/platform/bus'
import { isFailure } from '@/platform/failures'
import * as pages from '@/platform/pages'
import * as store from '@/platform/store'
import { toast } from '@/platform/toast'
import type { PendingGroupTarget, PendingNotificationTarget, RouteName } from '@/types'
import { translate } from './i18n'
import { writeLog } from './log'
import { putOnce } from './markers'
import { firstOf } from './replies'

const tab = <N extends string>(name: N, label: string) => ({ name, path: pages.routePath(name), label })

/** In the order of the bar. Labels are text keys. */
export const mainTabs = [
  tab('index', 'nav.home'),
  tab('workbench', 'nav.workbench'),
  tab('workorders', 'nav.tasks'),
  tab('approval', 'nav.approval'),
  tab('profile', 'nav.profile'),
] as const

const home = mainTabs[0].path
const noTab = '__none__'

/** Screens that belong to a main tab, by the folder of their path. */
const owners: Record<string, (typeof mainTabs)[number]['name']> = {
  index: 'index',
  workbench: 'workbench',
  workorders: 'workorders',
  'workorder-detail': 'workorders',
  inspection: 'workorders',
  approval: 'approval',
  'approval-detail': 'approval',
  profile: 'profile',
}

/** The main tab to which a screen's path belongs; '' lights none. */
export function normalizeMainTabSource(path: string, fallback = home, allowEmpty = false): string {
  if (!path) return allowEmpty ? '' : fallback
  if (path === noTab) return ''
  const folder = /^\/pages\/([^/]+)\//.exec(path)?.[1]
  return folder && Object.hasOwn(owners, folder) ? pages.routePath(owners[folder]!) : fallback
}

export const getMainTabSource = (fallback = home, allowEmpty = false): string =>
  normalizeMainTabSource(store.get('kalvio_main_tab_source') ?? '', fallback, allowEmpty)

export function setMainTabSource(path: string): string {
  const source = normalizeMainTabSource(path, home, true)
  store.set('kalvio_main_tab_source', source || noTab)
  bus.emit('main-tab-source-changed', source)
  return source
}

/** The next screen lights no tab. */
export const clearMainTabSource = (): string => setMainTabSource('')

/** False when another step has overtaken this one: that one counts. */
function tellUnopened(screen: RouteName, error: unknown): boolean {
  if (isFailure(error, 'cancelled')) return false
  writeLog('error', 'utils/main-tab', `[MainTab] ${screen} did not open:`, error)
  toast(isFailure(error) ? error.message : translate('common.loadFailed'))
  return true
}

/** Whether it navigated: not when the tab already is the only screen. */
export function switchToMainTab(path: string, fallback = home): boolean {
  const lit = getMainTabSource('', true)
  const target = setMainTabSource(normalizeMainTabSource(path, fallback))
  const { name } = mainTabs.find((each) => each.path === target) ?? mainTabs[0]
  if (pages.top() === name && pages.depth() === 1) return false
  pages.replaceAll(name).catch((error: unknown) => {
    if (tellUnopened(name, error)) setMainTabSource(lit)
  })
  return true
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

export const trimText = (value: unknown): string => String(value ?? '').trim()

const groupIdFields = [
  'hierarchy_group_id',
  'hierarchyGroupId',
  'group_id',
  'groupId',
  'body_params.hierarchy_group_id',
  'body_params.group_id',
  'title_params.hierarchy_group_id',
  'title_params.group_id',
]

/** The grouped work order that a notification is about, or null. */
export function groupedWorkOrderTarget(notification: unknown): PendingGroupTarget | null {
  if (!isRecord(notification)) return null
  const text = (...fields: string[]) => trimText(firstOf(notification, fields, 'filled'))
  const businessType = text('business_type', 'businessType').toLowerCase()
  const businessId = text('business_id', 'businessId')
  const category = text('category').toLowerCase()
  const link = text('action_url', 'actionUrl', 'navigateUrl')
  const id =
    text(...groupIdFields) ||
    (/^(HG|BD)-/.test(businessId) && businessId) ||
    ['hierarchy_group_id', 'group_id', 'group'].map((name) => readUrlParam(link, name)).find(Boolean)
  const isWork = ['work_order', 'dispatch'].includes(category) || /^(work_order|dispatch)/.test(businessType)
  if (!id || !isWork) return null
  return {
    hierarchy_group_id: id,
    title: text('title', 'message'),
    message: text('message', 'title'),
    detail: text('detail', 'body'),
    category,
    business_type: businessType,
    business_id: businessId,
    action_url: text('action_url', 'actionUrl'),
    body_params: isRecord(notification.body_params) ? notification.body_params : null,
    title_params: isRecord(notification.title_params) ? notification.title_params : null,
    ts: Date.now(),
  }
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** A parameter of a link, which may be percent-encoded as a whole. */
export function readUrlParam(link: string, name: string): string {
  const pattern = new RegExp(`[?&#]${name}=([^&#]*)`, 'i')
  const found = [link.trim(), decoded(link.trim())].map((text) => pattern.exec(text)?.[1]).find(Boolean)
  return decoded(found ?? '').trim()
}

/** Opens the group on the workbench; false when the notification names none. */
export function openGroupedWorkOrderTarget(notification: unknown): boolean {
  const target = groupedWorkOrderTarget(notification)
  if (!target) return false
  putOnce('kalvio_pending_grouped_workorder_target', target)
  switchToMainTab(pages.routePath('workbench'))
  return true
}

/** Has the notification center open the notification. Whether it navigated: not when the center is on top. */
export function openNotificationsWithTarget(
  notification?: Omit<PendingNotificationTarget, 'ts'> | null,
): boolean {
  if (isRecord(notification)) {
    putOnce('kalvio_pending_notification_target', { ...notification, ts: Date.now() })
  }
  if (pages.top() === 'notifications') {
    bus.emit('pending-notification-target')
    return false
  }
  pages
    .push('notifications')
    .catch((error: unknown) => {
      if (!isFailure(error, 'cancelled')) return pages.replaceAll('notifications')
    })
    .catch((error: unknown) => tellUnopened('notifications', error))
  return true
}
