/** Starts, inspects and closes the order. */
import { ref, watch } from 'vue'
import { useClosing } from '@/components/close-form/close'
import { openBatchInspection } from '@/composables/writing/batch'
import { useBusy } from '@/composables/screen/busy'
import { confirm, isOvertaken } from '@/composables/asking/confirm'
import { failureWords } from '@/composables/writing/failure-words'
import { useSureWrite } from '@/composables/writing/sure-write'
import { patience } from '@/platform/patience'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { childrenOf, findGroup } from '@/records/orders'
import { path } from '@/utils/server/address'
import { getWorkOrder, setWorkOrderInProgress } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { within } from '@/utils/within'
import { detailStatus, lifecycleStatus } from '@/vocabulary/order-status'
import type { ShownOrder } from './order'

const t = (key: string, params = {}) => translate(`workorderDetail.${key}`, params)
const log = (...parts: unknown[]) => writeLog('error', 'pages/workorder-detail', ...parts)

export function useWork(shown: ShownOrder, closed: () => void) {
  const working = useBusy()
  const { busy, run } = working
  const startWrite = useSureWrite<unknown>()
  const isClosing = ref(false)
  const closing = useClosing(working)
  const { entry } = closing

  const reached = async (...states: string[]) => {
    const now = await getWorkOrder(shown.id)
    return now && states.includes(detailStatus.read(now.status)) ? now : undefined
  }

  async function start(): Promise<boolean> {
    const say = failureWords()
    try {
      const reply = await startWrite(
        shown.id,
        () => setWorkOrderInProgress(shown.id),
        () => reached('in-progress', 'completed', 'rated'),
      )
      if (!reply) throw new Error('no answer')
    } catch (error) {
      log('开始工单失败:', error)
      toast(say(error, t('msg.startFailed')), { duration: 3000 })
      return isOvertaken(error, async () =>
        Boolean(await reached('in-progress', 'completed', 'rated', 'cancelled')),
      )
    }
    toast(t('msg.started'), { icon: 'success' })
    shown.confirm({ status: 'in-progress' })
    return true
  }

  function close(): Promise<boolean | undefined> {
    const { reason, remark } = entry.value
    const given = { reason: reason!, remark: remark.trim() }
    return closing.close({
      id: shown.id,
      address: path`/api/v1/work-orders/${shown.id}/close`,
      body: { close_reason: reason, close_remark: given.remark || null },
      read: (answer): unknown => answer,
      orders: [shown.id],
      async closed() {
        const now = await reached('completed', 'rated')
        return now && [now]
      },
      found: ([now]) => now,
      done(reply) {
        shown.close(reply, given)
        return t('msg.closed')
      },
      failed: t('msg.closeFailed'),
    })
  }

  async function submitClose(): Promise<void> {
    if (!(await close())) return
    isClosing.value = false
    closed()
  }

  async function offerLeft(): Promise<void> {
    const order = shown.order.value!
    const id = order.hierarchy_group_id
    if ((await closing.offerLeft(shown.id, async () => [order])) || !id) return
    await closing.offerLeft(id, async (chosen) => {
      const group = await findGroup(id)
      const children = group ? childrenOf(group) : []
      // As long as one is open, the group has its form.
      const isOver = children.every(({ status }) => lifecycleStatus.is(status, 'completed', 'cancelled'))
      return isOver ? children.filter(({ work_order_id }) => chosen.includes(work_order_id)) : undefined
    })
  }
  watch(
    () => ['completed', 'rated'].includes(shown.status.value),
    async (isDone) => {
      if (!isDone || busy.value) return
      if (!isClosing.value) await offerLeft()
      // An own try has arrived late.
      else if (closing.hasSent(shown.order.value!)) await submitClose()
      else if (await closing.giveWay([shown.id])) isClosing.value = false
    },
    { immediate: true },
  )

  async function inspect(): Promise<void> {
    const screen = pages.stack.value.at(-1)
    const id = shown.order.value?.hierarchy_group_id
    const group = id
      ? await within(patience, findGroup(id)).catch((error: unknown) =>
          log('[Inspection] 获取组合工单失败:', error),
        )
      : null
    // Its user has gone on meanwhile.
    if (screen !== pages.stack.value.at(-1)) return
    if (!group?.work_orders) {
      await pages.push('inspection', { workOrderId: shown.id })
      return
    }
    await openBatchInspection({
      groupId: group.hierarchy_group_id,
      groupName: group.hierarchy_plan_name ?? '',
      orders: group.work_orders,
      isWaiting: () => false,
      focus: shown.id,
    })
  }

  return {
    busy,
    isClosing,
    entry,
    start: () =>
      run(() =>
        confirm({
          title: t('msg.startTitle'),
          message: t('msg.startContent'),
          ok: t('msg.startOk'),
          busyText: translate('common.submitting'),
          run: start,
        }),
      ),
    inspect: () => run(inspect),
    openClose(): void {
      closing.open(shown.id)
      isClosing.value = true
      // A colleague may have closed it: that is told before anything is filled in.
      void shown.renew()
    },
    cancelClose(): void {
      isClosing.value = false
      closing.cancel()
    },
    submitClose,
  }
}
export type Work = ReturnType<typeof useWork>
