/*
 * Checks the wording helpers, then the mounted drawer: which materials it shows, when it reads
 * them, and which buttons it offers for an order or a group. The drawers are attached to the
 * document's body, and `shown` and `button` search all of it, so each must be unmounted before the
 * next test. Language, user and empty server answers are set anew before each test; single tests
 * then override what they need.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import type { WorkOrder } from '@/types'
import * as api from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { checklist, materialTitle, statusTag } from './words'
import WorkOrderDrawer from './WorkOrderDrawer.vue'

vi.mock('@/utils/api', () => ({ getSpareParts: vi.fn(), getWorkOrderMaterials: vi.fn() }))
enableAutoUnmount(afterEach)

const order = (fields: Partial<WorkOrder> = {}): WorkOrder => ({ work_order_id: 'W-1', ...fields })
/**
 * A group is no `WorkOrder` but wraps several, which is why `open` takes anything and casts it.
 */
const groupOf = (...work_orders: WorkOrder[]) => ({ isGroup: true, hierarchy_group_id: 'G-1', work_orders })
const open = (workOrder: unknown, props = {}) =>
  mount(WorkOrderDrawer, {
    props: { visible: true, canStart: true, workOrder: workOrder as WorkOrder, ...props },
    attachTo: document.body,
  })
const shown = () => document.body.textContent
const button = (text: string) =>
  [...document.querySelectorAll('button')].find((found) => found.textContent.includes(text))

beforeEach(async () => {
  await setLocale('en')
  // The signed-in user, against whom `created_by` is compared in the approval tests below.
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  vi.mocked(api.getSpareParts).mockResolvedValue([])
  vi.mocked(api.getWorkOrderMaterials).mockResolvedValue([])
})

// "Belt " and "belt" differ only in case and spaces, so the code stands alone, as sent. A draft
// shows as pending submission while the order is open, but not once it is done. An unknown status
// is shown as it came.
it('names a part once, an order by its status, and its checklist by whichever count it has', () => {
  const titles = [
    ['6308', 'Bearing'],
    ['Belt ', 'belt'],
    ['', 'Belt'],
    ['6308', ''],
    ['', ''],
  ].map(([part_code, part_name]) => materialTitle({ part_code, part_name }))
  expect(titles).toEqual(['6308 | Bearing', 'Belt ', 'Belt', '6308', '-'])
  // The second argument is the spare part, which lends code and name to a material that has just
  // an id.
  expect(materialTitle({ part_id: 'P' }, { part_number: '6308', name: 'Bearing' })).toBe('6308 | Bearing')
  const tags = [
    { status: 'to_do', draft_completed: true },
    { status: 'DONE', draft_completed: true },
    { status: '' },
    { status: 'Parked' },
  ].map((fields) => statusTag(order(fields)).text)
  expect(tags).toEqual(['Pending Submit', 'Completed', 'Pending', 'Parked'])
  expect(checklist(order({ total_items: 8, checked_count: 3 }))).toEqual({ done: 3, total: 8 })
  // Without counts the length of the list is the total, and nothing counts as done.
  expect(checklist(order({ inspection_items: [1, 2] }))).toEqual({ done: 0, total: 2 })
})

it('shows what is booked on a group and what still waits, whatever fails', async () => {
  vi.mocked(api.getWorkOrderMaterials).mockImplementation(async (id) => {
    // One order's failure must not take the materials of the other from the screen.
    if (id === 'W-2') throw new Error('no')
    return [{ id: 'M-1', part_code: '6308', quantity: 2 }]
  })
  // With the spare parts missing as well, the names have to come from the materials themselves.
  vi.mocked(api.getSpareParts).mockRejectedValue(new Error('no'))
  // The quantity is read from the queued body, the name and the order from the details beside it.
  const queue = (workOrderId: string, partName: string) =>
    OfflineStorage.addOfflineRequest('/x', 'POST', {}, '{"quantity":4}', {
      type: 'material',
      workOrderId,
      partName,
    })
  await queue('W-2', 'Door shoe')
  // This order isn't in the group, so its queued material must stay out.
  await queue('W-9', 'Elsewhere')
  open(groupOf(order(), order({ work_order_id: 'W-2' })))
  await vi.waitFor(() => expect(shown()).toContain('6308× 2'))
  await vi.waitFor(() => expect(shown()).toMatch(/Door shoeOffline× 4/))
  expect(shown()).not.toContain('Elsewhere')
})

