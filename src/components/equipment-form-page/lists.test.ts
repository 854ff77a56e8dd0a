/*
 * Builds two lists from the same row and compares their labels. Customers take the English name
 * from `name_i18n`, while manufacturers keep the plain one. The locale is fixed to English, so the
 * difference comes from the lists alone.
 */
import { expect, it, vi } from 'vitest'
import { useLists } from './lists'

const named = { id: 'X-1', name: '华工', name_i18n: { en: 'Huagong' } }
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  getManufacturerOptions: async () => [named],
  getCustomerOptions: async () => [named],
}))
vi.mock('@/utils/i18n', async (original) => ({
  ...(await original<object>()),
  getCurrentLocale: () => 'en',
}))

it("offers names in the user's language, but where the name itself is stored", async () => {
  const { customers, manufacturers } = useLists()
  await Promise.all([customers.ensure(), manufacturers.ensure()])
  const labels = [customers, manufacturers].map((list) => list.options.value[0]?.label)
  expect(labels).toEqual(['Huagong', '华工'])
})
