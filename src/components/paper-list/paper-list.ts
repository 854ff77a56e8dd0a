/** Reports and quotations as lists: what the server sends, page by page, in one state, for a customer and a period. */
import { computed, ref } from 'vue'
import { emptyPeriod, type Period } from '@/components/period-sheet/period'
import { pageOf, usePagedList, type Page } from '@/composables/reading/paged-list'
import { useReload } from '@/composables/reading/reload'
import { useBus } from '@/composables/screen/timers'
import { usePage } from '@/platform/screens/pages'
import { apiRequest } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { query } from '@/utils/server/address'
import { failureText, statusOf } from '@/utils/server/failure'
import { isRecord, readList, readTotal } from '@/utils/server/replies'

const size = 20

/** Without a total the page is the last one. */
export function readPapers<T>(reply: unknown, page: number): Page<T> {
  const payload = isRecord(reply) && isRecord(reply.data) ? reply.data : reply
  const rows = readList<T>(payload, ['items', 'data', 'data.items'])
  return pageOf(rows, page, size, readTotal(payload, ['total', 'count', 'total_count'], 'filled'))
}

export interface Papers<T> {
  /** Where the server lists them. */
  address: string
  /** '' for a record without an id. */
  idOf(row: T): string
  /** Read when a load fails, in the language of the moment. */
  texts(): { refused: string; failed: string }
}

export function usePapers<T>({ address, idOf, texts }: Papers<T>) {
  /** '' is every one. */
  const state = ref('')
  const period = ref<Period>(emptyPeriod())
  const choice = () => {
    const { choice: customer_id, from: date_from, to: date_to } = period.value
    return { status: state.value, customer_id, date_from, date_to }
  }
  const list = usePagedList<T>({
    id: (row) => idOf(row) || JSON.stringify(row),
    about: () => JSON.stringify(choice()),
    load: async (page) =>
      readPapers(await apiRequest(address + query({ page, page_size: size, ...choice() })), page),
    failed(error) {
      writeLog('warn', 'components/paper-list', `[Papers] ${address}:`, error)
      const { refused, failed } = texts()
      return failureText(error, { status: { 403: refused }, fallback: failed })
    },
  })
  void list.load()
  // The other company doesn't know this customer: nothing of its own would show.
  useBus('tenant-changed', () => (period.value = { ...period.value, choice: '', name: '' }))
  useBus('paper-deleted', (id) => list.update((rows) => rows.filter((row) => idOf(row) !== id)))
  const page = usePage()
  useBus('papers-changed', () => page.isTop() && void list.renew())
  // Whatever was made, submitted or counted anew above the list shows on return.
  useReload(list, { onReturn: true })

  return {
    state,
    period,
    list,
    isRefused: computed(() => statusOf(list.error.value) === 403 && !list.rows.value.length),
    show(next: string): void {
      state.value = next
      void list.load()
    },
    clear(): void {
      period.value = emptyPeriod()
      void list.load()
    },
  }
}
