/** What a request can be for, and who supplies it. */
import { usePartList } from '@/components/material-form/part-list'
import { useOptions } from '@/composables/reading/options'
import type { Option } from '@/types'
import {
  apiRequest,
  getDepartmentOptions,
  getDepartmentTree,
  getEquipments,
  getSupplierOptions,
  getWorkOrders,
} from '@/utils/api'
import { readList, type Row } from '@/utils/server/replies'
import { buildOptions, flattenTree } from '@/utils/text/options'

const rowsOf = (reply: unknown) => readList<Row>(reply, ['items', 'data', 'history'])
const withHint = (options: Option<Row>[], hint: (option: Option<Row>) => unknown) =>
  options.map((option) => ({ ...option, hint: String(hint(option) || '') }))

const departmentFields = { id: ['department_id', 'value', 'id'], name: ['name', 'label'] }

async function readDepartments() {
  const rows = await getDepartmentOptions().then(rowsOf, () => [])
  const options = flattenTree(rows, { ...departmentFields, parentId: ['parent_id', 'parentId'] })
  if (options.length) return options
  return flattenTree(await getDepartmentTree(), { ...departmentFields, children: 'children' })
}

const firstPage = { page: 1, page_size: 200 }

export function useChoices() {
  const equipment = (rows: Row[]) =>
    withHint(buildOptions(rows, ['equipment_id', 'value', 'id'], ['name', 'label']), ({ value }) => value)
  const orders = (rows: Row[]) =>
    withHint(buildOptions(rows, ['work_order_id', 'value', 'id'], ['title', 'label']), ({ value }) => value)
  return {
    departments: useOptions(readDepartments),
    equipment: useOptions(async () => equipment(rowsOf(await apiRequest('/api/v1/equipment/options'))), {
      fallback: async () => equipment((await getEquipments(firstPage)).rows),
    }),
    orders: useOptions(async () => orders(rowsOf(await apiRequest('/api/v1/work-orders/options'))), {
      fallback: async () => orders((await getWorkOrders(firstPage)).rows),
    }),
    suppliers: useOptions(async () =>
      withHint(
        buildOptions(
          rowsOf(await getSupplierOptions()),
          ['supplier_id', 'value', 'id'],
          ['name', 'supplier_name', 'label'],
        ),
        ({ raw }) => raw.code,
      ),
    ),
    parts: usePartList({ equipmentId: () => '', category: () => '' }),
  }
}
export type Choices = ReturnType<typeof useChoices>
