/** Who has changed a shift, and how. */
import { shallowRef } from 'vue'
import { useLoad } from '@/composables/reading/load'
import { toast } from '@/platform/messages/toast'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { path } from '@/utils/server/address'
import { statusOf } from '@/utils/server/failure'
import { readList } from '@/utils/server/replies'
import { t, type ShiftSchedule } from './shifts'

export interface ShiftChange {
  action?: string
  operator_name?: string
  operator_id?: string
  operated_at?: string
  before_summary?: string
  after_summary?: string
  comment?: string
}

/**
 * open() sets the shift and loads its changes; load() can be called again for the same shift after
 * a failure.
 */
export function useHistory() {
  const shift = shallowRef<ShiftSchedule | null>(null)
  const changes = useLoad(
    async (id: string) => {
      // A shift without an id fails here instead of asking for an address with a gap in it.
      if (!id) throw new Error('no record')
      try {
        const reply = await MobileAuth.get(path`/api/v1/shift-schedules/${id}/history`)
        return readList<ShiftChange>(reply, ['items'])
      } catch (error) {
        // No history on the server counts as an empty one, not as a failure.
        if (statusOf(error) === 404) return []
        throw error
      }
    },
    {
      about: () => shift.value,
      failed(error) {
        // Without the right, the history closes again and a message says why. Other failures are
        // logged and leave the shift open.
        if (statusOf(error) !== 403) {
          writeLog('error', 'pages/calendar', '[Calendar] history not loaded:', error)
          return
        }
        shift.value = null
        toast(t('noHistoryPerm'), { duration: 2500 })
      },
    },
  )
  const load = () => changes.load(shift.value?.schedule_id ?? '')
  return {
    shift,
    changes,
    load,
    open(wanted: ShiftSchedule): void {
      shift.value = wanted
      void load()
    },
    close(): void {
      shift.value = null
      // Otherwise the changes of this shift would still be held when the next one is opened.
      changes.clear()
    },
  }
}
