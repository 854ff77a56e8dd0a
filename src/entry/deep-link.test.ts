/*
 * Checks how a link is parsed into a target and what `handleDeepLink` then does with it. The
 * toast, `push` and `apiRequest` are mocked, so a test signs its user in through the store and
 * reads the outcome from the mocks and from `deepLinkTarget`. A link that is done with leaves null
 * there, one that has to wait leaves its target. Nothing resets that ref between tests: the next
 * handled link overwrites it.
 */
import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import * as bus from '@/platform/bus'
import { loadingText } from '@/platform/messages/loading'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { toast } from '@/platform/messages/toast'
import { deepLinkTarget, handleDeepLink, parseDeepLink } from './deep-link'
import { setLocale } from '@/utils/i18n'
import { apiRequest } from '@/utils/server/request'
import { RequestError } from '@/utils/server/request-error'

vi.mock('@/platform/messages/toast', () => ({ toast: vi.fn() }))
vi.mock('@/platform/screens/pages', async (original) => ({
  ...(await original<object>()),
  push: vi.fn(async () => {}),
}))
vi.mock('@/utils/server/request', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
}))

beforeAll(async () => void (await setLocale('zh-CN')))

const plain = (businessType: string, businessId: string, targetUser = '') => ({
  businessType,
  businessId,
  targetUser,
})
const landing = (id: string) => ({ ...plain('notification_landing', id), notifLandingId: id })

// In the second row `note` has no equals sign and is skipped, the later `id` replaces the first,
// and the last path segment gives the type. `%E4%B` is cut short, so decoding throws and the
// result is null. A `+` stays a plus, as `decodeURIComponent` leaves it alone. A landing segment
// wins over `id=1`, but only with a `NOTIF-` id behind it.
test.each([
  ['kalvio://approval?id=AP%2F1&target_user=li+na', plain('approval', 'AP/1', 'li+na')],
  ['kalvio://approval/detail?note&id=1&id=2', plain('detail', '2')],
  ['kalvio://work_order', null],
  ['kalvio://work_order?id=%E4%B', null],
  ['kalvio://landing/NOTIF-7', landing('NOTIF-7')],
  ['https://any.example/app/open/landing/NOTIF-7?id=1', landing('NOTIF-7')],
  ['https://any.example/app/open/landing/7', null],
  ['', null],
])('the target of %s', (link, target) => expect(parseDeepLink(link)).toEqual(target))

const mismatch = vi.fn()
// Registered once for all tests: clearing the mocks empties the recorded calls but leaves the
// listener on the bus.
bus.on('deeplink-account-mismatch', mismatch)

beforeEach(() => {
  vi.clearAllMocks()
  store.set('kalvio_token', 'T')
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1', username: 'li' }))
})

// `detail` has no branch of its own: whatever isn't `approval` opens the work order screen.
test.each([
  [plain('approval', 'AP/1', 'li'), 'approval-detail'],
  [plain('detail', 'WO-1'), 'workorder-detail'],
])('%o opens %s and is done with', async (target, screen) => {
  await handleDeepLink(target)
  expect(pages.push).toHaveBeenCalledExactlyOnceWith(screen, { id: target.businessId })
  expect(deepLinkTarget.value).toBeNull()
})

test('a link for somebody else, or for nobody yet, waits for the next sign-in', async () => {
  const target = plain('approval', 'AP-1', 'wang')
  await handleDeepLink(target)
  expect(mismatch).toHaveBeenCalledExactlyOnceWith({ targetUser: 'wang', currentUser: 'li' })
  // Without a token the target is kept, and the handler returns before it compares any users.
  store.remove('kalvio_token')
  store.remove('kalvio_user')
  await handleDeepLink(target)
  expect(pages.push).not.toHaveBeenCalled()
  // `toBe` can hold because a `shallowRef` gives back the object itself, not a proxy.
  expect(deepLinkTarget.value).toBe(target)
})

