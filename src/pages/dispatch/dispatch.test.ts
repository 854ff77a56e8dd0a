import { flushPromises } from '@vue/test-utils'
import { beforeEach, describe, expect, it, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import { mountScreen } from '@/platform/test-screen'
import { shownToast } from '@/platform/messages/toast'
import type { WorkOrder } from '@/types'
import {
  apiRequest,
  getAssigneeOptions,
  getGroupWorkOrders,
  getPendingCrossTenantDispatches,
  getWorkOrder,
  getWorkOrders,
} from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { useAssigning, useChoice, useUnassigned, type Choice } from './assign'
import { countIn, isAnswered, useIncoming, type Dispatch } from './incoming'
import { useStaff } from './people'
import { isBlocking, isLacking } from './qualification'
import { assigneeParams, departmentName, foldUnassigned, type UnassignedItem } from './unassigned'

vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
  getAssigneeOptions: vi.fn(),
  getGroupWorkOrders: vi.fn(),
  getPendingCrossTenantDispatches: vi.fn(),
  getWorkOrder: vi.fn(),
  getWorkOrders: vi.fn(),
}))

beforeEach(() => vi.clearAllMocks())

const order = (id: string, fields: object = {}): WorkOrder => ({ work_order_id: id, ...fields })

describe('waiting work', () => {
  const rows = [
    order('1', { created_at: '2026-03-01T08:00:00Z' }),
    order('2', {
      hierarchy_group_id: 'HG',
      hierarchy_root_equipment_id: 'EQ-root',
      equipment_id: 'EQ-part',
      department_name: 'Parts',
      priority: '低',
      created_at: '2026-03-01T07:00:00Z',
    }),
    order('3', {
      hierarchy_group_id: 'HG',
      hierarchy_root_equipment_id: 'EQ-root',
      equipment_id: 'EQ-root',
      department_id: 'D-1',
      department_name: 'Cranes',
      scheduled_start: '2026-03-04T08:00:00Z',
      priority: '高',
      created_at: '2026-03-01T08:00:00Z',
    }),
    order('4'),
  ]
  const folded = foldUnassigned(rows)

  it('stands newest first, the orders of a group together', () => {
    expect(folded.map(({ item_key }) => item_key)).toEqual(['group:HG', 'single:1', 'single:4'])
    expect(folded[0]).toMatchObject({ work_order_count: 2, priority: '高', equipment_id: 'EQ-root' })
  })

  it('goes by the department and the time of the root equipment', () => {
    expect(departmentName(folded[0]!)).toBe('Cranes')
    expect(assigneeParams(folded[0]!)).toEqual({
      department_id: 'D-1',
      equipment_id: 'EQ-root',
      at_datetime: '2026-03-04T08:00:00Z',
    })
    expect(departmentName(folded[2]!)).toBe('-')
  })

  it('goes by the root also when its own order has been given away, and a single order by itself', () => {
    const part = {
      equipment_id: 'EQ-part',
      department_id: 'D-2',
      department_name: 'Parts',
      root_equipment_id: 'EQ-root',
    }
    const root = { root_work_order_department_id: 'D-1', root_work_order_department_name: 'Cranes' }
    const [group, single] = foldUnassigned([
      order('5', { ...part, ...root, hierarchy_group_id: 'HG' }),
      order('6', part),
    ]) as [UnassignedItem, UnassignedItem]
    expect([departmentName(group), departmentName(single)]).toEqual(['Cranes', 'Parts'])
    expect(assigneeParams(group)).toMatchObject({ department_id: 'D-1', equipment_id: 'EQ-root' })
    expect(assigneeParams(single)).toMatchObject({ department_id: 'D-2', equipment_id: 'EQ-part' })
  })
})

test('all work that waits can be reached, and a group shows when all of it is there', async () => {
  await setLocale('zh-CN')
  const made = (id: string, minute: number, hierarchy_group_id?: string) =>
    order(id, { created_at: `2026-03-01T08:0${minute}:00Z`, hierarchy_group_id })
  // The server makes several groups at a time.
  const pages = [
    [made('1', 3, 'HG-1'), made('2', 2), made('3', 1, 'HG-2'), made('4', 1, 'HG-3')],
    [made('5', 1, 'HG-2'), made('6', 0)],
  ]
  vi.mocked(getWorkOrders).mockImplementation(async ({ page = 1 } = {}) => ({
    rows: pages[page - 1]!,
    more: page === 1,
  }))
  const list = effectScope().run(useUnassigned)!
  const shown = () => list.items.value.map((item) => [item.item_key, item.work_order_count])
  await list.load()
  expect(shown()).toEqual([
    ['group:HG-1', 1],
    ['single:2', undefined],
  ])
  vi.mocked(getWorkOrders).mockRejectedValueOnce(new Error('offline'))
  await list.more()
  expect(shownToast.value?.text).toBe('加载工单列表失败')
  await list.more()
  expect(shown().slice(2)).toEqual([
    ['group:HG-2', 2],
    ['group:HG-3', 1],
    ['single:6', undefined],
  ])
})

