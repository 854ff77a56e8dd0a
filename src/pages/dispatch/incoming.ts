/** Work that other tenants offer to this one: what waits, and how it is answered. */
import { computed, reactive, ref, type Ref } from 'vue'
import { confirm, isOvertaken, openQuestion } from '@/composables/asking/confirm'
import { useLoad } from '@/composables/reading/load'
import { useBusyRows } from '@/composables/screen/busy'
import { useBus } from '@/platform/bus'
import { useSureWrite } from '@/composables/writing/sure-write'
import { failureWords } from '@/composables/writing/failure-words'
import { toast } from '@/platform/messages/toast'
import { path } from '@/utils/server/address'
import { apiRequest, getPendingCrossTenantDispatches } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'

type DispatchState = 'pending' | 'accepted' | 'rejected'
export const dispatchStates = ['pending', 'accepted', 'rejected'] as const

interface DispatchedOrder {
  source_work_order_id?: string
  source_work_order_title?: string
  title?: string
  work_order_summary?: { title?: string } | null
}

/** One order, or the orders of a group that are offered together. */
export interface Dispatch extends DispatchedOrder {
  dispatch_id?: string
  batch_dispatch_id?: string
  is_hierarchy?: boolean
  dispatch_status?: string
  status_summary?: Partial<Record<DispatchState, number>>
  total_work_orders?: number
  work_orders?: DispatchedOrder[]
  source_tenant_name?: string
  source_tenant_id?: string
  dispatch_note?: string
  created_at?: string
  dispatched_at?: string
  responded_at?: string
  reject_reason?: string
}

export const dispatchKey = (one: Dispatch): string => one.dispatch_id || one.batch_dispatch_id || ''
export const orderCount = (one: Dispatch): number => one.total_work_orders || one.work_orders?.length || 0

const namedOrders = 3
const nameOf = ({
  work_order_summary,
  source_work_order_title,
  title,
  source_work_order_id,
}: DispatchedOrder) =>
  work_order_summary?.title || source_work_order_title || title || source_work_order_id || '-'
/** What its card is called: by its order, or by the first of a group. */
export function titlesOf(one: Dispatch): string[] {
  if (!one.is_hierarchy) return [nameOf(one)]
  const orders = one.work_orders ?? []
  const names = orders.slice(0, namedOrders).map(nameOf)
  return orders.length > namedOrders ? [...names, `… +${orders.length - namedOrders}`] : names
}

/** How many orders of the dispatch are in that state. A group can be in several at once. */
export const countIn = (one: Dispatch, state: DispatchState): number =>
  one.is_hierarchy ? Number(one.status_summary?.[state]) || 0 : Number(one.dispatch_status === state)

export type Answer = 'accept' | 'reject' | 'return'

const texts = {
  accept: { title: 'accept', ok: 'accept', one: 'acceptConfirm', all: 'acceptGroupConfirm' },
  reject: { title: 'rejectConfirm', ok: 'reject', reason: 'rejectReasonPlaceholder' },
  return: {
    title: 'return',
    ok: 'return',
    one: 'returnConfirm',
    all: 'returnGroupConfirm',
    reason: 'returnReasonPlaceholder',
  },
} as const

const t = (key: string, params = {}) => translate(`dispatchMgmt.${key}`, params)

/**
 * Whether the dispatch stands as it does after the answer. One that a colleague has answered otherwise in the meantime
 * doesn't: what waited has to be in the state that was asked for.
 */
export function isAnswered(before: Dispatch, now: Dispatch | undefined, answer: Answer): boolean {
  if (answer === 'return') return !now || countIn(now, 'accepted') === 0
  const wanted = answer === 'accept' ? 'accepted' : 'rejected'
  return Boolean(now) && countIn(now!, wanted) >= countIn(before, wanted) + countIn(before, 'pending')
}

/** What the dispatch is after the answer. Returned work is gone; what else a group holds still waits. */
function answered(one: Dispatch, answer: Answer): Dispatch[] {
  if (answer === 'return') {
    return one.is_hierarchy ? [{ ...one, status_summary: { ...one.status_summary, accepted: 0 } }] : []
  }
  const state = answer === 'accept' ? 'accepted' : 'rejected'
  const count = countIn(one, state) + countIn(one, 'pending')
  return [
    { ...one, dispatch_status: state, status_summary: { ...one.status_summary, pending: 0, [state]: count } },
  ]
}

