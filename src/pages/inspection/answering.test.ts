import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import { mountScreen, type TestScreen } from '@/platform/test-screen'
import { ensureTexts } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import inspection from './inspection.vue'

/** The whole screen, as somebody fills it in. */
const api = vi.hoisted(() => ({
  getWorkOrder: vi.fn(),
  getWorkOrderChecklist: vi.fn(),
  getChecklistDraft: vi.fn(),
  saveChecklistDraft: vi.fn(),
  getWorkOrderAttachments: vi.fn(),
  getWorkOrderMaterials: vi.fn(),
  apiRequest: vi.fn(),
}))
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))

let screen: TestScreen
let number = 0

beforeAll(() => ensureTexts())
beforeEach(() => {
  store.set('kalvio_token', 'T')
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(MobileAuth, 'get').mockResolvedValue([])
  api.getWorkOrder.mockResolvedValue({ status: 'in-progress', title: 'QD-01' })
  api.getChecklistDraft.mockResolvedValue({})
  api.saveChecklistDraft.mockResolvedValue({})
  api.getWorkOrderAttachments.mockResolvedValue([])
  api.getWorkOrderMaterials.mockResolvedValue([])
  api.apiRequest.mockResolvedValue([])
})
afterEach(() => screen.close())

async function open(...items: object[]) {
  api.getWorkOrderChecklist.mockResolvedValue(items.map((item, at) => ({ item_id: at + 1, ...item })))
  screen = mountScreen(inspection, 'inspection', { workOrderId: `WO-${++number}` })
  await vi.waitFor(() => expect(screen.wrapper.findAll('.item')).toHaveLength(items.length))
  return screen.wrapper
}

/** Of an item, counted from 0. */
const itemIn = (at: number) => screen.wrapper.findAll('.item')[at]!
const radio = (at: number, name: string) =>
  itemIn(at)
    .findAll('[role=radio]')
    .find((one) => one.text() === name)!
const button = (name: string) =>
  screen.wrapper
    .findAll('button')
    .find((one) => one.text().includes(name) || one.attributes('aria-label') === name)!

/** What the server gets of the items when somebody saves. */
async function sent() {
  await button('保存').trigger('click')
  await vi.waitFor(() => expect(api.saveChecklistDraft).toHaveBeenCalled())
  return api.saveChecklistDraft.mock.lastCall![1].checklist
}

it.each(['0,4', '０．４', '0.4 '])('sends the verdict that shows, however "%s" was typed', async (typed) => {
  await open({ type: 'numeric', min: 0.5 })
  const input = itemIn(0).get('input')
  await input.trigger('focusin')
  await input.setValue(typed)
  expect(radio(0, '磨损').attributes('aria-checked')).toBe('true')
  await radio(0, '正常').trigger('click')
  expect(await sent()).toMatchObject([{ result_value: '0.4', verdict: 'normal' }])
  expect(radio(0, '正常').attributes('aria-checked')).toBe('true')
})
