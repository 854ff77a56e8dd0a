/** What is entered about a cost line. What one screen has kept of it comes back on any other that has its form. */
import { computed, ref } from 'vue'
import { useDraft } from '@/composables/writing/drafts'
import { newTried } from '@/composables/writing/sure-write'
import { translate } from '@/utils/i18n'
import {
  costEntryOf,
  costProblem,
  emptyCost,
  lineId,
  useCostWrite,
  type CostEntry,
  type CostLine,
  type TriedCost,
} from './cost'

interface KeptCost {
  entry: CostEntry
  editing?: string
  known?: CostEntry[]
  /** In place of `known`, in what older versions have kept. */
  begun?: CostEntry
}

export function useCostEntry() {
  const entry = ref(emptyCost())
  /** The line that is changed; '' for a new one. */
  const editing = ref('')
  /** What the form held when it was opened, followed by what was sent from it. */
  const known = ref([emptyCost()])
  const tried = newTried<TriedCost>()
  const write = useCostWrite(tried)
  const isStarted = computed(() => JSON.stringify(entry.value) !== JSON.stringify(known.value[0]))
  const draft = useDraft<KeptCost>({
    type: 'cost',
    tried,
    read: () => ({ entry: entry.value, editing: editing.value, known: known.value }),
    show(kept) {
      entry.value = kept.entry
      editing.value = kept.editing ?? ''
      known.value = kept.known ?? [kept.begun ?? emptyCost()]
    },
    isStarted: () => isStarted.value,
  })

  function reset(): void {
    entry.value = emptyCost()
    known.value = [emptyCost()]
    editing.value = ''
  }

  return {
    entry,
    editing,
    isStarted,
    isKept: draft.isKept,
    /** What keeps it from being sent. */
    problem: computed(() => {
      const key = costProblem(entry.value)
      return key !== null && translate(key)
    }),
    reset,
    /** What is entered next is another line, unless it is the same again. */
    drop(): Promise<void> {
      Object.assign(tried, { sent: undefined, made: undefined })
      return draft.drop()
    },
    /** The form is open for this order. */
    open(orderId: string): void {
      reset()
      void draft.open(orderId)
    },
    edit(line: CostLine): void {
      entry.value = costEntryOf(line)
      known.value = [costEntryOf(line)]
      editing.value = lineId(line)
    },
    /** When a colleague has deleted the line, what was entered can still be added as a new one. */
    follow(lines: readonly CostLine[]): void {
      if (lines.some((line) => lineId(line) === editing.value)) return
      editing.value = ''
      known.value = [emptyCost()]
    },
    /** Resolves with the server's line; without one it isn't sent. `shown`: the order's lines, if they are known. */
    send(orderId: string, shown?: readonly CostLine[]): Promise<CostLine | undefined> {
      const change = editing.value ? { item: editing.value, known: known.value } : undefined
      known.value = [...known.value, { ...entry.value }]
      return draft.send(() => write(orderId, entry.value, shown, change), !change)
    },
  }
}
