/*
 * Plays chance games on one order: two users with two tabs each answer, save, send, lose their
 * network and restart in random order, against a server that is a JSON string in memory. A witness
 * notes what was entered. At the end everybody is online again and sends several times, and then
 * the server and all tabs have to agree. If the server keeps everything, no answer may be missing
 * either. The choices differ from run to run, so a failure message carries the log of its round.
 */
import { nextTick } from 'vue'
import { beforeAll, expect, it, vi } from 'vitest'
import { ensureTexts } from '@/utils/i18n'
import { RequestError } from '@/utils/api'
import { dice } from '@/platform/test-chance'
import { nameOf } from '@/platform/device/files'
import { applyBulkNormalDefaults } from './checklist/bulk-normal'
import type { ChecklistItem } from './checklist/item'
import { saidBy } from './checklist/parts'
import { openInspection } from './opening'
import { createInspection, type Inspection } from './order'
import { createWitness } from './test-witness'

const api = vi.hoisted(() => ({
  getWorkOrder: vi.fn(),
  getWorkOrderChecklist: vi.fn(),
  getChecklistDraft: vi.fn(),
  saveChecklistDraft: vi.fn(),
  uploadWorkOrderFile: vi.fn(),
  getWorkOrderAttachments: vi.fn(),
}))
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))

beforeAll(() => ensureTexts())

const pick = <T>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)]!
/**
 * Up to 3 ms, so that requests under way at the same time finish in changing order.
 */
const moment = () => new Promise((resolve) => setTimeout(resolve, Math.random() * 3))

/** Two phones with two tabs each, at one order. A phone in a cellar reaches nobody. */
function createPhones(id: string, isWhole: boolean) {
  // Kept as text, so a reader gets a copy and no tab shares objects with another.
  let draft = '{}'
  const cellar = new Set<string>()
  /** Requests don't tell who asks: whoever is on the way is asked one at a time. */
  let asking = ''
  // Notes who asks before the pause, as `asking` may have changed after it. The cellar is looked
  // at after the pause, so a phone that goes down meanwhile loses the request, and a draft on its
  // way is not stored.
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
    { item_id: 3, type: 'numeric', max: 15 },
    { item_id: 4, type: 'text' },
  ]
  api.getWorkOrderChecklist.mockImplementation(() => reach(() => items))
  api.getChecklistDraft.mockImplementation(() => reach(() => JSON.parse(draft)))
  api.saveChecklistDraft.mockImplementation(async (_: string, body: object) => {
    // Written out before the pause, so changes made during it do not slip into this request. The
    // less capable server drops keys such as `_entries` and `_auto` at any depth.
    const text = JSON.stringify(body, (key, value) => (isWhole || !key.startsWith('_') ? value : undefined))
    await reach(() => (draft = text))
  })
  api.uploadWorkOrderFile.mockImplementation((_: string, file: string) =>
    reach(() => ({ url: `/media/${nameOf(file)}` })),
  )
  api.getWorkOrderAttachments.mockImplementation(() => reach(() => []))
  // Makes an inspection of its own for each tab. A phone in the cellar may fail to open it; the
  // tab then stays in the game and is opened again at the end.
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

/**
 * What people see of an item. Photos are sorted, because tabs may hold them in a different order
 * without disagreeing.
 */
const textOf = (item: ChecklistItem) => {
  const { value, verdict, remark } = saidBy(item)
  return JSON.stringify([value, verdict, remark, item.photos.map(({ url }) => url).toSorted()])
}

it.each([
  ['loses no answer between two phones and two tabs, and puts "all normal" over none', true],
  ['agrees also on a server that drops what it does not know', false],
])(
  '%s',
  async (_, isWhole) => {
    vi.spyOn(console, 'log').mockImplementation(() => {})
    for (let round = 0; round < 25; round++) {
      // A new id per round keeps drafts stored by earlier rounds out of this one.
      const { cellar, open, send, onServer } = createPhones(`TOGETHER-${isWhole}-${round}`, isWhole)
      // Opened one after another, since `asking` can name one phone at a time. Tabs 0 and 1 belong
      // to A, 2 and 3 to B.
      const tabs = [await open('A'), await open('A'), await open('B'), await open('B')]
      const witness = createWitness(dice(Math.floor(Math.random() * 1e6)))
      const log: string[] = []

      const answer = (tab: Inspection) => {
        const at = Math.floor(Math.random() * 4)
        // A tab that could not be opened has no items to answer.
        const item = tab.state.items[at]
        if (item) log.push(witness.enter(tab, item, at))
      }
      // Answering stands here under three names, so it is drawn in 3 of 13 cases.
      const deeds: Record<string, (tab: Inspection, index: number) => unknown> = {
        answer,
        again: answer,
        'and again': answer,
        normal: ({ state }) => applyBulkNormalDefaults(state.items),
        mark: (tab) => tab.markNa('设备停在高处'),
        unmark: (tab) => tab.clearNa(),
        save: (tab) => tab.save(),
        renew: (tab) => tab.renew(),
        send,
        // One tab of each phone, so that both write to the same draft at once.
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
        const done = deeds[name]!(tabs[index]!, index)
        // About three in ten deeds are left running while the next begins. A restart or an end is
        // always awaited: it puts a new tab in place, and the next deed must not reach the old
        // one.
        await (Math.random() < 0.7 || ['restart', 'end'].includes(name) ? done : nextTick())
      }
      cellar.clear()
      for (const [index, tab] of tabs.entries()) {
        // Without this, a tab that failed to open in the cellar would have nothing to compare.
        if (tab.state.phase !== 'ready') await deeds.restart!(tab, index)
      }
      // Five passes, because a tab learns only what is on the server at its turn: in the first,
      // tab 0 sends before tab 3 has delivered anything.
      for (const tab of [...tabs, ...tabs, ...tabs, ...tabs, ...tabs]) {
        await tab.save()
        await send(tab)
      }
      const items = onServer() ?? []
      const told = `round ${round}: ${log.join(', ')}`
      // Checked only where the server keeps the entries; on the other one, agreement is all that
      // is asked.
      if (isWhole) expect(witness.missingIn(items), told).toEqual([])
      // An item that somebody answered must not still count as filled in by "all normal".
      for (const [at, item] of items.entries())
        if (isWhole && witness.isAnswered(at)) expect(item._auto, told).toBe(false)
      for (const tab of tabs) {
        tab.clearNa()
        // If no draft ever reached the server, there is nothing to compare with.
        if (items.length) expect(tab.state.items.map(textOf), told).toEqual(items.map(textOf))
        await tab.close()
      }
    }
  },
  60_000,
)
