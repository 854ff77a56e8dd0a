/** Counting the stock: the open counts, the lines of the chosen one, and what is found for each. */
import { computed, proxyRefs, ref, shallowRef } from 'vue'
import { labelScanTexts, scanCode } from '@/composables/asking/scan'
import { useLatest } from '@/composables/reading/latest'
import { useLoad } from '@/composables/reading/load'
import { useReload } from '@/composables/reading/reload'
import { useBusy } from '@/composables/screen/busy'
import { merging } from '@/composables/writing/merging'
import { failureWords } from '@/composables/writing/failure-words'
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import { toast } from '@/platform/messages/toast'
import { getCount, getOpenCounts, recordCount, type CountResource } from '@/utils/api'
import { labelled, translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { timeLeft } from '@/utils/offline/requests'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { anyHolds } from '@/utils/text/match'
import { within } from '@/utils/within'
import { useCountLines, type CountLine } from './lines'

interface CountTask {
  inventory_id: string
  name?: string | null
  planned_date?: string | null
  [figure: string]: unknown
}

/** What differs between the counts. */
interface CountKind<L extends CountLine> {
  resource: CountResource
  texts: 'inventory' | 'sparePartInventory'
  isPending(line: L): boolean
  differs(line: L): boolean
  /** What is found for a line, with the text keys of its names. */
  found: Partial<Record<keyof L & string, string>>
  /** What a typed word is looked for in. */
  searched: readonly (keyof L & string)[]
  /** The figure of a task that tells how many lines it has. */
  total: string
  /** A count that was closed elsewhere stays on the screen, and each refresh tells when none is open. */
  staysOpen: boolean
}

type CountTab = 'all' | 'pending' | 'counted' | 'diff'

/** Servers write 21 as "21.00", and an empty remark as none. */
const isSame = (now: unknown, sent: unknown) =>
  typeof sent === 'number' ? Number(now ?? NaN) === sent : (now || null) === sent

export function useCount<L extends CountLine>(kind: CountKind<L>) {
  const t = (key: string) => translate(`${kind.texts}.${key}`)
  const say = failureWords()
  const area = kind.texts === 'inventory' ? 'Inventory' : 'SparePartInventory'
  const log = (level: 'warn' | 'error', what: string, error: unknown) =>
    writeLog(level, 'components/count-screen', `[${area}] ${what} error:`, error)
  function fail(what: string, text: string, error: unknown): void {
    log('error', what, error)
    toast(say(error, t(text)))
  }

  const taskId = ref('')
  const tab = ref<CountTab>('all')
  const keyword = ref('')
  /** The line whose sheet is open, with the count to which it belongs. */
  const opened = shallowRef<{ taskId: string; line: L } | null>(null)

  const tasks = useLoad(async () => (await getOpenCounts<CountTask>(kind.resource)).items ?? [], {
    failed(error) {
      // The screen itself says so while it has nothing else to show.
      if (tasks.value.value) fail('loadTasks', 'loadTasksFailed', error)
      else log('error', 'loadTasks', error)
    },
  })
  const task = computed(() => tasks.value.value?.find((one) => one.inventory_id === taskId.value))
  const figure = (name: string) => Number(task.value?.[name]) || 0
  const lines = useCountLines<L>(kind.resource, taskId, (error) => log('error', 'loadItems', error))
  const { list } = lines

  function choose(id: string): void {
    if (id === taskId.value) return
    taskId.value = id
    tab.value = 'all'
    keyword.value = ''
    lines.clear()
    if (id) void lines.load()
  }

  async function readTasks(how: 'load' | 'renew'): Promise<void> {
    const open = await tasks[how]()
    if (!open || !taskId.value || task.value) return
    if (!kind.staysOpen) choose('')
    else if (how === 'load' && open.length === 0) toast(t('noActiveTasks'))
  }
  const figures = useLatest()
  /** The list of counts may lag behind the count itself. */
  async function readTask(): Promise<void> {
    const id = taskId.value
    const isCurrent = figures.start()
    try {
      const fresh = await getCount<CountTask | null>(kind.resource, id)
      const known = tasks.value.value ?? []
      if (fresh && isCurrent() && id === taskId.value) {
        tasks.set(known.map((one) => (one.inventory_id === id ? fresh : one)))
      }
    } catch (error) {
      log('warn', 'refresh detail', error)
    }
  }
  async function read(how: 'load' | 'renew'): Promise<void> {
    await readTasks(how)
    if (!taskId.value) return
    await Promise.all([kind.staysOpen || readTask(), lines[how === 'load' ? 'refresh' : 'renew']()])
  }

  const scans = useLatest()
  /** Nothing of another tenant stays. */
  function begin(): void {
    opened.value = null
    scans.drop()
    choose('')
    tasks.clear()
    void readTasks('load')
  }

  const byTab = computed((): Record<CountTab, L[]> => {
    const all = list.rows.value
    const counted = all.filter((line) => !kind.isPending(line))
    return { all, pending: all.filter(kind.isPending), counted, diff: counted.filter(kind.differs) }
  })
  const rows = computed(() =>
    byTab.value[tab.value].filter((line) =>
      anyHolds(
        kind.searched.map((field) => line[field]),
        keyword.value,
      ),
    ),
  )

  const saving = useBusy()
  const tried: Tried = { unsure: {} }
  const write = useSureWrite<true>(tried)
  /** What was sent of each line without a word of success. */
  const sent = new Map<string, object[]>()
  let openedAt = 0

  /** With what somebody else has found for the same line since it was opened. Null when it isn't to be sent. */
  async function withOthers(
    line: L,
    own: Record<string, unknown>,
    earlier: readonly object[],
  ): Promise<Record<string, unknown> | null> {
    // Its sheet may have been open for as long as it takes to count a shelf. Whoever counts line after line doesn't wait
    // until all are read again.
    if (Date.now() - openedAt > 10_000) await within(2000, lines.renewOld(3000)).catch(() => {})
    const now = list.rows.value.find((one) => one.id === line.id)
    if (!now) return own
    const plain = (state: object) =>
      Object.fromEntries(
        Object.entries(own).map(([field, value]) => {
          const found = state[field as never] as unknown
          return [field, typeof value === 'number' && (found ?? null) !== null ? Number(found) : found]
        }),
      )
    const theirs = plain(now)
    const names = Object.entries(theirs).map(([field, found]) => {
      const name = t(kind.found[field as keyof L & string] ?? '')
      return [field, typeof found === 'number' ? labelled(name, String(found)) : name]
    })
    // Each save says anew what lies there, also when nobody has touched it. An untouched remark says nothing.
    const untouched = { remark: line['remark' as keyof L] }
    const { fields, mayReplace } = merging()
    const before = [untouched, line, ...earlier].map(plain)
    const both = fields(theirs, own, before, Object.fromEntries(names), ['remark'])
    return (await mayReplace()) ? both : null
  }

  async function save(entered: Record<string, unknown>, shown: Partial<L>): Promise<void> {
    const { taskId: id, line } = opened.value!
    const key = `${id} ${line.id}`
    const earlier = sent.get(key) ?? []
    const body = await withOthers(line, entered, earlier)
    if (!body) return
    sent.set(key, [...earlier, entered])
    // The first try of what was corrected may still arrive, and would put it back.
    const attempt = tried.unsure[key]
    const isCorrected = JSON.stringify(earlier.at(-1)) !== JSON.stringify(entered)
    if (attempt && isCorrected) await new Promise((resolve) => setTimeout(resolve, timeLeft({ attempt })))
    const holds = (one: L) =>
      Object.entries(body).every(([field, value]) => isSame(one[field as keyof L], value))
    try {
      await write(
        key,
        async () => {
          await recordCount(kind.resource, id, line.id, body)
          return true
        },
        // A line that nobody has counted may hold nothing, too.
        async () =>
          (await lines.readAll(id)).some((one) => one.id === line.id && !kind.isPending(one) && holds(one)) ||
          undefined,
      )
    } catch (error) {
      fail('submitCount', 'countFailed', error)
      // Somebody may have closed the count.
      if (isRefusal(statusOf(error))) void read('renew')
      return
    }
    sent.delete(key)
    opened.value = null
    toast(t('countSuccess'), { icon: 'success' })
    if (id !== taskId.value) return
    lines.record(line.id, { ...body, ...shown } as Partial<L>)
    void read('renew')
  }

  return proxyRefs({
    kind,
    t,
    fail,
    tasks,
    task,
    taskId: computed({ get: () => taskId.value, set: choose }),
    figure,
    /** Above 100 when more was counted than expected; null without anything to count. */
    percent: computed(() => {
      const total = figure(kind.total)
      return total > 0 ? Math.round((figure('total_counted') / total) * 100) : null
    }),
    list,
    tab,
    keyword,
    byTab,
    rows,
    /** In the setup of a screen whose user may see counts. */
    start(): void {
      begin()
      useReload({ load: begin, renew: () => read('renew'), failed: tasks.failed }, { onReturn: true })
    },
    refresh: () => read('load'),
    /** A count's lines as they are now, which the list shows, too. Undefined when they can't be read, which is told. */
    async readAgain(id: string): Promise<L[] | undefined> {
      try {
        const now = await lines.readAll(id)
        if (id === taskId.value) list.update(() => now)
        return now
      } catch (error) {
        fail('prepare complete', 'loadItemsFailed', error)
        return undefined
      }
    },
    /** It was closed here: it isn't offered again, also when the list can't be read anew. */
    forget(id: string): void {
      tasks.set((tasks.value.value ?? []).filter((one) => one.inventory_id !== id))
      if (id === taskId.value) choose('')
      void readTasks('renew')
    },
    /** The scanned text, as soon as its line can be looked for. Null: the user backed out, or was told why. */
    async scan(): Promise<string | null> {
      const isCurrent = scans.start()
      const text = await scanCode(labelScanTexts())
      // Meanwhile a line may have been tapped.
      const isWanted = () => isCurrent() && !opened.value
      return text && isWanted() && (await lines.complete()) && isWanted() ? text : null
    },
    /** Shows the lines that hold a word. */
    narrow(word: string): void {
      tab.value = 'all'
      keyword.value = word
    },
    opened,
    open: saving.whenFree((line: L) => {
      opened.value = { taskId: taskId.value, line }
      openedAt = Date.now()
      // Until it is saved, it is mostly known whether somebody else has counted it.
      void lines.renewOld()
    }),
    close(): void {
      opened.value = null
    },
    saving: saving.busy,
    /** `shown` is what the line shows until the server has judged it. */
    save: (body: Record<string, unknown>, shown: Partial<L>) => saving.run(() => save(body, shown)),
  })
}

export type Count<L extends CountLine> = ReturnType<typeof useCount<L>>
