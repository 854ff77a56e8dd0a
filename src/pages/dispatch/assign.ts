/** Gives waiting work to somebody, after a look at who is on duty and qualified. */
import { computed, readonly, ref, shallowRef } from 'vue'
import { confirm, isOvertaken } from '@/composables/asking/confirm'
import { useLoad, type Load } from '@/composables/reading/load'
import { usePagedList, type PagedList } from '@/composables/reading/paged-list'
import { failureWords } from '@/composables/writing/failure-words'
import { useSureWrite } from '@/composables/writing/sure-write'
import { deliver } from '@/notices/delivery'
import { usePage } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { assignee } from '@/records/orders'
import type { TopNotice, WorkOrder } from '@/types'
import { path } from '@/utils/server/address'
import { apiRequest, getAssigneeOptions, getGroupWorkOrders, getWorkOrder, getWorkOrders } from '@/utils/api'
import { getStoredUserId } from '@/utils/session/current-user'
import { statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { firstText } from '@/utils/server/replies'
import { soon } from '@/utils/within'
import { readAssignees, type Assignee, type useStaff } from './people'
import { checkQualification, isBlocking, isLacking, type Qualification } from './qualification'
import {
  assigneeParams,
  foldUnassigned,
  itemKey,
  titleOf,
  withoutCut,
  type UnassignedItem,
} from './unassigned'

const t = (key: string, params = {}) => translate(`quickAssign.${key}`, params)
const warn = (...parts: unknown[]) => writeLog('warn', 'pages/dispatch', '[QuickAssign]', ...parts)

export function useUnassigned() {
  const list = usePagedList<WorkOrder>({
    id: (order) => order.work_order_id,
    load: (page) =>
      getWorkOrders({ status: 'pending', unassigned: true, page_size: 50, ...(page > 1 && { page }) }),
    failed(error) {
      writeLog('error', 'pages/dispatch', '[QuickAssign] 加载工单失败:', error)
      return t('loadFailed')
    },
  })
  return {
    ...list,
    idOf: itemKey,
    items: computed(() => foldUnassigned(withoutCut(list.rows.value, list.hasMore.value))),
  }
}

interface Candidates {
  people: Assignee[]
  /** The server plans shifts. */
  plansDuty: boolean
  onDutyOnly: boolean
}

/** As the last reply had it: a company plans shifts or doesn't. Late switches would move the cards below them. */
const plansDuty = ref(true)

/** The choice on one card. It lives as long as the card, also while the list is read again. */
export function useChoice(item: () => UnassignedItem, staff: ReturnType<typeof useStaff>) {
  const showsAll = ref(false)
  const chosen = ref('')
  /** Named also when the list no longer has them, since their shift is over or only those on duty are shown. */
  const picked = shallowRef<Assignee>()

  const candidates = useLoad<Candidates>(async () => {
    try {
      const asked = { ...assigneeParams(item()), include_all: showsAll.value }
      const { rows, ...duty } = await getAssigneeOptions(asked)
      plansDuty.value = duty.plansDuty
      return { people: readAssignees(rows), ...duty }
    } catch (error) {
      if (statusOf(error) === 403) return { people: [], plansDuty: false, onDutyOnly: false }
      warn('负责人候选接口失败，回退普通用户列表:', error)
      const people = await staff.ensure()
      // Nobody could be asked: that isn't "nobody is there".
      if (staff.failed.value) throw error
      return { people, plansDuty: false, onDutyOnly: false }
    }
  })
  /** A check that fails never blocks. */
  const qualification: Load<Qualification | null> = useLoad(
    async () => {
      if (!chosen.value) return null
      const found = await checkQualification(chosen.value, item())
      return isLacking(found) ? found : null
    },
    { about: () => chosen.value, failed: (error) => warn('作业资质校验失败:', error) },
  )
  /** Also the same one again: a certificate that was missing may be there by now. */
  function choose(id: string): void {
    chosen.value = id
    picked.value = people.value.find((one) => one.user_id === id)
    void qualification.load()
  }
  /** Who is on duty changes while one looks at something else. Two hundred cards at once would choke the line. */
  let isOld = false
  usePage().onShow(() => {
    isOld = !chosen.value
    if (isOld) return
    void candidates.renew()
    void qualification.renew()
  })
  void candidates.load()

  const people = computed(() => candidates.value.value?.people ?? [])
  return {
    showsAll,
    chosen,
    choose,
    candidates,
    plansDuty: readonly(plansDuty),
    people,
    person: computed(() => people.value.find((one) => one.user_id === chosen.value) ?? picked.value),
    qualification: computed(() => qualification.value.value ?? null),
    /** Asks again for whoever is chosen by then. */
    async check(): Promise<Qualification | null> {
      for (;;) {
        const asked = chosen.value
        // Another one may be chosen meanwhile.
        const found = (await qualification.load()) ?? null
        if (asked === chosen.value) return found
      }
    },
    /** The list of people opens. */
    open(): void {
      if (isOld || candidates.failed.value) void candidates.load()
      isOld = false
    },
    toggleAll(): void {
      showsAll.value = !showsAll.value
      void candidates.load()
    },
  }
}
export type Choice = ReturnType<typeof useChoice>

/** Who gives work to himself hears of it like everybody else. */
function tellMyself(item: UnassignedItem): void {
  const count = item.work_order_count ?? 0
  const kind = item.is_hierarchy ? 'batchAssigned' : 'assigned'
  const title_params = item.is_hierarchy
    ? { group_count: 1, child_count: count }
    : { title: firstText(item, ['title', 'equipment_name', 'work_order_id']) }
  const head = firstText(item, ['title', 'hierarchy_plan_name', 'equipment_name', 'hierarchy_group_id'])
  const body_params = item.is_hierarchy
    ? { head, child_count: count, group_count: 1 }
    : { id: item.work_order_id ?? '' }
  const title_key = `notification.workOrder.${kind}.title`
  const body_key = `notification.workOrder.${kind}.body`
  const title = translate(title_key, title_params)
  const group = item.is_hierarchy ? (item.hierarchy_group_id ?? '') : ''
  const notice: TopNotice = {
    title,
    message: title,
    detail: translate(body_key, body_params),
    tag: translate('tasks.noticeCategory.work_order'),
    actionText: translate('tasks.noticeAction'),
    category: 'work_order',
    business_type: item.is_hierarchy ? 'work_order_batch_assigned' : 'work_order_assigned',
    business_id: group || item.work_order_id,
    hierarchy_group_id: group,
    record_id: '',
    approval_id: '',
    action_url: '',
    title_key,
    body_key,
    title_params,
    body_params,
    type: 'success',
    ts: Date.now(),
  }
  deliver(notice)
}

export function useAssigning(list: Pick<PagedList<WorkOrder>, 'update' | 'renew'>) {
  const write = useSureWrite<unknown>()

  /** A group is given away as a whole, also what isn't on its card: unless somebody else has a part of it already. */
  async function send(
    { is_hierarchy, hierarchy_group_id = '' }: UnassignedItem,
    orders: readonly WorkOrder[],
    assigned_to: string,
  ) {
    const group = is_hierarchy ? await soon(getGroupWorkOrders(hierarchy_group_id)) : undefined
    if (group?.every((order) => !order.assigned_to || order.assigned_to === assigned_to)) {
      const data = { hierarchy_group_id, assigned_to }
      return apiRequest('/api/v1/work-orders/batch-assign-hierarchy', { method: 'POST', data })
    }
    for (const { work_order_id } of orders)
      await apiRequest(path`/api/v1/work-orders/${work_order_id}`, { method: 'PUT', data: { assigned_to } })
  }

  async function act(item: UnassignedItem, userId: string): Promise<boolean> {
    const orders = item.work_orders ?? [item]
    const say = failureWords()
    const readOrders = () => Promise.all(orders.map((order) => getWorkOrder(order.work_order_id)))
    // Not every server refuses to take work away from whoever a colleague has given it to meanwhile.
    const taken = (await soon(readOrders()))?.find((now) => now?.assigned_to && now.assigned_to !== userId)
    if (taken) {
      toast(t('assignedMeanwhile', { name: assignee(taken) }), { duration: 3000 })
      void list.renew()
      return true
    }
    try {
      await write(
        `${item.item_key} ${userId}`,
        () => send(item, orders, userId),
        async () => {
          const now = await readOrders()
          return now.every((order) => order?.assigned_to === userId) || undefined
        },
      )
    } catch (error) {
      writeLog('error', 'pages/dispatch', '[QuickAssign] 分配失败:', error)
      toast(say(error, t('assignFailed')), { duration: 3000 })
      return isOvertaken(error, async () => (await readOrders()).every((order) => order?.assigned_to))
    }
    if (userId === getStoredUserId()) tellMyself(item)
    toast(t('assignSuccess'), { icon: 'success' })
    // It no longer waits, whatever becomes of the next reading.
    list.update((waiting) => waiting.filter((order) => itemKey(order) !== item.item_key))
    return true
  }

  return async (item: UnassignedItem, choice: Choice): Promise<void> => {
    const found = await choice.check()
    const userId = choice.chosen.value
    if (!userId) return
    if (isBlocking(found)) {
      toast(found?.message || t('qualificationBlockMessage'))
      return
    }
    const name = choice.person.value?.name ?? userId
    const key = item.is_hierarchy ? 'batchAssign' : 'assign'
    await confirm({
      title: t(key),
      about: titleOf(item),
      ok: t(key),
      message: t(`${key}Confirm`, { name, count: item.work_order_count ?? 0 }),
      maskCloses: false,
      busyText: translate('common.submitting'),
      run: () => act(item, userId),
    })
  }
}
