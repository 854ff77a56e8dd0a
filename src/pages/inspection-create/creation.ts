/** The form of a new inspection: what it starts with, what depends on what, and sending it. */
import { computed, shallowRef } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { useLoad } from '@/composables/reading/load'
import { useOptions } from '@/composables/reading/options'
import { useRecordForm } from '@/composables/writing/record-form'
import type { Option, WorkOrder } from '@/types'
import {
  apiRequest,
  createWorkOrder,
  createWorkOrders,
  getAssigneeOptions,
  getDepartmentOptions,
  getEquipment,
  getNewestOrders,
  getWorkOrder,
  RequestError,
} from '@/utils/api'
import { path } from '@/utils/server/address'
import { storedUser } from '@/utils/session/current-user'
import { failureText, statusOf } from '@/utils/server/failure'
import { todayYmd } from '@/utils/text/format'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { switchToMainTab } from '@/utils/main-tab'
import { buildOptions } from '@/utils/text/options'
import { can } from '@/utils/permissions'
import { firstText } from '@/utils/server/replies'
import { soon } from '@/utils/within'
import { toast } from '@/platform/messages/toast'
import { routePath, type Page } from '@/platform/screens/pages'
import { childMembers, chosenOf, rootMember } from './family'
import {
  assigneeChoices,
  createdCount,
  createdText,
  creationBody,
  defaultTitle,
  emptyForm,
  reconcileDefaultAssignee,
  type CreationBody,
  type InspectionForm,
} from './order'

const t = (key: string, values?: Record<string, unknown>) => translate(`inspectionCreate.${key}`, values)

const justNow = 60_000

/**
 * Joins what is read about the equipment with the form that is written. The result spreads
 * `writing`, so a key of the same name further down would replace one of its members. Defaults
 * come only with load(); until then the family consists of the root, made from the page's query.
 */