describe('a landing link', () => {
  const target = landing('NOTIF-7')

  test('hands the notification to the notification center', async () => {
    // The reply is wrapped in `data` and uses the alternative names: `message` ends up as `body`,
    // `group_id` as `hierarchy_group_id`. It has no id, so the link's own is used.
    vi.mocked(apiRequest).mockResolvedValue({
      data: {
        business_type: 'approval_submit',
        business_id: 'AP-1',
        message: 'Please look',
        group_id: 'HG-1',
      },
    })
    await handleDeepLink(target)
    expect(apiRequest).toHaveBeenCalledWith('/api/v1/notifications/landing/NOTIF-7')
    expect(pages.push).toHaveBeenCalledExactlyOnceWith('notifications')
    expect(store.get('kalvio_pending_notification_target')).toMatchObject({
      id: 'NOTIF-7',
      body: 'Please look',
      hierarchy_group_id: 'HG-1',
      title_key: 'notification.approval.submitted.title',
    })
  })

  test('opens a notification that names no record, and none that says nothing at all', async () => {
    vi.mocked(apiRequest).mockResolvedValue({ business_type: 'inventory_alert' })
    await handleDeepLink(target)
    expect(pages.push).toHaveBeenCalledExactlyOnceWith('notifications')
    vi.mocked(apiRequest).mockResolvedValue({ title: '?' })
    await handleDeepLink(target)
    // Still the one call from the first half: the second reply led only to the toast.
    expect(pages.push).toHaveBeenCalledTimes(1)
    expect(toast).toHaveBeenCalledExactlyOnceWith('通知内容无法识别')
  })

  // The last column is what stays pending: a 401 is passed over in silence and keeps the link for
  // the next sign-in.
  test.each([
    [new RequestError('gone', 404), '该通知不存在或已过期', null],
    [new RequestError('请求超时'), '无法打开该通知: 请求超时', null],
    [new RequestError('signed out', 401), undefined, target],
  ])('after %o says %s', async (error, said, left) => {
    vi.mocked(apiRequest).mockRejectedValue(error)
    await handleDeepLink(target)
    expect(vi.mocked(toast).mock.calls[0]?.[0]).toBe(said)
    expect(deepLinkTarget.value).toBe(left)
  })

  test('says that it is being looked up, and leads nobody away from what they have begun since', async () => {
    vi.useFakeTimers()
    let answer: (reply: unknown) => void = () => {}
    vi.mocked(apiRequest).mockReturnValue(new Promise((resolve) => (answer = resolve)))
    const handled = handleDeepLink(target)
    expect(loadingText.value).toBe('加载中...')
    await vi.advanceTimersByTimeAsync(8000)
    await handled
    answer({ business_type: 'approval_submit', business_id: 'AP-1' })
    // Advancing by 0 lets the callbacks of the late answer run, so a `push` caused by it would be
    // seen below.
    await vi.advanceTimersByTimeAsync(0)
    vi.useRealTimers()
    expect([loadingText.value, deepLinkTarget.value]).toEqual([null, null])
    expect(vi.mocked(toast).mock.calls[0]?.[0]).toBe('无法打开该通知: 请求超时，请稍后重试')
    expect(pages.push).not.toHaveBeenCalled()
  })

  test.each([
    ['a newer link has come', () => void handleDeepLink(plain('approval', 'AP-2'))],
    ['the user has signed out', () => store.remove('kalvio_token')],
  ])('opens nothing when %s before the answer', async (_case, happens) => {
    let answer: (reply: unknown) => void = () => {}
    vi.mocked(apiRequest).mockReturnValue(new Promise((resolve) => (answer = resolve)))
    const handled = handleDeepLink(target)
    // Both cases take effect before the answer: a newer link replaces the pending target
    // synchronously, ahead of its first await.
    happens()
    answer({ business_type: 'approval_submit', business_id: 'AP-1' })
    await handled
    // The newer link still opens its own record, so only the push to `notifications` is ruled out.
    expect(pages.push).not.toHaveBeenCalledWith('notifications')
  })
})
