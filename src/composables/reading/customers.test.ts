/*
 * Checks how coded customers are labelled when an entry has a name, only a label, or no code.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useCodedCustomers } from './customers'

vi.mock('@/utils/api', () => ({
  // The first label already contains its code, so `name` must win over `label`.
  getCustomerOptions: async () => [
    { customer_id: 'C-1', code: 'NP-01', name: 'North Plant', label: 'NP-01 North Plant' },
    { customer_id: 'C-2', code: 'PO-02', label: 'Port' },
    { customer_id: 'C-3', label: 'Yard' },
  ],
}))

it('names each customer with its code once', async () => {
  const scope = effectScope()
  const customers = await scope.run(useCodedCustomers)!.ensure()
  expect(customers.map(({ label }) => label)).toEqual(['North Plant (NP-01)', 'Port (PO-02)', 'Yard'])
  scope.stop()
})
