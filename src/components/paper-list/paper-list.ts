/** Reports and quotations as lists: what the server sends, page by page, in one state, for a customer and a period. */
import { computed, ref } from 'vue'
import { emptyPeriod, type Period } from '@/components/period-sheet/period'
import { usePagedList } from '@/composables/reading/paged-list'
import { useReload } from '@/composables/reading/reload'
import { useBus } from '@/platform/bus'
import type { PaperParams } from '@/utils/api'
import { writeLog } from '@/utils/log'
import { failureText, statusOf } from '@/utils/server/failure'
import type { Page } from '@/utils/server/replies'

export interface Papers<T> {
  read(params: PaperParams): Promise<Page<T>>
  /** '' for a record without an id. */
  idOf(row: T): string
  /** Read when a load fails, in the language of the moment. */
  texts(): { refused: string; failed: string }
}

export function usePapers<T>({ read, idOf, texts }: Papers<T>) {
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
    load: (page) => read({ page, page_size: 20, ...choice() }),
    failed(error) {
      writeLog('warn', 'components/paper-list', '[Papers]', error)
      const { refused, failed } = texts()
      return failureText(error, failed, { status: { 403: refused }, server: false })
    },
  })
  void list.load()
  // The other company doesn't know this customer: nothing of its own would show.
  useBus('tenant-changed', () => (period.value = { ...period.value, choice: '', name: '' }))
  useBus('paper-deleted', (id) => list.update((rows) => rows.filter((row) => idOf(row) !== id)))
  useReload(list, { lists: ['aggregate-reports', 'quotations', 'approvals'], onReturn: true })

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
