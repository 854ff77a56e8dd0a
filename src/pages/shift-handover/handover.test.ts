import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent } from 'vue'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import * as store from '@/platform/storage/store'
import { mountScreen } from '@/platform/test-screen'
import type { ShiftHandover } from '@/types'
import { apiRequest } from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { addItem, bodyOf, formOf } from './form'
import { useHandovers } from './handovers'
import PendingItems from './PendingItems.vue'
import Handovers from './shift-handover.vue'
import { useWriting, type Writing } from './writing'

// Only `apiRequest` is replaced; the rest of the module stays real, so the code above it runs as
// it does in the app.
vi.mock('@/utils/server/request', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
}))

/**
 * Shared by many tests, so none may change it; they spread it into new objects. It has no leader,
 * department or abnormal description, which lets the first test see how the form fills such gaps.
 */
const record = {
  handover_id: 'SH-1',
  handover_date: '2026-03-05',
  shift_type: 'night',
  main_content: 'Brake adjusted',
  pending_items: [{ item: 'Lamp', assignee: 'Li', status: 'done' }],
}

it('adds an item once, and sends the one that still stands in the field', () => {
  const form = formOf(record)
  // Blank text and a second "Lamp" are refused after trimming; only "Filter" is new.
  expect(['  ', ' Lamp ', ' Filter '].map((text) => addItem(form, text))).toEqual([false, false, true])
  form.item = ' Tools '
  const body = bodyOf(form)
  expect(body.pending_items).toEqual([
    { item: 'Lamp', assignee: 'Li', status: 'done' },
    { item: 'Filter', assignee: '', status: 'pending' },
    { item: 'Tools', assignee: '', status: 'pending' },
  ])
  expect(body).toMatchObject({ leader_id: '', department_id: '', abnormal_description: '' })
  // The nine fields of the form without `item` and `names`, which serve the screen only.
  expect(Object.keys(body)).toHaveLength(7)
  // "Tools" went into a copy: building the body leaves the form with Lamp and Filter, and the form
  // in turn has left the record with its one item.
  expect(form.pending_items).toHaveLength(2)
  expect(record.pending_items).toHaveLength(1)
})

describe('on a server', () => {
  let items: ShiftHandover[]
  let isLost: boolean
  const item = (name: string, assignee = '') => ({ item: name, assignee, status: 'pending' })

  beforeEach(() => {
    items = []
    isLost = false
    vi.mocked(apiRequest).mockImplementation(async (path, { method, data } = {}) => {
      // Changes the stored row in place and answers at once, before a loss is considered.
      if (method === 'PUT') return Object.assign(items[0]!, data)
      if (method === 'POST') {
        const sent = data as ShiftHandover
        // It numbers them.
        const pending_items = sent.pending_items!.map((one, id) => ({ ...one, id }))
        // Stored before the loss is considered: a lost POST leaves its row here although its
        // sender gets an error.
        items.push({ ...sent, pending_items, handover_id: 'SH-2', status: 'draft' })
      }
      // Nobody can look either.
      if (isLost && items.length) throw new Error('no answer')
      // A copy, as over a network: what a test changes in `items` later doesn't reach an answer
      // given before.
      if (path.includes('/SH-')) return structuredClone(items[0])
      // The address is relative, and `URL` needs some base to parse it. The end is exclusive: a
      // row of 2026-03-05 is missing when `end_date` is 2026-03-05, and shows from 2026-03-06 on.
      const end = new URL(path, 'http://own').searchParams.get('end_date')!
      return { items: items.filter((one) => String(one.handover_date) < end) }
    })
  })

  // With `opened` a draft with these fields is put on the server and edited; without it a new
  // handover is begun. The composable runs in the setup of a component that draws nothing.
  async function open(opened?: object): Promise<Writing> {
    let writing!: Writing
    const view = defineComponent(() => {
      writing = useWriting(() => {})
      return () => null
    })
    mountScreen(view, 'shift-handover')
    if (opened) items = [{ ...record, status: 'draft', ...opened }]
    if (opened) await writing.edit(items[0]!)
    else void writing.create()
    await flushPromises()
    return writing
  }

  it('puts only what was changed into a record that a colleague has changed since', async () => {
    const writing = await open({ pending_items: ['Lamp', 'Filter', 'Rope'].map((name) => item(name)) })
    Object.assign(writing.form.value, {
      abnormal_description: 'Noise',
      pending_items: ['Lamp', 'Rope', 'Tools'].map((name) => item(name)),
    })
    // Against the three items at opening, the form has dropped Filter and added Tools, while the
    // colleague has added Oil. Both changes must survive, and so must the colleague's main
    // content, which the form never touched.
    const theirs = ['Lamp', 'Filter', 'Rope', 'Oil'].map((name) => item(name))
    Object.assign(items[0]!, { main_content: 'Brake replaced', pending_items: theirs })
    await writing.save()
    expect(items).toMatchObject([
      {
        main_content: 'Brake replaced',
        abnormal_description: 'Noise',
        pending_items: ['Lamp', 'Rope', 'Tools', 'Oil'].map((name) => item(name)),
      },
    ])
  })

  it('takes away one of two equal items', async () => {
    // The first and the last are equal in every field, so comparing by content alone would take
    // away both or neither. The three rounds drop the first, the last and the middle one.
    const three = ['Li', 'Wang', 'Li'].map((assignee) => item('Lamp', assignee))
    for (const left of [three.slice(1), three.slice(0, 2), [three[0]!, three[2]!]]) {
      const writing = await open({ pending_items: three })
      writing.form.value.pending_items = left
      await writing.save()
      expect(items[0]!.pending_items).toEqual(left)
    }
  })

  it('makes one of what is corrected after a lost reply, though the list ends before its last day', async () => {
    // Requests still succeed while the server has no rows, so the form opens normally; the loss
    // begins with the first POST.
    isLost = true
    const writing = await open()
    Object.assign(writing.form.value, { main_content: 'Brake', pending_items: [item('Oil'), item('Lmap')] })
    await writing.save()
    isLost = false
    writing.form.value.pending_items = [item('Oil'), item('Lamp')]
    await writing.save()
    // The second save has to find the row that the first one left behind and change it, instead of
    // adding another. That row is dated today, so a search whose `end_date` is today would miss
    // it.
    expect(items).toHaveLength(1)
    // Oil keeps the number the server gave it. "Lamp" replaces the misspelt item and has none,
    // since a PUT here numbers nothing.
    expect(items[0]!.pending_items).toEqual([{ ...item('Oil'), id: 0 }, item('Lamp')])
  })
})

