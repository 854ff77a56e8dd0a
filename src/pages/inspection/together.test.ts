import { nextTick } from 'vue'
import { beforeAll, expect, it, vi } from 'vitest'
import { ensureTexts } from '@/utils/i18n'
import { RequestError } from '@/utils/api'
import { selectOption, setVerdict } from './checklist/answers'
import { applyBulkNormalDefaults } from './checklist/bulk-normal'
import { isItemCompleted } from './checklist/completeness'
import type { ChecklistItem } from './checklist/item'
import { openInspection } from './opening'
import { createInspection, type Inspection } from './order'

const api = vi.hoisted(() => ({
  getWorkOrder: vi.fn(),
  getWorkOrderChecklist: vi.fn(),
  getChecklistDraft: vi.fn(),
  saveChecklistDraft: vi.fn(),
}))
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))

beforeAll(() => ensureTexts())

const pick = <T>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)]!
const moment = () => new Promise((resolve) => setTimeout(resolve, Math.random() * 3))

/** Two phones with two tabs each, at one order. A phone in a cellar reaches nobody. */
function createPhones(id: string) {
  let draft = '{}'
  const cellar = new Set<string>()
  /** Requests don't tell who asks: whoever is on the way is asked one at a time. */
  let asking = ''
  const reach = async <T>(answer: () => T): Promise<T> => {
    const phone = asking
    await moment()
    if (cellar.has(phone)) throw new RequestError('no network')
    return answer()
  }
  api.getWorkOrder.mockImplementation(() => reach(() => ({ status: 'in-progress' })))
  const items = [
    { item_id: 1, type: 'text' },
    { item_id: 2, type: 'select', options: ['正常', '异常'], photo_required_when: 'never' },
    { item_id: 3, type: 'numeric' },
    { item_id: 4, type: 'text' },
  ]
  api.getWorkOrderChecklist.mockImplementation(() => reach(() => items))
  api.getChecklistDraft.mockImplementation(() => reach(() => JSON.parse(draft)))
  api.saveChecklistDraft.mockImplementation(async (_: string, body: object) => {
    const text = JSON.stringify(body)
    await reach(() => (draft = text))
  })
  const open = async (userId: string): Promise<Inspection> => {
    asking = userId
    const inspection = createInspection(id, { userId, tenantId: 'T' })
    await openInspection(inspection).catch(() => {})
    return inspection
  }
  const send = async (inspection: Inspection) => {
    asking = inspection.owner.userId
    await inspection.send().catch(() => {})
  }
  return { cellar, open, send, onServer: () => JSON.parse(draft).checklist as ChecklistItem[] }
}

it('loses no answer between two phones and two tabs, and puts "all normal" over none', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  for (let round = 0; round < 25; round++) {
    const { cellar, open, send, onServer } = createPhones(`TOGETHER-${round}`)
    const tabs = [await open('A'), await open('A'), await open('B'), await open('B')]
    const answered = new Map<number, string[]>()
    const log: string[] = []

    const answer = (tab: Inspection) => {
      const at = Math.floor(Math.random() * 4)
      const item = tab.state.items[at]
      if (!item) return
      const value = `${log.length} is worn out`
      if (at === 1) selectOption(item, '异常')
      else if (at === 2) item.result_value = log.length
      else {
        item.result_value = value
        setVerdict(item, 'wear')
      }
      answered.set(at, [...(answered.get(at) ?? []), String(item.result_value)])
    }
    const deeds: Record<string, (tab: Inspection, index: number) => unknown> = {
      answer,
      again: answer,
      normal: ({ state }) => applyBulkNormalDefaults(state.items),
      mark: (tab) => tab.markNa('设备停在高处'),
      unmark: (tab) => tab.clearNa(),
      save: (tab) => tab.save(),
      renew: (tab) => tab.renew(),
      send,
      together: () => Promise.all([send(tabs[0]!), send(tabs[2]!)]),
      cellar: ({ owner }) =>
        cellar.has(owner.userId) ? cellar.delete(owner.userId) : cellar.add(owner.userId),
      async restart(tab, index) {
        await tab.close()
        tabs[index] = await open(tab.owner.userId)
      },
      /** The page ends, and has no time to store anything as usual. */
      async end(tab, index) {
        tab.putAside()
        tabs[index] = await open(tab.owner.userId)
      },
    }
    for (let step = 0; step < 30; step++) {
      const name = pick(Object.keys(deeds))
      const index = Math.floor(Math.random() * 4)
      log.push(`${name} ${index}`)
      // oxlint-disable-next-line no-await-in-loop
      const done = deeds[name]!(tabs[index]!, index)
      // oxlint-disable-next-line no-await-in-loop
      await (Math.random() < 0.7 || ['restart', 'end'].includes(name) ? done : nextTick())
    }
    cellar.clear()
    for (const [index, tab] of tabs.entries()) {
      // oxlint-disable-next-line no-await-in-loop -- one that was opened in the cellar shows nothing
      if (tab.state.phase !== 'ready') await deeds.restart!(tab, index)
    }
    for (const tab of [...tabs, ...tabs, ...tabs]) {
      tab.clearNa()
      // oxlint-disable-next-line no-await-in-loop
      await tab.save()
      // oxlint-disable-next-line no-await-in-loop
      await send(tab)
    }
    const items = answered.size ? onServer() : []
    for (const [at, values] of answered) {
      expect(values, `${round}: ${log.join(', ')}`).toContain(String(items[at]!.result_value))
      expect([items[at]!._auto, isItemCompleted(items[at])], log.join(', ')).toEqual([false, true])
    }
    for (const tab of tabs) {
      expect(tab.state.items.map((item) => String(item.result_value))).toEqual(
        items.length ? items.map((item) => String(item.result_value)) : expect.anything(),
      )
      await tab.close()
    }
  }
}, 60_000)