test('a grouped dispatch counts as many as it holds, in each state', () => {
  const group: Dispatch = { is_hierarchy: true, status_summary: { pending: 2, accepted: 1 } }
  expect((['pending', 'accepted', 'rejected'] as const).map((state) => countIn(group, state))).toEqual([
    2, 1, 0,
  ])
  expect(countIn({ dispatch_status: 'accepted' }, 'accepted')).toBe(1)
})

test('an answer has arrived when what waited stands as asked, not when a colleague has answered otherwise', () => {
  const state = (pending: number, accepted: number, rejected: number): Dispatch => ({
    is_hierarchy: true,
    status_summary: { pending, accepted, rejected },
  })
  expect(isAnswered(state(2, 0, 1), state(0, 0, 3), 'reject')).toBe(true)
  expect(isAnswered(state(2, 0, 1), state(0, 2, 1), 'reject')).toBe(false)
  expect(isAnswered({ dispatch_status: 'pending' }, { dispatch_status: 'rejected' }, 'accept')).toBe(false)
  expect(isAnswered(state(0, 2, 1), undefined, 'return')).toBe(true)
})

test.each([
  [{ qualified: false, enforcement: 'block' }, true, true],
  [{ qualified: false, enforcement: 'warn' }, true, false],
  [{ enabled: false, qualified: false, enforcement: 'block' }, false, false],
  [{ qualified: true, enforcement: 'block' }, false, false],
  [null, false, false],
])('%o lacks something: %s, blocks: %s', (found, lacks, blocks) => {
  expect([isLacking(found), isBlocking(found)]).toEqual([lacks, blocks])
})

test('the orders of a group that wait for an answer stay when the accepted ones are returned', async () => {
  vi.mocked(getPendingCrossTenantDispatches).mockRejectedValue(new Error('no network'))
  vi.mocked(apiRequest).mockResolvedValueOnce(null)
  const incoming = effectScope().run(useIncoming)!
  const group = { batch_dispatch_id: 'BD-1', is_hierarchy: true, status_summary: { pending: 2, accepted: 1 } }
  incoming.list.set([group])
  const asked = incoming.answer(group, 'return')
  openQuestion.value!.text.value = '人手不足'
  await openQuestion.value!.answer(true)
  await asked
  expect(incoming.counts.value).toEqual([2, 0, 0])
})

test('a dispatch takes no other answer while the first is on its way and its question is put aside', async () => {
  vi.mocked(getPendingCrossTenantDispatches).mockResolvedValue([])
  let arrive!: (reply: null) => void
  vi.mocked(apiRequest).mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
  const incoming = effectScope().run(useIncoming)!
  const one = { dispatch_id: 'D-1', dispatch_status: 'pending' }
  const accepted = incoming.answer(one, 'accept')
  const question = openQuestion.value!
  expect(incoming.isBusy(one)).toBe(false)
  void question.answer(true)
  await question.answer(false)
  await incoming.answer(one, 'reject')
  expect([openQuestion.value, incoming.isBusy(one)]).toEqual([null, true])
  arrive(null)
  await accepted
  expect(incoming.isBusy(one)).toBe(false)
})

test('the reason of a refusal is there again when its question was closed, for its own dispatch', async () => {
  const incoming = effectScope().run(useIncoming)!
  const ask = (dispatch_id: string) => {
    const asked = incoming.answer({ dispatch_id }, 'reject')
    const { text, answer } = openQuestion.value!
    return { text, close: () => answer(false).then(() => asked) }
  }
  const first = ask('D-1')
  first.text.value = '人手不足'
  await first.close()
  for (const [id, text] of [
    ['D-2', ''],
    ['D-1', '人手不足'],
  ]) {
    const next = ask(id!)
    expect(next.text.value).toBe(text)
    await next.close()
  }
})

