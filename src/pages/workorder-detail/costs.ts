/** What the order cost: the server's sums, and the lines that people add. */
import { computed, ref } from 'vue'
import { useCostOptions, withLine } from '@/components/cost-form/cost'
import { useCostEntry } from '@/components/cost-form/entry'
import { useBusy } from '@/composables/screen/busy'
import { useLoad } from '@/composables/reading/load'
import { failureWords } from '@/composables/writing/failure-words'
import { toast } from '@/platform/messages/toast'
import { path } from '@/utils/server/address'
import { apiRequest, getWorkOrderCostItems } from '@/utils/api'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { soon } from '@/utils/within'
import { noneWhenForbidden } from './order'

const t = (key: string) => translate(`workorderDetail.costSection.${key}`)
export const sums = ['material', 'labor', 'outsource', 'other', 'total'] as const

export function useCosts(orderId: string) {
  const isOpen = ref(false)
  const form = useCostEntry()
  const { busy, run } = useBusy()
  const options = useCostOptions()

  const lines = useLoad(async () => (await getWorkOrderCostItems(orderId).catch(noneWhenForbidden)) ?? [], {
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
    form.reset()
    void form.drop()
  }

  async function send(): Promise<void> {
    // One that was begun among the costs of its group.
    const isEdit = Boolean(form.editing.value)
    const say = failureWords()
    try {
      const line = await form.send(orderId, freshLines())
      if (!line) return
      if (lines.value.value) lines.set(withLine(lines.value.value, line))
    } catch (error) {
      writeLog('error', 'pages/workorder-detail', '保存费用失败:', error)
      toast(say(error, t(isEdit ? 'editFailed' : 'addFailed')))
      const now = isEdit && isRefusal(statusOf(error)) && (await soon(getWorkOrderCostItems(orderId)))
      if (now) form.follow(now)
      return
    }
    toast(t(isEdit ? 'editSuccess' : 'addSuccess'), { icon: 'success' })
    close()
  }

  return {
    isOpen,
    entry: form.entry,
    editing: form.editing,
    options,
    busy,
    lines,
    failed: computed(() => lines.failed.value || summary.failed.value),
    figures: computed(() =>
      sums.map((name) => ({ name, amount: Number(summary.value.value?.[`${name}_cost`]) || 0 })),
    ),
    isStarted: form.isStarted,
    problem: form.problem,
    load,
    renew,
    open(): void {
      isOpen.value = true
      form.open(orderId)
    },
    close,
    submit: () => run(send),
  }
}
export type Costs = ReturnType<typeof useCosts>
