/** The handovers of a tenant, and what the list is narrowed down to. */
import { computed, reactive, ref } from 'vue'
import { emptyPeriod } from '@/components/period-sheet/period'
import { usePagedList } from '@/composables/reading/paged-list'
import type { PendingItem, ShiftHandover } from '@/types'
import { getShiftHandovers } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { can } from '@/utils/permissions'
import { statusOf } from '@/utils/server/failure'
import { firstText } from '@/utils/server/replies'
import { searchPage } from '@/utils/server/search-page'
import { handoverShift } from '@/vocabulary/workforce'

export type { PendingItem, ShiftHandover }

/**
 * Keys are given without their prefix: t('creator') looks up shiftHandover.creator.
 */
export const t = (key: string, values?: Record<string, string | number>) =>
  translate(`shiftHandover.${key}`, values)

export const mayManage = () => can('shift_handover:manage')
/** Only a draft changes. */
export const isOpen = (handover: ShiftHandover) => handover.status === 'draft' && mayManage()

export const titleOf = ({ handover_date, shift_type }: ShiftHandover) =>
  `${handover_date} ${handoverShift.tag(shift_type).text}`
/**
 * A handover without pending items, absent or null, gives an empty list, so callers can loop over
 * the result without a check.
 */
export const itemsOf = (handover: ShiftHandover): PendingItem[] => handover.pending_items ?? []
/**
 * Names go before ids: a leader with no username and no name is shown by leader_id, and one with
 * none of the three as '-'.
 */
export const people = (handover: ShiftHandover) => [
  { label: t('creator'), text: firstText(handover, ['created_by_username', 'created_by_name']) || '-' },
  { label: t('leader'), text: firstText(handover, ['leader_username', 'leader_name', 'leader_id']) || '-' },
  { label: t('department'), text: firstText(handover, ['department_name', 'department_id']) || '-' },
]

const idOf = (row: ShiftHandover) => row.handover_id

export function useHandovers() {
  const keyword = ref('')
  const period = ref(emptyPeriod())
  const chosen = reactive({ shift: '', status: '' })
  /** What was typed counts with the next search, also by another filter. */
  const searched = ref('')
  // Period, shift and status count as soon as they are set, while the word comes from searched and
  // not from what is being typed.
  const wanted = computed(() => ({
    keyword: searched.value,
    start_date: period.value.from,
    end_date: period.value.to,
    shift_type: chosen.shift,
    status: chosen.status,
  }))
  // One filled filter is enough: a chosen shift alone makes this true.
  const narrowed = computed(() => Object.values(wanted.value).some(Boolean))

  const list = usePagedList<ShiftHandover>({
    id: idOf,
    // All five filters as one text, which differs as soon as one of them does. The page number is
    // not part of it.
    about: () => JSON.stringify(wanted.value),
    // The name 'handovers' is given only while no filter is set.
    kept: () => (narrowed.value ? '' : 'handovers'),
    async load(page) {
      try {
        // The keyword stands after the spread, so the word handed in by searchPage replaces the
        // one in wanted, while the other filters stay as they are.
        return await searchPage(searched.value, idOf, (word) =>
          getShiftHandovers({ page, page_size: 50, ...wanted.value, keyword: word }),
        )
      } catch (error) {
        // A 403 becomes an empty last page and so never leaves load as an error. Every other
        // failure is thrown on.
        if (statusOf(error) === 403) return { rows: [], more: false }
        throw error
      }
    },
    failed(error) {
      writeLog('error', 'pages/shift-handover', '[Handover] list not loaded:', error)
      return translate('common.loadFailed')
    },
  })
  return {
    keyword,
    period,
    chosen,
    narrowed,
    list,
    search(): void {
      // Copied before loading, because load reads searched and not keyword: the other way round
      // the old word could be sent.
      searched.value = keyword.value
      void list.load()
    },
  }
}
