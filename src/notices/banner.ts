/** The notice that a screen draws itself, below its header. Only the screen on top takes notices. */
import { onScopeDispose, shallowRef, type ShallowRef } from 'vue'
import { useBus } from '@/platform/bus'
import type { Page } from '@/platform/screens/pages'
import type { TopNotice } from '@/types'
import { translate } from '@/utils/i18n'
import { isNotificationDismissed } from './approval-echo'
import { noticeType } from './delivery'
import { takeStoredNotice } from './stored-notice'

/**
 * A notice with its gaps filled, ready to draw. `payload` keeps the one that came in, for `open`
 * and for its id.
 */
export interface ShownNotice {
  title: string
  detail: string
  tag: string
  action: string
  type: 'success' | 'warning'
  payload: TopNotice
}

interface TopNoticeOptions {
  open(notice: TopNotice): unknown
}

export interface TopNoticeBanner {
  notice: ShallowRef<ShownNotice | null>
  /**
   * Replaces the notice that stands. One with neither title nor message changes nothing.
   */
  show(notice: TopNotice, ms?: number): void
  dismiss(): void
  /** A tap on the banner. */
  tap(): void
}

const showMs = 4200

export function useTopNotice(page: Page, { open }: TopNoticeOptions): TopNoticeBanner {
  const notice = shallowRef<ShownNotice | null>(null)
  let timer: ReturnType<typeof setTimeout> | undefined

  function dismiss(): void {
    clearTimeout(timer)
    notice.value = null
  }
  function hideAfter(ms: number): void {
    // Else the timer of an earlier notice would cut the new one short.
    clearTimeout(timer)
    timer = setTimeout(dismiss, ms)
  }

  const show: TopNoticeBanner['show'] = (given, ms = showMs) => {
    const title = given.title || given.message
    if (!title) return
    notice.value = {
      title,
      detail: given.detail || '',
      tag: given.tag || translate('tasks.noticeTag'),
      action: given.actionText || translate('tasks.noticeAction'),
      type: given.type ?? noticeType(given.category),
      payload: given,
    }
    hideAfter(ms)
  }

  useBus('top-notice-received', (heard) => {
    if (!page.isTop()) return
    show(heard)
    // The emptied store tells `showWaiting` in delivery that a screen took the notice; otherwise
    // the overlay would show it, too.
    takeStoredNotice()
  })
  page.onShow(() => {
    // Whoever left while it stood has not read it, or has dealt with what it tells.
    if (isNotificationDismissed(notice.value?.payload.id)) dismiss()
    else if (notice.value) hideAfter(showMs)
    // Taken before the check, so that a dismissed one doesn't go on waiting for another screen.
    // One that is shown replaces what stands.
    const waiting = takeStoredNotice()
    if (!waiting) return
    if (!isNotificationDismissed(waiting.id)) show(waiting)
  })
  // The notice itself stays: on return it gets the full 4200 ms again.
  page.onHide(() => clearTimeout(timer))
  onScopeDispose(() => clearTimeout(timer))

  return {
    notice,
    show,
    dismiss,
    tap() {
      // Read first, because `dismiss` empties `notice`.
      const payload = notice.value?.payload
      dismiss()
      if (payload) void open(payload)
    },
  }
}