it('keeps the materials of the group shown last, and reads them again for another object only', async () => {
  let answerFirst = (_: unknown[]) => {}
  const read = vi.mocked(api.getWorkOrderMaterials)
  // The first read is left hanging; its resolver is kept so that the answer can be given later,
  // out of order.
  read.mockImplementationOnce(() => new Promise((resolve) => (answerFirst = resolve as never)))
  read.mockResolvedValue([{ id: 'M-2', part_code: 'NEW' }])
  const drawer = open(groupOf(order()))
  // Equal in content but another object, which is what makes the drawer read again.
  const second = groupOf(order())
  await drawer.setProps({ workOrder: second })
  await flushPromises()
  // This answer belongs to the group shown before and comes too late; it must not replace the
  // newer one.
  answerFirst([{ id: 'M-1', part_code: 'OLD' }])
  await vi.waitFor(() => expect(shown()).toContain('NEW'))
  expect(shown()).not.toContain('OLD')
  read.mockClear()
  // Another prop changes while the order object stays the same, so nothing is read. The copy below
  // has the same content and is read once.
  await drawer.setProps({ canStart: false })
  expect(read).not.toHaveBeenCalled()
  await drawer.setProps({ workOrder: { ...second } })
  expect(read).toHaveBeenCalledOnce()
})

it('reads the materials of a group together with the group, as far as its card knows the orders', async () => {
  const read = vi.mocked(api.getWorkOrderMaterials).mockClear()
  const card = groupOf(order({ work_order_id: 'W-5' }))
  const drawer = open(card, { loading: true })
  // Nothing is awaited before this: the read starts with mounting, while the group itself is still
  // loading.
  expect(read.mock.calls).toEqual([['W-5']])
  const whole = groupOf(...card.work_orders, order({ work_order_id: 'W-6' }))
  await drawer.setProps({ workOrder: whole, loading: false })
  // When the whole group arrives, just the order that the card lacked is read; W-5 isn't asked for
  // twice.
  await vi.waitFor(() => expect(read.mock.calls).toEqual([['W-5'], ['W-6']]))
  await drawer.setProps({ workOrder: { ...whole } })
  // Once loaded, a new object means a fresh read of both orders: 2 + 2 = 4 calls.
  await vi.waitFor(() => expect(read).toHaveBeenCalledTimes(4))
})

// The last column is the one button expected, or null: for a user who didn't submit the group, and
// for a rejected one.
it.each([
  ['pending', 'U-1', 'Revoke Approval'],
  ['cancelled', 'U-1', 'Resubmit'],
  ['returned_to_submitter', 'U-1', 'Resubmit'],
  ['pending', 'U-2', null],
  ['rejected', 'U-1', null],
])(
  'offers a group of status %s by %s to its submitter only',
  async (approval_status, created_by, offered) => {
    open(groupOf(order({ approval_status, created_by }), order({ work_order_id: 'W-2' })))
    expect(button('Approval Detail')).toBeDefined()
    // Keeps the labels for which a button is found, so an unexpected second one fails the test
    // too.
    const own = ['Revoke Approval', 'Resubmit'].filter(button)
    expect(own).toEqual(offered ? [offered] : [])
    expect(Boolean(button('Add Materials'))).toBe(approval_status !== 'rejected')
  },
)

it.each(['pending', 'cancelled', 'returned_to_submitter'])(
  'leads from an order of a group to the approval of the group, and does nothing about it: %s',
  (approval_status) => {
    // The user is the submitter here, yet gets only the way to the details, because the order
    // belongs to a group.
    open(order({ approval_status, created_by: 'U-1', hierarchy_group_id: 'G-1', isGroup: false }))
    expect(['Approval Detail', 'Revoke Approval', 'Resubmit'].filter(button)).toEqual(['Approval Detail'])
  },
)

it('says on its start button what will happen, and nothing can be pressed while it waits for approval', async () => {
  // The type decides the word on the button: this one gives "Inspect".
  const inspection = order({ type: '日常点检' })
  const drawer = open(inspection)
  button('Inspect')!.click()
  expect(drawer.emitted('start-process')).toHaveLength(1)
  // The language changes under a mounted drawer, whose labels have to follow without a new mount.
  await setLocale('ja')
  await flushPromises()
  expect([button('詳細'), button('点検')]).not.toContain(undefined)
  await drawer.setProps({ canStart: false })
  // The same button stays, but disabled and with the reason as its label; while loading, the whole
  // footer is gone.
  expect(button('承認待ち')!.disabled).toBe(true)
  await drawer.setProps({ loading: true })
  expect(document.querySelector('footer')).toBeNull()
})
