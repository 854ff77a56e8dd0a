import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { expect, test, vi } from 'vitest'
import type { Quotation } from '@/components/quotation/quotation'
import { openQuestion } from '@/composables/asking/confirm'
import { mountScreen } from '@/platform/test-screen'
import { getQuotation } from '@/utils/api'
import { formOf, quotationBody, versionOf } from './form'
import { useSaving } from './saving'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), getQuotation: vi.fn() }))

test("a colleague's version isn't replaced without a question", async () => {
  mountScreen(
    defineComponent(() => () => h('div')),
    'quotation-create',
  )
  const photos = { before_photo_urls: [], before_images: ['/a.jpg'] }
  const priced = (unit_price: unknown): Quotation => ({
    id: 'Q-1',
    customer_id: 'C-1',
    quotation_date: '2026-03-02',
    service_charge: '100.00',
    items: [{ id: 'I-1', part_id: 'P-1', quantity: 2, unit_price, ...photos }],
  })
  const opened = priced('12.50')
  const saving = useSaving({ unsure: {}, known: [versionOf(opened)] })
  const save = async (stored: Quotation, sent: Quotation, answer?: boolean) => {
    vi.mocked(getQuotation).mockResolvedValue({ data: { ...stored } })
    const may = saving.mayReplace('Q-1', quotationBody(formOf(sent), []))
    await flushPromises()
    expect(Boolean(openQuestion.value)).toBe(answer !== undefined)
    await openQuestion.value?.answer(answer!)
    return may
  }
  expect(await save(opened, priced(13))).toBe(true)
  // That has arrived without a reply.
  expect(await save(priced(13), priced(14))).toBe(true)
  expect(await save(priced(99), priced(15), false)).toBe(false)
  expect(await save(priced(99), priced(15), true)).toBe(true)
  expect(await save(priced(99), priced(16))).toBe(true)
})
