/** The customers to choose from: one list for every screen that offers them. */
import { getCustomerOptions } from '@/utils/api'
import { readList, type Row } from '@/utils/server/replies'
import { flattenTree, type TreeOption } from '@/utils/text/options'
import { known } from './known'
import type { Load } from './load'
import { useOptions } from './options'

const name = 'customers'
const ask = async () =>
  flattenTree(readList<Row>(await getCustomerOptions()), {
    id: ['value', 'customer_id', 'id'],
    name: ['label', 'name', 'customer_name'],
  })

/** For a field: read when it is needed. */
export const useCustomers = () => useOptions(ask, { shared: name })

/** The list itself, for who reads it afresh. */
export const knownCustomers = (): Load<TreeOption[]> => known(name, ask)
