/** The lines of the chosen count: all of them, whatever the server sends at a time. */
import type { Ref } from 'vue'
import { useConfirmed } from '@/composables/reading/confirmed'
import { usePagedList, type PagedList } from '@/composables/reading/paged-list'
import { readPages } from '@/composables/reading/pages'
import { loading } from '@/platform/messages/loading'
import { getCountLines, type CountResource } from '@/utils/api'
import { translate } from '@/utils/i18n'

export interface CountLine {
  id: string
  /** As the server computed it. */
  result?: string | null
  remark?: string | null
}

const isSame = (one: object, other: object) => JSON.stringify(one) === JSON.stringify(other)

export function useCountLines<L extends CountLine>(
  resource: CountResource,
  taskId: Readonly<Ref<string>>,
  failed: (error: unknown) => void,
) {
  const recorded = useConfirmed<L>((line) => line.id)
  let reading: Promise<void> = Promise.resolve()
  let readAt = 0
  let renewing: Promise<void> | undefined
  /** What runs was asked for before the last line was recorded. */
  let isOwed = false

  const readAll = (id: string) =>
    readPages(
      (page) => getCountLines<L>(resource, id, page),
      (line) => line.id,
    )

  const list: PagedList<L> = usePagedList<L>({
    id: (line) => line.id,
    about: () => taskId.value,
    async load() {
      const upToDate = recorded.asking()
      const lines = upToDate(await readAll(taskId.value))
      readAt = Date.now()
      // A line that hasn't changed isn't drawn again.
      const shown = new Map(list.rows.value.map((line) => [line.id, line]))
      const rows = lines.map((line) => {
        const before = shown.get(line.id)
        return before && isSame(before, line) ? before : line
      })
      return { rows, more: false }
    },
    failed,
  })
  /** One after the other: on a weak network each recorded line would overtake the reading that the last one has begun. */
  function renew(): Promise<void> {
    isOwed = renewing !== undefined
    if (renewing) return renewing
    const running = list.renew().finally(() => {
      if (renewing !== running) return
      renewing = undefined
      if (isOwed) void renew()
    })
    renewing = running
    return running
  }
  const isKnown = () => list.empty.value || list.rows.value.length > 0

  return {
    list,
    readAll,
    load: () => (reading = list.load()),
    refresh: () => (reading = list.refresh()),
    renew,
    /** Each recorded line has them read again: who counts without a pause needn't read them twice. */
    async renewOld(maxAge = 10_000): Promise<void> {
      if (Date.now() - readAt > maxAge) await (renewing ?? renew())
    },
    clear(): void {
      recorded.clear()
      list.clear()
      renewing = undefined
    },
    record: (id: string, found: Partial<L>) => recorded.change(list, id, found),
    /** Resolves when the last line is there: before that, no code is unknown. False: they couldn't be read. */
    async complete(): Promise<boolean> {
      if (isKnown()) return true
      const end = loading(translate('common.loading'))
      await (list.failed.value ? (reading = list.load()) : reading)
      end()
      return isKnown()
    },
  }
}
