/*
 * Runs the form of a new inspection against a small make-believe server. createWorkOrders pushes a
 * title into `orders`; getNewestOrders and getWorkOrder read it back, with its index as the id.
 * The tests open the form, lose an answer or close the screen, and open it again, to see what is
 * kept of a draft and when a doubtful order is looked up instead of made twice. `orders` and
 * `told` start empty for each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick } from 'vue'
import { usePage } from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { mountScreen } from '@/platform/test-screen'
import { openQuestion } from '@/composables/asking/confirm'
import { shownToast } from '@/platform/messages/toast'
import { apiRequest, createWorkOrders, getEquipment, getNewestOrders, RequestError } from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { useCreation } from './creation'
import InspectionCreate from './inspection-create.vue'

/** The titles of the orders that the server has. */
let orders: string[]
/** It may tell more of them. */
let told: object
// Grants every right, so that the form's own check for creating orders never stops a save.
vi.mock('@/utils/permissions', () => ({ can: () => true }))
const people = [{ user_id: 'U-1' }, { user_id: 'U-2' }]
// push returns the new length, which is never 0, so the reply always counts 3: the root and its
// two children. One title stands for that whole batch.
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(async () => ({ children: [{ id: 'EQ-2' }, { id: 'EQ-3' }] })),
  getEquipment: vi.fn(async () => ({ equipment_id: 'EQ-1', name: 'Crane', department_id: 'D-1' })),
  getDepartmentOptions: vi.fn(async () => []),
  getAssigneeOptions: vi.fn(async () => people),
  getNewestOrders: vi.fn(async () => Object.keys(orders).map((work_order_id) => ({ work_order_id }))),
  getWorkOrder: vi.fn(async (id: number) => ({ title: orders[id], ...told })),
  createWorkOrders: vi.fn(async ({ title }: { title: string }) => ({ count: orders.push(title) && 3 })),
}))

beforeEach(async () => {
  orders = []
  told = {}
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  await setLocale('zh-CN')
  await OfflineStorage.clearAll()
})

/**
 * Calls useCreation within the setup of an empty component, which runs during mounting, so
 * `creation` is set before load() is called. Closing is left to the test, since some open the form
 * several times.
 */
async function open() {
  let creation!: ReturnType<typeof useCreation>
  const view = defineComponent(() => {
    creation = useCreation(usePage('inspection-create'))
    return () => h('div')
  })
  const { close } = mountScreen(view, 'inspection-create', { equipment_id: 'EQ-1' })
  await creation.load()
  return { creation, close }
}

it('has all of a half-filled form again after a closed app, and nothing of one that was thrown away', async () => {
  const first = await open()
  const form = first.creation.form.value
  Object.assign(form, {
    description: '钢丝绳断丝',
    department_id: 'D-2',
    assigned_to: 'U-2',
    others: ['EQ-3'],
  })
  // Gives Vue's deferred watchers their turn with the changes before the screen closes.
  await nextTick()
  first.close()

  const again = await open()
  expect(again.creation.form.value).toEqual(form)
  expect(again.creation.chosen.value).toEqual(['EQ-1', 'EQ-3'])
  await again.creation.discard()
  again.close()

  const { creation, close } = await open()
  expect(creation.form.value).toMatchObject({ description: '', department_id: 'D-1', assigned_to: 'U-1' })
  // After discarding, the defaults apply again: both children are filled in beside the root. The
  // draft above had kept only EQ-3.
  expect(creation.chosen.value).toHaveLength(3)
  close()
})

it('has its form also when the server tells nothing about the equipment', async () => {
  vi.mocked(getEquipment).mockResolvedValueOnce(null as never)
  const { creation, close } = await open()
  expect(creation.equipment.value.value).toMatchObject({ equipment_id: 'EQ-1' })
  expect([creation.canSubmit.value, creation.chosen.value.length]).toEqual([true, 3])
  close()
})

it('says what its button waits for while the parts of the equipment load', async () => {
  // This promise never settles, so the children stay loading and canSubmit stays false.
  vi.mocked(apiRequest).mockReturnValueOnce(new Promise(() => {}))
  const { wrapper, close } = mountScreen(InspectionCreate, 'inspection-create', { equipment_id: 'EQ-1' })
  await vi.waitFor(() => expect(wrapper.text()).toContain('Crane'))
  await wrapper.findAll('button').at(-1)!.trigger('click')
  await vi.waitFor(() => expect(shownToast.value?.text).toBe('加载中...'))
  close()
})

it.each([true, false])(
  'asks before more orders are made of what was changed after a lost answer: %s',
  async (more) => {
    const first = await open()
    // The order is made and only its answer gets lost: the title is pushed before the error is
    // thrown.
    vi.mocked(createWorkOrders).mockImplementationOnce(async (body) => {
      orders.push(String((body as { title: string }).title))
      throw new RequestError('no answer')
    })
    vi.mocked(getNewestOrders)
      .mockResolvedValueOnce([])
      // Nor when the form is opened again.
      .mockRejectedValueOnce(new RequestError('no network'))
      .mockRejectedValueOnce(new RequestError('no network'))
    await first.creation.save()
    await first.creation.discard()
    first.close()

    const { creation, close } = await open()
    // The changed description makes this another order than the lost one, so finding that one must
    // lead to a question.
    creation.form.value.description = '加急'
    const saving = creation.save()
    // The id in the question is '0', the index of the first title.
    await vi.waitFor(() => expect(openQuestion.value?.message).toContain('0'))
    void openQuestion.value!.answer(more)
    expect(await saving).toBe(true)
    // Both texts say 3 for different reasons: a new reply brings its count, while an order found
    // again has none, so the number of chosen equipment is taken.
    expect([orders.length, shownToast.value!.text]).toEqual(
      more ? [2, '已创建 3 个工单'] : [1, '已创建 3 个工单'],
    )
    close()
  },
)

it.each([
  ['another description', { description: '季度检查' }],
  ['another maker', { creator_name: '王芳' }],
])(
  'is not taken for an order with the same title and %s, which was made after a try got lost',
  async (_, said) => {
    told = said
    const first = await open()
    first.creation.form.value.description = '钢丝绳断丝'
    vi.mocked(createWorkOrders).mockRejectedValueOnce(new RequestError('no network'))
    await first.creation.save()
    const { title } = first.creation.form.value
    first.close()
    // Somebody else's order appears under the same title, while the failed try has made none.
    orders.push(title)

    const { creation, close } = await open()
    expect(creation.form.value.description).toBe('钢丝绳断丝')
    expect(await creation.save()).toBe(true)
    // One title is the other order's and one is our own. Going by the title alone would have left
    // just the first.
    expect(orders).toEqual([title, title])
    close()
  },
)
