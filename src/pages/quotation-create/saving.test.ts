/*
 * Runs the whole writing of a quotation, from the form to the body that is sent, against a small
 * server in memory. Only the requests and the way back to another screen are replaced. A test puts
 * quotations into `stored`, opens the form on a mounted screen, changes it, may exchange `stored`
 * as a colleague would, and then looks at `sent`. Each test closes its screens itself, and what
 * the form keeps on the phone outlasts a closed screen, which two tests rely on.
 */
import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { idOf, type Quotation, type QuotationItem } from '@/components/quotation/quotation'
import { openQuestion } from '@/composables/asking/confirm'
import { shownToast } from '@/platform/messages/toast'
import { backOr } from '@/composables/screen/leave'
import { usePage } from '@/platform/screens/pages'
import { mountScreen } from '@/platform/test-screen'
import { apiRequest, uploadImage } from '@/utils/api'
import { setLocale, translate } from '@/utils/i18n'
import { RequestError } from '@/utils/server/request-error'
import type { QuotationPayload } from './form'
import { buildEditableItem, groupRows } from './rows'
import { useWriting, type Writing } from './writing'

// The requests are replaced below `@/utils/api`, so its own functions for quotations still run.
vi.mock('@/utils/server/request', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(),
  uploadImage: vi.fn(),
}))
/** There is no other screen here to go back to. */
vi.mock('@/composables/screen/leave', () => ({ backOr: vi.fn() }))
beforeAll(() => setLocale('zh-CN'))

/**
 * The photos are in `before_images` while `before_photo_urls` is empty, so the form has to look
 * into both.
 */
const item = (part_name: string, unit_price: unknown, ...before_images: string[]): QuotationItem =>
  ({
    part_id: part_name,
    part_name,
    quantity: 2,
    unit_price,
    before_photo_urls: [],
    before_images,
  }) as QuotationItem
const quotation = (title: string, items: QuotationItem[], more: Partial<Quotation> = {}): Quotation => ({
  id: 'Q-1',
  status: 'draft',
  customer_id: 'C-1',
  quotation_date: '2026-03-02',
  service_charge: '100.00',
  title,
  items,
  ...more,
})

/**
 * What the server has, the bodies it was sent, and whether its answer to a write gets lost.
 */
let stored: Quotation[]
let sent: QuotationPayload[]
let isLost: boolean
beforeEach(() => {
  stored = []
  sent = []
  isLost = false
  vi.mocked(apiRequest).mockImplementation(async (path, { method, data } = {}) => {
    // A read whose path names a stored quotation gets all of it. Any other read gets a list of
    // bare ids, so whoever looks for a certain quotation there has to read it by its id.
    const asked = stored.find((one) => path.includes(`/${idOf(one)}`))
    if (!method) return { data: asked ?? { items: stored.map(({ id }) => ({ id })) } }
    sent.push(data as QuotationPayload)
    if (method === 'POST') {
      // The server keeps the new quotation in its own manner: prices as text, another
      // `source_key`, and the reports in a fixed order. A comparison of the plain bodies would
      // take it for a different one.
      const [line] = sent[0]!.items
      const reports = ['AR-1', 'AR-2'].map((report_id) => ({ report_id }))
      const items = [{ ...line, unit_price: '12.50', source_key: 'its own' } as QuotationItem]
      stored.push({
        ...(data as Quotation),
        id: 'Q-2',
        service_charge: '100.00',
        items,
        aggregate_reports: reports,
      })
    }
    // Thrown after the quotation was stored: the write has arrived, only the answer is missing.
    if (isLost) throw new RequestError('lost')
    return { data: { id: 'Q-2' } }
  })
})

let close: () => void
/**
 * `useWriting` has to run in the setup of a mounted component. The form can be changed once
 * `isOpen` is true; the flush afterwards lets the work started by opening come to rest.
 */
async function open(id: string): Promise<Writing> {
  let writing!: Writing
  const view = defineComponent(() => {
    writing = useWriting(usePage(), id)
    return () => h('div')
  })
  close = mountScreen(view, 'quotation-create').close
  await vi.waitFor(() => expect(writing.isOpen.value).toBe(true))
  await flushPromises()
  return writing
}

