/** What the lists of the task center are narrowed down to. Both views share it. */
import { faFileLines } from '@fortawesome/free-solid-svg-icons'
import { computed, reactive } from 'vue'
import { translate } from '@/utils/i18n'
import { markedTypes } from '@/vocabulary/inspection-types'
import { orderType } from '@/vocabulary/order-types'

const statusKeys = {
  all: 'tasks.statusAll',
  pending: 'tasks.statusPending',
  pending_approval: 'tasks.statusPendingApproval',
  'in-progress': 'tasks.statusInProgress',
  completed: 'tasks.statusCompleted',
  cancelled: 'tasks.statusCancelled',
  rated: 'tasks.statusRated',
}

const childrenKeys = { false: 'tasks.hideHierarchyChildren', true: 'tasks.showHierarchyChildren' }

function optionsOf<T extends string>(keys: Record<T, string>) {
  return (Object.keys(keys) as T[]).map((value) => ({ value, label: translate(keys[value]) }))
}

export interface TaskFilters {
  search: string
  status: keyof typeof statusKeys
  type: 'all' | keyof typeof orderType.words
  /** Whether single orders that belong to a group are listed too; sent as this text. */
  children: 'true' | 'false'
}

export function useFilters() {
  const filters = reactive<TaskFilters>({ search: '', status: 'all', type: 'all', children: 'false' })
  return {
    filters,
    statusOptions: computed(() => optionsOf(statusKeys)),
    typeOptions: computed(() =>
      [{ value: 'all', label: translate('tasks.typeAll') }, ...orderType.options()].map(
        ({ value, label }) => ({
          value,
          label,
          icon: markedTypes.includes(value) ? faFileLines : undefined,
        }),
      ),
    ),
    childrenOptions: computed(() => optionsOf(childrenKeys)),
  }
}

/** The part of a request that the filters make; what isn't set isn't sent. */
export const filterParams = ({ search, status, type }: TaskFilters) => ({
  search: search.trim() || undefined,
  status: status === 'all' ? undefined : status,
  type: type === 'all' ? undefined : type,
})
