/*
 * Checks useNotifications against a faked server, above all where replies come late or get lost,
 * and then how NotificationCard shows what the list holds. Each list runs in an effectScope of its
 * own, since no component is there to own it. The replies are queued one by one, so the order of
 * the calls in a test matters.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { shownToast } from '@/platform/messages/toast'
import { apiRequest, getNotifications } from '@/utils/api'
import { setLocale, translate } from '@/utils/i18n'
import { RequestError } from '@/utils/server/request-error'
import { useNotifications } from './list'
import NotificationCard from './NotificationCard.vue'

vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
  getNotifications: vi.fn(),
  markNotificationRead: vi.fn(),
}))

beforeEach(() => setLocale('zh-CN'))

it('keeps what was read as read, whatever an older reply says', async () => {
  const reply = { items: ['N-1', 'N-2'].map((id) => ({ id, is_read: false })), total: 2 }
  vi.mocked(getNotifications).mockResolvedValueOnce(reply as never)
  const { list, read, readAll } = effectScope().run(useNotifications)!
  await list.load()
  const unread = () => list.rows.value.filter(({ is_read }) => !is_read).map(({ id }) => id)

  for (const [act, left] of [
    [() => read(list.rows.value[0]!), ['N-2']],
    [readAll, []],
  ] as const) {
    // The promise puts its resolve in here at once, so the test decides when the reply arrives.
    let answer = (_: unknown) => {}
    vi.mocked(getNotifications).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)) as never)
    // This asks before anything is marked, so its reply is the older one: it still says unread for
    // both. After the first round only N-2 may be unread, after the second none.
    const renewing = list.renew()
    await act()
    answer(reply)
    await renewing
    expect(unread()).toEqual(left)
  }
  // This reply was asked for after the marking, so it is believed, even where it says unread
  // again.
  vi.mocked(getNotifications).mockResolvedValueOnce(reply as never)
  await list.renew()
  expect(unread()).toEqual(['N-1', 'N-2'])
})

it.each([
  ['had arrived', true, 'markedAllRead'],
  ['had not', false, 'loadFailed'],
])('says whether "all read" %s when its answer got lost', async (_, is_read, told) => {
  // The second notice was read from the start and proves nothing; only the first can show whether
  // the request had arrived.
  const reply = (...read: boolean[]) => ({ items: read.map((one, id) => ({ id, is_read: one })), total: 2 })
  vi.mocked(getNotifications).mockResolvedValueOnce(reply(false, true) as never)
  const { list, readAll } = effectScope().run(useNotifications)!
  await list.load()
  // An error without a status leaves open whether the server did it, so the list is asked once
  // more, with the reply queued next.
  vi.mocked(apiRequest).mockRejectedValueOnce(new RequestError(''))
  vi.mocked(getNotifications).mockResolvedValueOnce(reply(is_read, true) as never)
  await readAll()
  expect(shownToast.value?.text).toBe(translate(`notification.${told}`))
  expect(list.rows.value[0]!.is_read).toBe(is_read)
})

it('speaks one language, also when another one was chosen since it was read', async () => {
  // The title comes from the server in Chinese, so the card can't pass it on as it is once the
  // language is English.
  const items = [{ id: 'N-1', business_type: 'approval_approved', title: '审批通过：HT-03', body: '' }]
  vi.mocked(getNotifications).mockResolvedValueOnce({ items, total: 1 } as never)
  const { list } = effectScope().run(useNotifications)!
  await list.load()
  await setLocale('en')
  const card = mount(NotificationCard, { props: { notification: list.rows.value[0]! } })
  expect(card.get('strong').text()).not.toMatch(/\p{Script=Han}/u)
})

it.each(['a', '1', 'A', '「', '('])('shows a notice that is one long word of "%s" at once', (sign) => {
  // The length makes slow matching show: work that grows with its square would take 40 billion
  // steps.
  const word = sign.repeat(200_000)
  const from = performance.now()
  const notification = { id: 'N-1', business_type: 'work_order_batch_assigned', title: word, body: word }
  mount(NotificationCard, { props: { notification } }).unmount()
  // It took a minute.
  expect(performance.now() - from).toBeLessThan(5000)
})
