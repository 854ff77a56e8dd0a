/** What the order cost: the server's sums, and the lines that people add. */
import { computed, ref } from 'vue'
import {
  costBody,
  costProblem,
  emptyCost,
  isSameCost,
  lineId,
  useCostOptions,
  type CostLine,
} from '@/components/cost-form/cost'
import { useBusy } from '@/composables/busy'
import { useLoad } from '@/composables/load'
import { useSureWrite } from '@/composables/sure-write'
import { toast } from '@/platform/toast'
import { path } from '@/utils/address'
import { addWorkOrderCostItem, apiRequest, getWorkOrderCostItems } from '@/utils/api'
import { failureText, statusOf } from '@/utils/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { readList } from '@/utils/replies'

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
  const write = useSureWrite<unknown>()
  const options = useCostOptions()

  const readLines = async () =>
    readList<CostLine>(await getWorkOrderCostItems(orderId).catch(noneWhenForbidden))
  const lines = useLoad(readLines)
  const summary = useLoad(() =>
    apiRequest<Record<string, unknown> | null>(path`/api/v1/cost/work-orders/${orderId}/summary`).catch(
      noneWhenForbidden,
    ),
  )
  const load = async () => void (await Promise.all([lines.load(), summary.load()]))
  const renew = async () => void (await Promise.all([lines.renew(), summary.renew()]))

  /** The lines from before the form was sent. They stay the same until it is opened anew, whatever is read meanwhile. */
  let before: Set<string> | null = null

  async function send(): Promise<void> {
    const body = costBody(entry.value)
    try {
      const known = (before ??= new Set((lines.value.value ?? (await readLines())).map(lineId)))
      await write(
        JSON.stringify(body),
        () => addWorkOrderCostItem(orderId, body),
        async () => (await readLines()).find((line) => isSameCost(line, body) && !known.has(lineId(line))),
      )
    } catch (error) {
      writeLog('error', 'pages/workorder-detail', '添加费用失败:', error)
      toast(failureText(error, { server: true, fallback: t('addFailed') })!)
      return
    }
    toast(t('addSuccess'), { icon: 'success' })
    isOpen.value = false
    entry.value = emptyCost()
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
    isStarted: computed(() => JSON.stringify(entry.value) !== JSON.stringify(emptyCost())),
    isComplete: computed(() => !costProblem(entry.value)),
    load,
    renew,
    open(): void {
      before = null
      entry.value = emptyCost()
      isOpen.value = true
    },
    submit: () => run(send),
  }
}
export type Costs = ReturnType<typeof useCosts>
