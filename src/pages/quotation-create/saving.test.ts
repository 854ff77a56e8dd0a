import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { beforeAll, expect, test, vi } from 'vitest'
import type { Quotation, QuotationItem } from '@/components/quotation/quotation'
import { openQuestion } from '@/composables/asking/confirm'
import { mountScreen } from '@/platform/test-screen'
import { getQuotation } from '@/utils/api'
import { setLocale } from '@/utils/i18n'
import { formOf, quotationBody, versionOf, type QuotationForm } from './form'
import { isAlike, useSaving } from './saving'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), getQuotation: vi.fn() }))
beforeAll(() => setLocale('zh-CN'))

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
  customer_id: 'C-1',
  quotation_date: '2026-03-02',
  service_charge: '100.00',
  title,
  items,
  ...more,
})

test('two people who change one quotation both keep their changes, and only what both changed is asked about', async () => {
  mountScreen(
    defineComponent(() => () => h('div')),
    'quotation-create',
  )
  const saving = useSaving({ unsure: {} })
  const bodyOf = (form: QuotationForm) => quotationBody(form, [])
  const opened = quotation('Ropes', [item('Rope', '12.50', '/a.jpg'), item('Hook', 9)])
  const own = quotation('Ropes', [item('Rope', 14, '/a.jpg', '/own.jpg')], { service_charge: 80 })
  const save = async (stored: Quotation, answer?: boolean) => {
    vi.mocked(getQuotation).mockResolvedValue({ ...stored })
    const merged = saving.withOthers('Q-1', bodyOf, formOf(own), [formOf(opened)])
    await flushPromises()
    expect(openQuestion.value?.message?.includes('Rope')).toBe(answer === undefined ? undefined : true)
    await openQuestion.value?.answer(answer!)
    const body = await merged
    const items = body?.items.map((one) => [one.part_name, one.unit_price, ...one.before_images].join(' '))
    return body && [body.title, body.service_charge, items]
  }
  expect(await save(opened)).toEqual(['Ropes', 80, ['Rope 14 /a.jpg /own.jpg']])
  const theirs = quotation('Ropes, May', [item('Rope', 12.5, '/theirs.jpg'), item('Hook', 9), item('Oil', 5)])
  expect(await save(theirs)).toEqual(['Ropes, May', 80, ['Rope 14 /own.jpg /theirs.jpg', 'Oil 5']])
  const same = quotation('Ropes', [item('Rope', 13, '/a.jpg')])
  expect(await save(same, false)).toBeNull()
  expect(await save(same, true)).toEqual(['Ropes', 80, ['Rope 14 /a.jpg /own.jpg']])
})

test('a quotation that arrived is known again, also when the server counts its lines in a text', () => {
  const days = { period_start: '2026-03-01', period_end: null, quotation_date: '2026-03-02' }
  const row = { id: 'Q-1', ...days, item_count: '0' } as never
  expect(isAlike(row, { ...days, items: [] })).toBe(true)
  expect(isAlike(row, { ...days, items: [], quotation_date: '2026-03-03' })).toBe(false)
})

test('a save has arrived only when the quotation has the same reports, too', () => {
  const reports = ['AR-2', 'AR-1'].map((aggregate_report_id) => ({ aggregate_report_id }))
  const stored = quotation('Ropes', [item('Rope', '12.50')], { aggregate_reports: reports })
  const sent = versionOf(quotationBody(formOf(stored), []))
  expect(versionOf({ ...stored, aggregate_reports: reports.toReversed() })).toBe(sent)
  expect(versionOf({ ...stored, aggregate_reports: [reports[0]!] })).not.toBe(sent)
})