test('two people who change one quotation both keep their changes, and only what both changed is asked about', async () => {
  const opened = quotation('Ropes', [item('Rope', '12.50', '/a.jpg'), item('Hook', 9)])
  // Opens the quotation, changes the charge, removes the hook and changes price and photos of the
  // rope, while `theirs` takes its place on the server. Returns title, charge and lines as sent,
  // or undefined when nothing was sent.
  const save = async (theirs: Quotation, answer?: boolean) => {
    stored = [opened]
    sent = []
    const writing = await open('Q-1')
    const form = writing.form.value
    form.service_charge = '80'
    form.rows = form.rows.slice(0, 1)
    Object.assign(form.rows[0]!, { unit_price: '14', before: ['/a.jpg', '/own.jpg'] })
    stored = [theirs]
    // Not awaited yet: where a question comes up, saving goes on only after its answer.
    const saving = writing.save()
    if (answer !== undefined) {
      await vi.waitFor(() => expect(openQuestion.value?.message).toContain('Rope'))
      await openQuestion.value!.answer(answer)
    }
    await saving
    close()
    const [body] = sent
    const items = body?.items.map((one) => [one.part_name, one.unit_price, ...one.before_images].join(' '))
    return body && [body.title, body.service_charge, items]
  }
  // Nobody else changed anything, so just the own changes are in the body.
  expect(await save(opened)).toEqual(['Ropes', 80, ['Rope 14 /a.jpg /own.jpg']])
  const theirs = quotation('Ropes, May', [item('Rope', 12.5, '/theirs.jpg'), item('Hook', 9), item('Oil', 5)])
  // Their title and the oil come in, the own charge stays. The hook stays removed, as they left it
  // as it was. 12.5 equals the '12.50' of before, so the price of 14 needs no question. Of the
  // photos, '/a.jpg' was removed by them, and both new ones are kept.
  expect(await save(theirs)).toEqual(['Ropes, May', 80, ['Rope 14 /own.jpg /theirs.jpg', 'Oil 5']])
  // Now both changed the price, from 12.5 to 13 and to 14. A no sends nothing; a yes sends the own
  // 14. The hook, removed by both, raises no question.
  const same = quotation('Ropes', [item('Rope', 13, '/a.jpg')])
  expect(await save(same, false)).toBeUndefined()
  expect(await save(same, true)).toEqual(['Ropes', 80, ['Rope 14 /a.jpg /own.jpg']])
})

test('a price stays on its line, also where lines have no part and a colleague has added one', async () => {
  // Without a part the lines can be told apart by their names only.
  const typed = (name: string, price: number) => ({ ...item(name, price), part_id: null })
  const lines = [typed('吊装', 10), typed('运输', 20)]
  stored = [quotation('Ropes', lines)]
  const writing = await open('Q-1')
  writing.form.value.rows[1]!.unit_price = '25'
  // The colleague's line comes first and moves the others down by one. Matched by position, the 25
  // would land on the wrong line.
  stored = [quotation('Ropes', [typed('清洁', 5), ...lines])]
  void writing.save()
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  close()
  // Sorted, because only the pairs of name and price matter here, not the order of the lines.
  expect(sent[0]!.items.map((one) => `${one.part_name} ${one.unit_price}`).toSorted()).toEqual([
    '吊装 10',
    '清洁 5',
    '运输 25',
  ])
})

test('changes of a quotation that was submitted meanwhile wait on the phone: its reports are in no other one', async () => {
  const opened = quotation('Ropes', [item('Rope', 12.5)], { aggregate_reports: [{ report_id: 'AR-1' }] })
  stored = [opened]
  const first = await open('Q-1')
  first.form.value.service_charge = '80'
  // It is no draft any more, so saving must neither send nor ask, but leave the screen and say
  // that the changes are kept.
  stored = [{ ...opened, status: 'quoted' }]
  await first.save()
  expect(backOr).toHaveBeenCalled()
  expect([openQuestion.value, sent, shownToast.value?.text]).toEqual([
    null,
    [],
    translate('common.closedKept'),
  ])
  close()

  // It was returned.
  stored = [opened]
  // As a draft it opens with the 80 from the phone, not with the 100.00 of the server.
  const again = await open('Q-1')
  await vi.waitFor(() => expect(again.form.value.service_charge).toBe('80'))
  // Clears what is kept for this quotation.
  await again.discard()
  close()
})

test('a quotation that arrived is known again, whatever the server makes of its numbers and the order of its reports', async () => {
  isLost = true
  const writing = await open('')
  // The reports are in the opposite order to the one the server will store.
  Object.assign(writing.form.value, {
    service_charge: '100',
    reports: [{ report_id: 'AR-2' }, { report_id: 'AR-1' }],
    rows: [buildEditableItem(item('Rope', 12.5), 0)],
  })
  writing.form.value.period.choice = 'C-1'
  await writing.save()
  // Saving ends well despite the lost answer, and there is one quotation on the server, not two.
  expect([writing.isOpen.value, stored.length]).toEqual([false, 1])
})

test('a photo that was on its way when its form was left is still on its way when it is opened again', async () => {
  let arrive!: (address: string) => void
  // The upload hangs until the test calls `arrive`, so the form can be left in between.
  vi.mocked(uploadImage).mockReturnValue(new Promise((resolve) => (arrive = resolve)))
  const first = await open('')
  first.form.value.rows = [buildEditableItem(item('Rope', 12.5), 0)]
  first.photos.add(groupRows(first.form.value.rows)[0]!, 'before', ['local://a/a.jpg'])
  // The form has to be stored with the local address before the screen closes, or the second one
  // would know nothing of the photo.
  await vi.waitFor(async () => expect(await first.keep()).toBe(true))
  close()

  const again = await open('')
  await vi.waitFor(() => expect(again.photos.sending.value).toEqual(['local://a/a.jpg']))
  arrive('/a.jpg')
  await vi.waitFor(() => expect(again.form.value.rows[0]!.before).toEqual(['/a.jpg']))
  // The second form waits for the upload that is already running and starts no other.
  expect(uploadImage).toHaveBeenCalledOnce()
})