export function useCreation(page: Page<'inspection-create'>) {
  const { equipment_id: id, equipment_name: name = '' } = page.query
  const user = storedUser()

  // An empty answer becomes a bare record of id and name, so that load() can still fill in the
  // form. Without any record it stops there.
  const equipment = useLoad(async () => (await getEquipment(id)) ?? { equipment_id: id, name }, {
    failed: (error) => toast(failureText(error, t('loadFailed'))),
  })
  const departments = useOptions(async () =>
    buildOptions(
      await getDepartmentOptions(),
      ['value', 'department_id', 'id'],
      ['label', 'name', 'department_name'],
    ),
  )
  /** To somebody without the right there are none. */
  const children = useLoad(async () => {
    try {
      return childMembers(await apiRequest(path`/api/v1/equipment/${id}/has-children`))
    } catch (error) {
      // Without the right to read them, the list counts as empty and the root alone gets an order.
      // Other errors are logged and thrown on, so that the failure can be told from an empty list.
      if (statusOf(error) === 403) return []
      writeLog('warn', 'pages/inspection-create', '[InspectionCreate] children not read:', error)
      throw error
    }
  })
  // The root has to come first: chosenOf takes the first member as the one that always stays.
  const family = computed(() => [
    rootMember(equipment.value.value ?? {}, id, name),
    ...(children.value.value ?? []),
  ])

  // Reads the body that was sent, not the form, which may have changed since. A body for one
  // equipment has no such list and counts as [id].
  const chosenIn = ({ selected_equipment_ids = [id] }: CreationBody) => selected_equipment_ids
  /** What the server has answered; nothing when the order was found there after a lost answer. */
  let reply: unknown
  const writing = useRecordForm<InspectionForm, WorkOrder, CreationBody>({
    draft: 'inspection_order',
    empty: () => emptyForm(user),
    bodyOf: (form) =>
      creationBody(form, {
        id,
        name,
        equipment: equipment.value.value ?? {},
        chosen: chosenOf(family.value, form.others),
      }),
    // The server has words of its own for the rest.
    said: ({ title, description }) => ({ title, ...(description && { description }) }),
    labels: () => ({
      title: t('workOrderTitle'),
      type: t('type'),
      priority: t('priority'),
      department_id: t('department'),
      assigned_to: t('assignee'),
      description: t('remark'),
      scheduled_start: t('scheduledStart'),
      selected_equipment_ids: t('hierarchyTitle'),
      customer_id: {},
      equipment_id: {},
      equipment_name: {},
      root_equipment_id: {},
    }),
    name: ({ title }) => title,
    problem: () => (can('workorder:create') ? '' : t('noPermission')),
    server: {
      // The equipment itself always gets one.
      newest: () => getNewestOrders(id),
      idOf: ({ work_order_id }) => work_order_id,
      read: getWorkOrder,
      // The list of ids is in the body only when more than one equipment is chosen, and that
      // decides between the two calls.
      async create(body) {
        const answer = await (body.selected_equipment_ids ? createWorkOrders(body) : createWorkOrder(body))
        // A reply without orders counts as a failure: {} for one equipment gives 0, and so does a
        // count of 0 for several. `reply` stays unset then, so saved() can't report it as a
        // success.
        if (createdCount(answer, chosenIn(body)) <= 0) throw new RequestError('')
        reply = answer
        return firstText(answer, ['work_order_id'])
      },
    },
    // Only an explicit false keeps another order from being made.
    makesAnother: async (made) =>
      (await confirm({
        title: t('arrivedBefore'),
        message: t('arrivedBeforeAsk', { id: made }),
        ok: translate('repair.sendAsWell'),
        cancel: translate('repair.dontSend'),
      })) !== false,
    failure: () => [t('createFailed')],
    async saved({ id: made, body }) {
      // Without a reply the order was found on the server, so it is read to learn whether it waits
      // for approval. If that brings nothing, the toast says nothing of an approval.
      const found = reply ? undefined : await soon(getWorkOrder(made))
      const told = reply ?? { work_order_id: made, approval_required: found?.approval_status === 'pending' }
      toast(createdText(told, createdCount(told, chosenIn(body))), { icon: 'success' })
      page.later(500, () => void switchToMainTab(routePath('workorders')))
      return true
    },
  })
  const { form } = writing
  // Started at once but awaited in load(), so that defaults are filled in only after a kept draft
  // is back.
  const opening = writing.open('', undefined, undefined, id)

  const assignees = shallowRef<Option[]>([])
  const offered = useLoad(async (department: string) => {
    const where = department ? { department_id: department } : { equipment_id: id }
    const { rows } = await getAssigneeOptions({ ...where, include_all: false })
    return buildOptions(
      rows,
      ['user_id', 'value', 'id', 'username'],
      ['display_name', 'label', 'name', 'username'],
    )
  })
  // False means that there was neither a list nor a failure, and the choices stay as they were.
  // After a failure null is passed on, which leaves the placeholder and the user to choose from.
  async function loadAssignees(): Promise<boolean> {
    const found = await offered.load(form.value.department_id)
    if (!found && !offered.failed.value) return false
    assignees.value = assigneeChoices(found ?? null, user, form.value.assigned_to)
    return true
  }
  // Chooses all children by default. A choice that came back with a draft is kept: with EQ-3 alone
  // in it, EQ-2 isn't added.
  async function loadFamily(): Promise<void> {
    const found = await children.read(justNow)
    if (found) writing.fillIn({ others: found.map((one) => one.equipment_id) })
  }

  return {
    ...writing,
    equipment,
    departments,
    children,
    family,
    chosen: computed(() => chosenOf(family.value, form.value.others)),
    assignees,
    assigneesFailed: offered.failed,
    async load(): Promise<void> {
      void departments.ensure()
      // The form waits for them.
      void children.load()
      // Title and department come from the equipment, so nothing is filled in before it is there.
      const [found] = await Promise.all([equipment.load(), opening])
      if (!found) return
      const title = defaultTitle(found.name || name || id)
      writing.fillIn({ title, department_id: String(found.department_id ?? '') })
      // Comes after the department was filled in, because loadAssignees asks by the department in
      // the form.
      await Promise.all([loadFamily(), loadAssignees()])
    },
    loadFamily,
    /** Somebody is about to choose from a list that could not be read. */
    completeAssignees: () => offered.failed.value && void loadAssignees(),
    // assigneeChoices adds the present choice to any list that was read, so it outlasts a change
    // of department. The user takes its place when nobody was chosen, or when the list failed and
    // somebody else was.
    async chooseDepartment(): Promise<void> {
      if (!(await loadAssignees())) return
      form.value.assigned_to = reconcileDefaultAssignee(assignees.value, form.value.assigned_to, user)
    },
    /** The calendar marks today until a day is chosen: whoever sets only the time, or is content with it, means today. */
    startToday: () => (form.value.scheduled_date ||= todayYmd()),
    /** Not before it is known what belongs to the equipment: it alone would get an order. */
    canSubmit: computed(() => {
      // An empty list is truthy and counts as known. So does a failed reading once nothing loads
      // any more; the root alone can then be sent.
      const isFamilyKnown = !children.loading.value && (children.value.value || children.failed.value)
      return form.value.title.trim() !== '' && Boolean(form.value.type && isFamilyKnown)
    }),
  }
}