it('adds nothing by the key that only confirms a word', async () => {
  const form = { ...formOf(), item: 'ブレーキを' }
  const field = mount(PendingItems, { props: { modelValue: form } }).get('input')
  // While a word is being composed, Enter belongs to the input method. The same key counts as
  // adding only once `isComposing` is gone.
  await field.trigger('keydown', { key: 'Enter', isComposing: true })
  expect(form.pending_items).toEqual([])
  await field.trigger('keydown', { key: 'Enter' })
  expect(form.pending_items).toHaveLength(1)
})

it('shows in the morning what the night has handed over, in the words of its reader', async () => {
  await ensureTexts()
  const rows = [{ ...record, main_content: 'Of yesterday' }]
  // Each request gets a new array, so a row added later shows only if the screen asks again.
  vi.mocked(apiRequest).mockImplementation(async () => ({ items: [...rows] }))
  const { wrapper, cover, uncover, close } = mountScreen(Handovers, 'shift-handover')
  const shown = (text: string) => vi.waitFor(() => expect(wrapper.text()).toContain(text))
  await shown('Of yesterday')
  // The new handover arrives while the screen is covered; coming back to it must be enough to read
  // the list again.
  cover()
  const pending_items = [{ item: 'Tool Return', assignee: '', status: 'pending' }]
  rows.unshift({ ...record, handover_id: 'SH-2', main_content: "Pump 2 leaks, don't start", pending_items })
  uncover()
  await shown('Pump 2 leaks')
  // The item is stored as "Tool Return" and shown in the reader's language.
  expect(wrapper.text()).toContain('工具归还')
  close()
})

it('goes on after fifty handovers', async () => {
  const all = Array.from({ length: 60 }, (_, at) => ({ ...record, handover_id: `SH-${at}` }))
  vi.mocked(apiRequest).mockImplementation(async (path) => {
    const page = Number(new URL(path, 'http://own').searchParams.get('page'))
    // Page 1 holds rows 0 to 49 and page 2 the remaining ten; a page that isn't full ends the
    // list.
    return { items: all.slice((page - 1) * 50, page * 50) }
  })
  const { list } = useHandovers()
  await list.load()
  await list.more()
  expect([list.rows.value.length, list.hasMore.value]).toEqual([60, false])
})

it('submits no handover whose changes are still on the phone: its form opens with them', async () => {
  vi.stubGlobal('fetch', async () => Response.json([]))
  store.set('kalvio_permissions', '["shift_handover:manage"]')
  const draft = { ...record, status: 'draft' }
  vi.mocked(apiRequest).mockImplementation(async (path) =>
    path.includes('SH-1') ? draft : { items: [draft] },
  )
  // The draft holds both the state at opening and the changed form, which differ only in "Noise".
  // Its key carries the handover's id, as the screen has to find it from the card.
  const opened = formOf(record)
  const form = { ...opened, abnormal_description: 'Noise' }
  await OfflineStorage.saveDraft(
    'handover',
    { id: 'SH-1', form, opened, before: [bodyOf(opened)] },
    'handover_SH-1',
  )
  const { wrapper, close } = mountScreen(Handovers, 'shift-handover')
  await flushPromises()
  const submit = wrapper.findAll('.card .actions button')[1]!
  await submit.trigger('click')
  const values = () => [...document.querySelectorAll('textarea')].map(({ value }) => value)
  // Waits for whichever comes first, the question or the form, so a wrongly asked question fails
  // at the next line instead of running into a timeout.
  await vi.waitUntil(() => openQuestion.value || values().includes('Noise'))
  expect(openQuestion.value).toBeNull()
  close()
  vi.unstubAllGlobals()
})
