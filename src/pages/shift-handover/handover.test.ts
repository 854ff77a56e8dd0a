import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import * as store from '@/platform/storage/store'
import { mountScreen } from '@/platform/test-screen'
import { apiRequest } from '@/utils/api'
import { OfflineStorage } from '@/utils/offline-storage'
import { addItem, bodyOf, formOf, isSaved, withChanges } from './form'
import PendingItems from './PendingItems.vue'
import { useSaving } from './saving'
import Handovers from './shift-handover.vue'

vi.mock('@/utils/server/request', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
}))

const record = {
  handover_id: 'SH-1',
  handover_date: '2026-03-05',
  shift_type: 'night',
  main_content: 'Brake adjusted',
  pending_items: [{ item: 'Lamp', assignee: 'Li', status: 'done' }],
}

it('adds an item once, and sends the one that still stands in the field', () => {
  const form = formOf(record)
  expect(['  ', ' Lamp ', ' Filter '].map((text) => addItem(form, text))).toEqual([false, false, true])
  form.item = ' Tools '
  const body = bodyOf(form)
  expect(body.pending_items).toEqual([
    { item: 'Lamp', assignee: 'Li', status: 'done' },
    { item: 'Filter', assignee: '', status: 'pending' },
    { item: 'Tools', assignee: '', status: 'pending' },
  ])
  expect(body).toMatchObject({ leader_id: '', department_id: '', abnormal_description: '' })
  expect(Object.keys(body)).toHaveLength(7)
  expect(form.pending_items).toHaveLength(2)
  expect(record.pending_items).toHaveLength(1)
  expect([isSaved(record, body), isSaved({ ...record, ...body }, body)]).toEqual([false, true])
})

it('puts only what was changed into a record that a colleague has changed since', () => {
  const item = (name: string) => ({ item: name, assignee: '', status: 'pending' })
  const begun = formOf({ ...record, pending_items: ['Lamp', 'Filter', 'Rope'].map(item) })
  const form = {
    ...begun,
    abnormal_description: 'Noise',
    pending_items: ['Lamp', 'Rope', 'Tools'].map(item),
  }
  const now = formOf({
    ...record,
    main_content: 'Brake replaced',
    pending_items: ['Lamp', 'Filter', 'Oil'].map(item),
  })
  expect(withChanges(now, { form, begun })).toEqual({
    ...now,
    abnormal_description: 'Noise',
    pending_items: ['Lamp', 'Oil', 'Tools'].map(item),
  })
})

it('takes away one of two equal items', () => {
  const items = ['Li', 'Wang', 'Li'].map((assignee) => ({ item: 'Lamp', assignee, status: 'pending' }))
  const begun = formOf({ ...record, pending_items: items })
  for (const pending_items of [items.slice(1), items.slice(0, 2), [items[0]!, items[2]!]]) {
    const left = withChanges(begun, { form: { ...begun, pending_items }, begun }).pending_items
    expect(left.map(({ assignee }) => assignee).toSorted()).toEqual(
      pending_items.map(({ assignee }) => assignee).toSorted(),
    )
  }
})

it('adds nothing by the key that only confirms a word', async () => {
  const form = { ...formOf(), item: 'ブレーキを' }
  const field = mount(PendingItems, { props: { modelValue: form } }).get('input')
  await field.trigger('keydown', { key: 'Enter', isComposing: true })
  expect(form.pending_items).toEqual([])
  await field.trigger('keydown', { key: 'Enter' })
  expect(form.pending_items).toHaveLength(1)
})

it('finds a new one that arrived without a reply, though the list tells no times and ends before its last day', async () => {
  const items: object[] = []
  vi.mocked(apiRequest).mockImplementation(async (path, { method, data } = {}) => {
    if (method === 'POST') {
      items.push({ ...(data as object), handover_id: `SH-${items.length + 1}`, status: 'draft' })
      throw new Error('no answer')
    }
    const end = new URL(path, 'http://own').searchParams.get('end_date')!
    return { items: items.filter((one) => (one as typeof record).handover_date < end) }
  })
  await useSaving({ unsure: {} }).create(bodyOf(formOf(record)))
  expect(items).toHaveLength(1)
})

it('submits no handover whose changes are still on the phone: its form opens with them', async () => {
  vi.stubGlobal('fetch', async () => Response.json([]))
  store.set('kalvio_permissions', '["shift_handover:manage"]')
  const draft = { ...record, status: 'draft' }
  vi.mocked(apiRequest).mockImplementation(async (path) =>
    path.includes('SH-1') ? draft : { items: [draft] },
  )
  const begun = formOf(record)
  const form = { ...begun, abnormal_description: 'Noise' }
  await OfflineStorage.saveDraft('handover', { form, begun, known: [begun] }, 'handover_SH-1')
  const { wrapper, close } = mountScreen(Handovers, 'shift-handover')
  await flushPromises()
  const submit = wrapper.findAll('.card .actions button')[1]!
  await submit.trigger('click')
  const values = () => [...document.querySelectorAll('textarea')].map(({ value }) => value)
  await vi.waitUntil(() => openQuestion.value || values().includes('Noise'))
  expect(openQuestion.value).toBeNull()
  close()
  vi.unstubAllGlobals()
})
