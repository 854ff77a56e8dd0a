/*
 * Mounts the cost form with mocked option lists and checks the text that its first list field
 * shows for a stored line.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { costEntryOf, useCostOptions } from './cost'
import CostForm from './CostForm.vue'

vi.mock('@/utils/api', () => ({
  getLaborRateOptions: async () => [{ id: 'R-1', name: 'Night shift', rate_per_hour: 90 }],
  getSupplierOptions: async () => [{ id: 'S-1', name: 'Crane Rental' }],
}))

// S-gone isn't among the suppliers the mock returns, so the field shows a dash.
it.each([
  [{ cost_type: 'labor', labor_rate_id: 'R-1' }, 'Night shift (¥90.00/h)'],
  [{ cost_type: 'outsource', supplier_id: 'S-1' }, 'Crane Rental'],
  [{ cost_type: 'outsource', supplier_id: 'S-gone' }, '-'],
])('names what the line %o is about, though nobody has opened the list', async (line, name) => {
  const form = mount(CostForm, { props: { modelValue: costEntryOf(line), options: useCostOptions() } })
  await flushPromises()
  expect(form.find('[aria-haspopup=listbox]').text()).toBe(name)
})
