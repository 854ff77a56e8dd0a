/** The notice that a screen draws itself, below its header: it hears of new ones and shows each for a while. */
import { onScopeDispose, shallowRef, type ShallowRef } from 'vue'
import type { Page } from '@/platform/pages'
import type { Events, TopNotice } from '@/types'
import { translate } from '@/utils/i18n'
import { forgetStoredNotice, takeStoredNotice } from './stored-notice'
import { useBus } from '@/composables/screen'

export interface ShownNotice {
  title: string
  detail: string
  tag: string
  action: string
  type: 'success' | 'warning'
  /** What a tap routes; null when a tap only closes the notice. */
  payload: TopNotice | null
}

export interface TopNoticeOptions {
  /** The events that the screen hears; a delivered notice comes over both. */
  hears: ('top' | 'ws')[]
  /** Takes the notice that waits in the store each time the screen is shown. */
  stored: boolean
  /** The notice goes on running out while the screen is covered. */
  runsWhileHidden?: boolean
  /** Skips notices that the screen has no use for. */
  accepts?(notice: TopNotice): boolean
  /** A notice had waited: what it tells of may have changed the screen's data. */
  waited?(): unknown
  open(notice: TopNotice): unknown
}

export interface TopNoticeBanner {
  notice: ShallowRef<ShownNotice | null>
  show(notice: TopNotice | string, options?: { type?: 'success' | 'warning'; ms?: number }): void
  dismiss(): void
  /** A tap on the banner. */
  tap(): void
}

const showMs = 4200
const labelled = ['approval', 'work_order', 'dispatch', 'alert', 'system']

export const noticeType = (category: unknown): 'success' | 'warning' =>
  category === 'alert' || category === 'approval' ? 'warning' : 'success'

/** The notice of a notification as it came over the bus, in the user's language. */
export function noticeOf(n: Events['ws-notification-received']): TopNotice {
  const title = n.resolved_title || n.title || translate('tasks.newNotification')
  const category = n.category ?? ''
  return {
    id: n.id,
    title,
    message: title,
    detail: n.resolved_body || n.body || '',
    tag: translate(labelled.includes(category) ? `tasks.noticeCategory.${category}` : 'tasks.noticeTag'),
    actionText: translate('tasks.noticeAction'),
    category,
    business_type: n.business_type,
    business_id: n.business_id,
    hierarchy_group_id: n.hierarchy_group_id ?? '',
    record_id: n.record_id,
    approval_id: n.approval_id,
    action_url: n.action_url,
    type: noticeType(category),
  }
}

export function useTopNotice(page: Page, options: TopNoticeOptions): TopNoticeBanner {
  const notice = shallowRef<ShownNotice | null>(null)
  let timer: ReturnType<typeof setTimeout> | undefined

  function dismiss(): void {
    clearTimeout(timer)
    notice.value = null
  }

  const show: TopNoticeBanner['show'] = (given, { type = 'success', ms = showMs } = {}) => {
    if (!given) return
    clearTimeout(timer)
    const payload = typeof given === 'string' ? null : { ...given }
    const title = typeof given === 'string' ? given : given.title || given.message || ''
    notice.value = {
      title,
      detail: payload?.detail || '',
      tag: payload?.tag || translate('tasks.noticeTag'),
      action: payload?.actionText || translate('tasks.noticeAction'),
      type,
      payload,
    }
    timer = setTimeout(dismiss, ms)
  }

  function hear(heard: TopNotice): void {
    if (options.accepts && !options.accepts(heard)) return
    show(heard, { type: heard.type ?? noticeType(heard.category) })
    forgetStoredNotice()
  }

  if (options.hears.includes('top')) {
    useBus('top-notice-received', (heard) => {
      if (heard) hear(heard)
    })
  }
  if (options.hears.includes('ws')) {
    useBus('ws-notification-received', (notification) => {
      if (notification) hear(noticeOf(notification))
    })
  }
  if (options.stored) {
    page.onShow(() => {
      const waiting = takeStoredNotice()
      if (waiting && (waiting.title || waiting.message) && (options.accepts?.(waiting) ?? true)) {
        show(waiting, { type: waiting.type })
      }
      if (waiting) options.waited?.()
    })
  }
  if (!options.runsWhileHidden) page.onHide(() => clearTimeout(timer))
  onScopeDispose(() => clearTimeout(timer))

  return {
    notice,
    show,
    dismiss,
    tap() {
      const payload = notice.value?.payload
      dismiss()
      if (payload) void options.open(payload)
    },
  }
}