function send(one: Dispatch, answer: Answer, body: object): Promise<unknown> {
  const base = '/api/v1/cross-tenant'
  // A group is returned at an address of its own kind.
  const group = answer === 'return' ? `${base}/hierarchy-group` : `${base}/dispatches/hierarchy-group`
  return one.is_hierarchy
    ? apiRequest(`${group}/${answer}`, {
        method: 'POST',
        data: { batch_dispatch_id: one.batch_dispatch_id, ...body },
      })
    : apiRequest(`${base}/dispatches${path`/${one.dispatch_id!}`}/${answer}`, { method: 'POST', data: body })
}

export function useIncoming() {
  const tab = ref<DispatchState>('pending')
  /** Chosen on a card, kept while the list is read again. */
  const assignees = reactive(new Map<string, string>())
  // The people of the new tenant are others: a choice that no card shows must not be sent.
  useBus('tenant-changed', () => assignees.clear())
  /** Typed into questions, which a step back may have closed. */
  const reasons = new Map<string, Ref<string>>()
  function reasonFor(name: string): Ref<string> {
    if (!reasons.has(name)) reasons.set(name, ref(''))
    return reasons.get(name)!
  }
  /** Until the end of what was sent, also when its question was put aside: the opposite answer could overtake it. */
  const answering = useBusyRows()
  const write = useSureWrite<unknown>()
  const read = () => getPendingCrossTenantDispatches<Dispatch>()
  const list = useLoad(read, {
    failed: (error) => writeLog('error', 'pages/dispatch', '[Dispatch] 加载派单失败:', error),
  })
  const all = computed(() => list.value.value ?? [])

  async function act(one: Dispatch, answer: Answer, reason: string): Promise<boolean> {
    const key = dispatchKey(one)
    const say = failureWords()
    const body = {
      accept: { assigned_to: assignees.get(key) || undefined },
      reject: { reject_reason: reason },
      return: { return_reason: reason },
    }[answer]
    try {
      await write(
        `${answer} ${key}`,
        () => send(one, answer, body),
        async () =>
          isAnswered(
            one,
            (await read()).find((each) => dispatchKey(each) === key),
            answer,
          ) || undefined,
      )
    } catch (error) {
      writeLog('error', 'pages/dispatch', `[Dispatch] ${answer}:`, error)
      toast(say(error, t(`${answer}Failed`)), { duration: 3000 })
      const renewing = list.renew()
      return isOvertaken(error, async () => {
        const now = await renewing
        const found = now?.find((each) => dispatchKey(each) === key)
        return Boolean(now) && !(found && countIn(found, answer === 'return' ? 'accepted' : 'pending'))
      })
    }
    toast(t(`${answer}Success`), { icon: 'success' })
    assignees.delete(key)
    reasons.delete(`${answer} ${key}`)
    // The card no longer offers what was done, whatever becomes of the next reading.
    if (list.value.value) {
      list.set(all.value.flatMap((each) => (dispatchKey(each) === key ? answered(each, answer) : each)))
    }
    return true
  }

  return {
    tab,
    assignees,
    list,
    /** Empty until they are known. */
    counts: computed(() =>
      list.value.value
        ? dispatchStates.map((state) => all.value.reduce((sum, one) => sum + countIn(one, state), 0))
        : [],
    ),
    shown: computed(() => all.value.filter((one) => countIn(one, tab.value) > 0)),
    /** While it is only asked, nothing is on its way; after that, the question tells it as long as it is open. */
    isBusy: (one: Dispatch) => answering.isBusy(dispatchKey(one)) && !openQuestion.value,
    async answer(one: Dispatch, answer: Answer): Promise<void> {
      const text = texts[answer]
      const message =
        'one' in text ? t(one.is_hierarchy ? text.all : text.one, { count: orderCount(one) }) : ''
      const ask = () =>
        confirm({
          title: t(text.title),
          about: titlesOf(one).join('\n'),
          message,
          ok: t(text.ok),
          danger: answer !== 'accept',
          maskCloses: false,
          input:
            'reason' in text
              ? {
                  placeholder: t(text.reason),
                  required: true,
                  text: reasonFor(`${answer} ${dispatchKey(one)}`),
                }
              : undefined,
          busyText: translate('common.submitting'),
          run: (reason) => act(one, answer, reason),
        })
      await answering.run(dispatchKey(one), ask)
    },
  }
}
export type Incoming = ReturnType<typeof useIncoming>
