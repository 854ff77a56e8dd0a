/** The number on the bell, one for all headers. Asked for regularly as long as any of them lives. */
import { onScopeDispose, readonly, ref } from 'vue'
import * as bus from '@/platform/bus'
import { inForeground, onShow } from '@/platform/screens/lifecycle'
import { drawn } from '@/platform/screens/pages'
import { getUnreadNotificationCount } from '@/utils/api'
import { MobileAuth } from '@/utils/mobile-auth'

const askEveryMs = 30_000

const count = ref(0)
let headers = 0
let timer: ReturnType<typeof setInterval> | undefined
let asked = 0
let isAsking = false

/** Also asked for when something was read. */
export async function loadNotifUnreadCount(): Promise<void> {
  const number = ++asked
  if (!MobileAuth.getToken()) {
    count.value = 0
    return
  }
  isAsking = true
  const reply = await getUnreadNotificationCount().catch(() => null)
  // A later question, or what a screen told meanwhile, knows better. A failure leaves the number as it was.
  if (number !== asked) return
  isAsking = false
  if (reply) count.value = Number(reply.count) || 0
}

onShow(() => headers && void loadNotifUnreadCount())
bus.on('notification-count-changed', (told) => {
  asked += 1
  count.value = told === -1 ? count.value + 1 : told
  // One more than a number that was still on its way.
  if (told === -1 && isAsking) void loadNotifUnreadCount()
  else isAsking = false
})
// The number of another user or tenant is none of this one's business.
for (const event of ['ws-auth-changed', 'tenant-changed'] as const) {
  bus.on(event, () => {
    count.value = 0
    if (headers) void loadNotifUnreadCount()
  })
}

export function useUnreadCount() {
  headers += 1
  // The screen that opens with its header doesn't wait for the question.
  void drawn().then(() => (headers ? loadNotifUnreadCount() : undefined))
  // In the background nobody looks at it.
  timer ??= setInterval(() => inForeground() && void loadNotifUnreadCount(), askEveryMs)
  onScopeDispose(() => {
    headers -= 1
    if (headers) return
    clearInterval(timer)
    timer = undefined
  })
  return readonly(count)
}
