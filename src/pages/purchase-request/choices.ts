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

/**
 * Copies each option instead of changing it. A missing hint becomes an empty string, not the word
 * "undefined".
 */
const withHint = (options: Option<Row>[], hint: (option: Option<Row>) => unknown) =>
  options.map((option) => ({ ...option, hint: String(hint(option) || '') }))

const departmentFields = { id: ['department_id', 'value', 'id'], name: ['name', 'label'] }

/**
 * A failed request and an empty list are treated alike: both lead to the department tree. The
 * first source is flat and links rows by a parent id, the second nests them under `children`. If
 * the tree fails too, the error reaches the caller.
 */
async function readDepartments() {
  const rows = await getDepartmentOptions().catch(() => [])
  const options = flattenTree(rows, { ...departmentFields, parentId: ['parent_id', 'parentId'] })
  if (options.length) return options
  return flattenTree(await getDepartmentTree(), { ...departmentFields, children: 'children' })
}

/** Not every server has them: then the first of the list itself are offered. */
const optionsOf = async (list: 'equipment' | 'work-orders') =>
  readList<Row>(await apiRequest(`/api/v1/${list}/options`))
/**
 * Limits the fallback to one page, so entries beyond the first 200 are not offered.
 */
const firstPage = { page: 1, page_size: 200 }

export function useChoices() {
  // The hint is the option's own id, which tells apart entries of the same name.
  const equipment = (rows: Row[]) =>
    withHint(buildOptions(rows, ['equipment_id', 'value', 'id'], ['name', 'label']), ({ value }) => value)
  const orders = (rows: Row[]) =>
    withHint(buildOptions(rows, ['work_order_id', 'value', 'id'], ['title', 'label']), ({ value }) => value)
  // Equipment and orders fall back to the plain list only when the options request fails, so an
  // empty answer is taken as it is. Suppliers have no fallback, and their hint is the code from
  // the raw row instead of the id.
  return {
    departments: useOptions(readDepartments),
    equipment: useOptions(async () =>
      equipment(await optionsOf('equipment').catch(async () => (await getEquipments(firstPage)).rows)),
    ),
    orders: useOptions(async () =>
      orders(await optionsOf('work-orders').catch(async () => (await getWorkOrders(firstPage)).rows)),
    ),
    suppliers: useOptions(async () =>
      withHint(
        buildOptions(
          await getSupplierOptions(),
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
