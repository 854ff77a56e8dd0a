/*
 * Checks first how a notice is sorted into a subject and then where a tap on it leads. The sorting
 * tests run on plain tables. The tapping tests call openNotice with the lookups and the page
 * changes replaced by mocks, and read the route from the recorded calls. Storage and the bus are
 * used directly, because a target for the notification center travels through them.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import * as bus from '@/platform/bus'
import * as pages from '@/platform/screens/pages'
import { loadingText } from '@/platform/messages/loading'
import * as store from '@/platform/storage/store'
import { mountScreen } from '@/platform/test-screen'
import { openNotificationsWithTarget } from './hand-over'
import { openNotice } from './open-notice'
import { groupedWorkOrderTarget, isDispatchNotice, noticeCategory, subjectOf, type Notice } from './subject'

/**
 * vi.mock is lifted above the imports, so the functions its factories hand out must be hoisted as
 * well. Unless a test says otherwise, each lookup of a record answers R-7.
 */
const resolveRecordId = vi.hoisted(() => vi.fn(async () => 'R-7'))
const findGroup = vi.hoisted(() => vi.fn())
vi.mock('@/composables/approvals/approvals', () => ({ resolveRecordId }))
vi.mock('@/records/orders', () => ({ findGroup }))
// The remaining exports stay as they are; only reading the top screen and changing screens are
// replaced.
vi.mock('@/platform/screens/pages', async (original) => ({
  ...(await original<object>()),
  top: vi.fn(() => 'index'),
  push: vi.fn(async () => {}),
  replaceAll: vi.fn(async () => {}),
}))

beforeEach(() => {
  // Forgets the recorded calls but keeps the implementations, so top still answers "index" in the
  // next test.
  vi.clearAllMocks()
  store.remove('kalvio_pending_notification_target', 'kalvio_pending_grouped_workorder_target')
})

describe('what a notice is about', () => {
  // An approval keeps its subject even when it names a group. Ids are trimmed, and an encoded
  // address is decoded before its parameter is read in any case: Group_ID%3DHG-3 gives HG-3. WO-1
  // is no group, so nothing is found.
  it.each([
    [{ category: 'approval', hierarchy_group_id: 'HG-1' }, undefined],
    [{ businessType: 'Dispatch_new', business_id: 'BD-7' }, 'BD-7'],
    [{ category: 'work_order', body_params: { group_id: ' HG-2 ' } }, 'HG-2'],
    [{ category: 'work_order', action_url: '/x?group=HG-1&x=2' }, 'HG-1'],
    [{ category: 'work_order', action_url: '%2Fx%3FGroup_ID%3DHG-3%26x' }, 'HG-3'],
    [{ category: 'work_order', business_id: 'WO-1' }, undefined],
    ['text', undefined],
  ])('the group in %j', (notice, id) => expect(groupedWorkOrderTarget(notice)?.hierarchy_group_id).toBe(id))

  // The first two rows differ only in the address: a group there turns the engineer's order into a
  // matter of dispatching. The category follows the business type before the tag, as
  // cert_expiry_soon shows, being an alert although tagged "system".
  it.each<[Notice, boolean, string]>([
    [{ business_type: 'work_order_assign', business_id: 'WO-1' }, false, 'dispatch'],
    [
      { business_type: 'work_order_assign', business_id: 'WO-1', action_url: '/x?group=HG-1' },
      true,
      'dispatch',
    ],
    [{ business_type: 'work_order_created', action_url: '/dispatch' }, true, 'dispatch'],
    [{ business_type: 'cert_expiry_soon', category: 'system' }, false, 'alert'],
    [{ category: 'work_order' }, false, 'work_order'],
    [{}, false, ''],
  ])('%o belongs to dispatching: %s, and is of the category %s', (notice, dispatch, category) =>
    expect([isDispatchNotice(notice), noticeCategory(notice)]).toEqual([dispatch, category]),
  )

  // Each row gives the subject twice, by default and with exact. Upper-case DISPATCH_CREATED and a
  // bare work_order tag are understood only by default; to the letter both become "other".
  it.each<[Notice, string, string]>([
    // As it was delivered: the tag says "dispatch", and yet it is the engineer's order.
    [
      { business_type: 'work_order_assigned', business_id: 'WO-1', category: 'dispatch' },
      'order WO-1',
      'order WO-1',
    ],
    [
      { category: 'dispatch', action_url: '/x?quick-assign' },
      'dispatch quick-assign',
      'dispatch quick-assign',
    ],
    [{ business_type: 'DISPATCH_CREATED' }, 'dispatch dispatch-mgmt', 'other '],
    [{ business_type: 'work_order_done', business_id: 'X' }, 'orders ', 'orders '],
    [{ category: 'work_order' }, 'orders ', 'other '],
    [{ business_type: 'warranty_soon', business_id: 'EQ-1' }, 'equipment EQ-1', 'equipment EQ-1'],
    [{ business_type: 'sensor_alert' }, 'other ', 'other '],
    [{ business_type: 'training_due', category: 'system' }, 'training ', 'training '],
    [{ category: 'system' }, 'other ', 'other '],
  ])('%o is %s; to the letter %s', (notice, any, exact) => {
    // A subject without a name leaves a trailing space, which is why the tables expect "orders "
    // and "other ".
    const told = ({ kind, named }: ReturnType<typeof subjectOf>) => `${kind} ${named ?? ''}`
    expect([told(subjectOf(notice)), told(subjectOf(notice, { exact: true }))]).toEqual([any, exact])
  })
})