describe('giving work away', () => {
  const [item, other] = foldUnassigned([order('1'), order('2')])
  const renew = vi.fn()
  async function give(given = item!) {
    let left: WorkOrder[] = [...(given.work_orders ?? [given]), other!]
    const update = (change: (orders: WorkOrder[]) => WorkOrder[]) => void (left = change(left))
    const assign = effectScope().run(() => useAssigning({ update, renew }))!
    const choice = { check: async () => null, chosen: ref('U-1'), person: ref(null) } as unknown as Choice
    const asked = assign(given, choice)
    await vi.waitFor(() => expect(openQuestion.value).not.toBeNull())
    await openQuestion.value!.answer(true)
    await asked
    return left
  }

  it('takes nothing away from somebody to whom a colleague has given it meanwhile', async () => {
    await setLocale('zh-CN')
    vi.mocked(getWorkOrder).mockResolvedValueOnce(order('1', { assigned_to: 'U-2', assignee_name: '李伟' }))
    await give()
    expect([vi.mocked(apiRequest).mock.calls.length, renew.mock.calls.length]).toEqual([0, 1])
    expect(shownToast.value?.text).toBe('工单已分配给李伟')
  })

  it.each([
    ['a whole group at once', undefined, ['batch-assign-hierarchy']],
    ["the rest of a group one by one, and takes nobody's part", 'U-2', ['work-orders/2', 'work-orders/3']],
  ])('gives away %s', async (_, assigned_to, sent) => {
    const free = ['2', '3'].map((id) => order(id, { hierarchy_group_id: 'HG' }))
    vi.mocked(getWorkOrder).mockImplementation(async (id) => order(id))
    vi.mocked(getGroupWorkOrders).mockResolvedValue([order('1', { assigned_to }), ...free])
    expect(await give(foldUnassigned(free)[0])).toEqual([other])
    const asked = vi.mocked(apiRequest).mock.calls.map(([path]) => path)
    expect(asked).toEqual(sent.map((end) => expect.stringContaining(end)))
  })

  it('offers it no more, also when the list can not be read again', async () => {
    vi.mocked(getWorkOrder).mockResolvedValueOnce(order('1'))
    vi.mocked(apiRequest).mockResolvedValueOnce(null)
    expect(await give()).toEqual([other])
  })
})

test('on return only the cards where somebody is chosen ask who is on duty, the others when they open', async () => {
  vi.mocked(getAssigneeOptions).mockResolvedValue({ rows: [], plansDuty: true, onDutyOnly: true })
  let choices!: Choice[]
  const setup = () => {
    choices = ['1', '2'].map((id) => useChoice(() => order(id) as UnassignedItem, useStaff()))
    return () => null
  }
  const { cover, uncover, close } = mountScreen({ setup }, 'dispatch')
  await flushPromises()
  choices[0]!.choose('U-4')
  const asked = () => vi.mocked(getAssigneeOptions).mock.calls.length
  expect(asked()).toBe(2)
  cover()
  uncover()
  expect(asked()).toBe(3)
  choices.forEach(({ open }) => open())
  expect(asked()).toBe(4)
  await flushPromises()
  choices.forEach(({ open }) => open())
  expect(asked()).toBe(4)
  close()
})

test('the question before an assignment tells two colleagues of one name apart', async () => {
  const rows = ['机修部', '电气部'].map((department_name) => ({
    user_id: department_name,
    name: '张伟',
    department_name,
  }))
  vi.mocked(getAssigneeOptions).mockResolvedValue({ rows, plansDuty: false, onDutyOnly: false })
  const item = order('1') as UnassignedItem
  const setup = () => {
    const choice = useChoice(() => item, useStaff())
    const assign = useAssigning({ update: vi.fn(), renew: vi.fn() })
    void flushPromises().then(() => {
      choice.choose('电气部')
      void assign(item, choice)
    })
    return () => null
  }
  const { close } = mountScreen({ setup }, 'dispatch')
  await vi.waitFor(() => expect(openQuestion.value?.message).toContain('张伟 · 电气部'))
  close()
})

test('an engineer who is off duty keeps their name when only those on duty are listed again', async () => {
  vi.mocked(getAssigneeOptions).mockImplementation(async (asked) => ({
    rows: asked?.include_all ? [{ user_id: 'U-4', name: '张强', is_on_duty: false }] : [],
    plansDuty: false,
    onDutyOnly: false,
  }))
  let choice!: Choice
  const setup = () => {
    choice = useChoice(() => order('1') as UnassignedItem, useStaff())
    return () => null
  }
  const { close } = mountScreen({ setup }, 'dispatch')
  choice.toggleAll()
  await flushPromises()
  choice.choose('U-4')
  choice.toggleAll()
  await flushPromises()
  expect([choice.people.value, choice.person.value?.name]).toEqual([[], '张强'])
  close()
})
