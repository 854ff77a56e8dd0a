/** The customers to choose from: one list for every screen that offers them. */
import { computed } from 'vue'
import { getCustomerOptions } from '@/utils/api'
import { firstText } from '@/utils/server/replies'
import { flattenTree, type TreeOption } from '@/utils/text/options'
import { known } from './known'
import type { Load } from './load'
import { useOptions, type Options } from './options'

const name = 'customers'
const ask = async () =>
  flattenTree(await getCustomerOptions(), {
    id: ['value', 'customer_id', 'id'],
    name: ['label', 'name', 'customer_name'],
  })

/** For a field: read when it is needed. */
export const useCustomers = () => useOptions(ask, { shared: name })

const withCode = (option: TreeOption): TreeOption => {
  const code = firstText(option.raw, ['code'])
  // What other lists show may have the code in it.
  const plain = firstText(option.raw, ['name', 'label']) || option.label
  return code ? { ...option, label: `${plain} (${code})` } : option
}

/** The same as reports and quotations name them: "North Plant (NP-01)". */
export function useCodedCustomers(): Options<TreeOption> {
  const customers = useCustomers()
  return {
    ...customers,
    options: computed(() => customers.options.value.map(withCode)),
    ensure: async () => (await customers.ensure()).map(withCode),
  }
}

/** The list itself, for who reads it afresh. */
export const knownCustomers = (): Load<TreeOption[]> => known(name, ask)
