/** What the order cost: the server's sums, and the lines that people add. */
import { computed, ref } from 'vue'
import {
  costProblem,
  emptyCost,
  readCostLines,
  useCostOptions,
  useCostWrite,
  withLine,
  type TriedCost,
} from '@/components/cost-form/cost'
import { useBusy } from '@/composables/screen/busy'
import { useLoad } from '@/composables/reading/load'
import { useDraft } from '@/composables/writing/drafts'
import { toast } from '@/platform/toast'
import { path } from '@/utils/server/address'
import { apiRequest } from '@/utils/api'
import { failureText, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'

const t = (key: string) => translate(`workorderDetail.costSection.${key}`)
export const sums = ['material', 'labor', 'outsource', 'other', 'total'] as const

/** Who may not see costs has none: asking again would change nothing. */
function noneWhenForbidden(error: unknown): null {
  if (statusOf(error) === 403) return null
  throw error
}

export function useCosts(orderId: string) {
  const isOpen = ref(false)
  const entry = ref(emptyCost())
  const { busy, run } = useBusy()
  const tried: TriedCost = { unsure: {} }
  const write = useCostWrite(tried)
  const isStarted = computed(() => JSON.stringify(entry.value) !== JSON.stringify(emptyCost()))
  const draft = useDraft({
    type: 'cost',
    read: () => ({ entry: entry.value, tried }),
    show(kept) {
      entry.value = kept.entry
      Object.assign(tried, kept.tried)
    },
    isStarted: () => isStarted.value,
  })
  const options = useCostOptions()

  const lines = useLoad(async () => (await readCostLines(orderId).catch(noneWhenForbidden)) ?? [], {
    kept: () => orderId && `costs of ${orderId}`,
  })
  /** Lines that may lack some by now would take another's new one for that of the next write. */
  const freshLines = () => (lines.loading.value || lines.failed.value ? undefined : lines.value.value)
  const summary = useLoad(
    () =>
      apiRequest<Record<string, unknown> | null>(path`/api/v1/cost/work-orders/${orderId}/summary`).catch(
        noneWhenForbidden,
      ),
    { kept: () => orderId && `cost sums of ${orderId}` },
  )
  const load = async () => void (await Promise.all([lines.load(), summary.load()]))
  const renew = async () => void (await Promise.all([lines.renew(), summary.renew()]))

  function close(): void {
    isOpen.value = false
    entry.value = emptyCost()
    void draft.drop()
  }

  async function send(): Promise<void> {
    try {
      const writing = write(orderId, entry.value, freshLines())
      void draft.keep()
      const line = await writing
      if (lines.value.value) lines.set(withLine(lines.value.value, line))
    } catch (error) {
      writeLog('error', 'pages/workorder-detail', '添加费用失败:', error)
      toast(failureText(error, { server: true, fallback: t('addFailed') })!)
      return
    }
    toast(t('addSuccess'), { icon: 'success' })
    close()
    void renew()
  }

  return {
    isOpen,
    entry,
    options,
    busy,
    lines,
    failed: computed(() => lines.failed.value || summary.failed.value),
    figures: computed(() =>
      sums.map((name) => ({ name, amount: Number(summary.value.value?.[`${name}_cost`]) || 0 })),
    ),
    isStarted,
    isComplete: computed(() => !costProblem(entry.value)),
    load,
    renew,
    open(): void {
      entry.value = emptyCost()
      isOpen.value = true
      void draft.open(orderId)
    },
    close,
    submit: () => run(send),
  }
}
export type Costs = ReturnType<typeof useCosts>