describe('a tapped notice', () => {
  const tab = '/pages/index/index'

  // R-1 is used directly, WO-1 is looked up and becomes R-7, and PR-1 is passed on unchanged since
  // it is neither an order nor a group. The notice without any id replaces the screens with the
  // list.
  it('opens an approval by its record, by what is to be approved, or the list of approvals', async () => {
    await openNotice({ business_type: 'approval_submit', approval_id: 'R-1', business_id: 'WO-1' }, { tab })
    await openNotice({ business_type: 'approval_submit', business_id: 'WO-1' }, { tab })
    await openNotice({ business_type: 'approval_submit', business_id: 'PR-1' }, { tab })
    await openNotice({ category: 'approval' }, { tab })
    expect(vi.mocked(pages.push).mock.calls).toEqual(
      ['R-1', 'R-7', 'PR-1'].map((id) => ['approval-detail', { id }]),
    )
    expect(pages.replaceAll).toHaveBeenCalledExactlyOnceWith('approval')
  })

  it('says that it looks an approval up, and leads nobody on who has left', async () => {
    const screen = mountScreen({ render: () => null }, 'index')
    let found!: (id: string) => void
    // The lookup stays pending until found is called, which leaves time to close the screen in
    // between.
    resolveRecordId.mockReturnValueOnce(new Promise((resolve) => (found = resolve)))
    // Not awaited yet: the loading text can be seen only while the lookup is running.
    const opened = openNotice({ business_type: 'approval_submit', business_id: 'WO-1' }, { tab })
    expect(loadingText.value).not.toBeNull()
    screen.close()
    found('R-1')
    await expect(opened).rejects.toMatchObject({ kind: 'cancelled' })
    expect([loadingText.value, vi.mocked(pages.push).mock.calls]).toEqual([null, []])
  })

  it('hands an alert to the notification center, and a group to the workbench', async () => {
    await openNotice({ id: 'N-1', business_type: 'sensor_alert', business_id: 'S-1' }, { tab })
    expect(pages.push).toHaveBeenCalledExactlyOnceWith('notifications')
    expect(store.get('kalvio_pending_notification_target')).toMatchObject({ id: 'N-1', business_id: 'S-1' })
    // The prefix HG- makes this a group although the tag says work_order, so it takes the place of
    // the screens instead of being pushed on top.
    await openNotice({ category: 'work_order', business_id: 'HG-1' }, { tab })
    expect(pages.replaceAll).toHaveBeenCalledExactlyOnceWith('workbench')
  })

  it('leads nowhere when it says nothing of itself', async () => {
    await openNotice({ title: 'Wrong account' }, { tab })
    expect([pages.push, pages.replaceAll].flatMap((way) => vi.mocked(way).mock.calls)).toEqual([])
  })

  it('shows a group in place, unless it is of a dispatch that nobody has accepted', async () => {
    const group = vi.fn()
    const dispatch = vi.fn()
    const tapped = { category: 'dispatch', business_id: 'BD-1' }
    // A failed lookup proves nothing, so the first tap still opens the group. Only the null of the
    // second says that the group is in no list, and that tap goes to dispatching.
    findGroup.mockRejectedValueOnce(new Error('no network')).mockResolvedValueOnce(null)
    await openNotice(tapped, { tab, here: { group, dispatch } })
    expect([group.mock.calls.length, dispatch.mock.calls.length]).toEqual([1, 0])
    await openNotice(tapped, { tab, here: { group, dispatch } })
    expect([group.mock.calls.length, dispatch.mock.calls.length]).toEqual([1, 1])
  })

  it('reaches the notification center, open or not', async () => {
    const heard = vi.fn()
    const stop = bus.on('pending-notification-target', heard)
    vi.mocked(pages.top).mockReturnValueOnce('notifications')
    // False means that no screen had to be opened: the center is already on top and hears of the
    // target over the bus.
    expect(openNotificationsWithTarget({ id: 'N1' })).toBe(false)
    expect(heard).toHaveBeenCalledOnce()
    stop()
    vi.mocked(pages.push).mockRejectedValueOnce(new Error('no script'))
    expect(openNotificationsWithTarget({ id: 'N2' })).toBe(true)
    // The first push fails, and a second attempt follows. It must be a push again, since replacing
    // the screens would discard what lies below.
    await vi.waitFor(() => expect(pages.push).toHaveBeenCalledTimes(2))
    // A form may wait below.
    expect(pages.replaceAll).not.toHaveBeenCalled()
    // The target outlasts the failed push, so the center can still find it once it opens.
    expect(store.get('kalvio_pending_notification_target')).toMatchObject({ id: 'N2' })
  })
})
