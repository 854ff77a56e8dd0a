/** The form of a new inspection: what it starts with, what depends on what, and sending it. */
import { computed, reactive, ref, shallowRef } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { useLoad } from '@/composables/reading/load'
import { useDraft } from '@/composables/writing/drafts'
import { newTried } from '@/composables/writing/sure-write'
import type { Option } from '@/types'
import { apiRequest, getAssigneeOptions, getDepartmentOptions, getEquipment } from '@/utils/api'
import { path } from '@/utils/server/address'
import { storedUser } from '@/utils/session/current-user'
import { failureText, statusOf } from '@/utils/server/failure'
import { formatTime, todayYmd } from '@/utils/text/format'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { switchToMainTab } from '@/utils/main-tab'
import { buildOptions } from '@/utils/text/options'
import { requirePermission } from '@/utils/permissions'
import { readList } from '@/utils/server/replies'
import { toast } from '@/platform/messages/toast'
import { routePath, type Page } from '@/platform/screens/pages'
import { childMembers, rootMember, useChosen, type FamilyMember } from './family'
import {
  assigneeChoices,
  createdCount,
  createdText,
  creationBody,
  defaultTitle,
  reconcileDefaultAssignee,
  userIdOf,
  type InspectionForm,
} from './order'
import { useSending } from './sending'

const told = (error: unknown, fallback: string) =>
  toast(failureText(error, { server: true, fallback: t(fallback) }) ?? '')

const halfDay = 43_200_000
const justNow = 60_000

export function useCreation(page: Page<'inspection-create'>) {
  const { equipment_id: id, equipment_name: name = '' } = page.query
  const user = storedUser()
  const { busy, run } = useBusy()
  const form = reactive<InspectionForm>({
    type: 'PREVENTIVE',
    title: '',
    priority: 'MEDIUM',
    scheduled_date: '',
    scheduled_time: formatTime(new Date(), 'clock'),
    description: '',
    department_id: '',
    assigned_to: userIdOf(user),
  })
  const isTitleOwn = ref(false)

  const equipment = useLoad(() => getEquipment(id), {
    failed: (error) => told(error, 'inspectionCreate.loadFailed'),
  })
  const departments = useLoad(async () =>
    buildOptions(
      readList<object>(await getDepartmentOptions()),
      ['value', 'department_id', 'id'],
      ['label', 'name', 'department_name'],
    ),
  )

  /** Null: they could not be asked for. To somebody without the right there are none. */
  const children = useLoad(async () => {
    try {
      return childMembers(await apiRequest(path`/api/v1/equipment/${id}/has-children`))
    } catch (error) {
      if (statusOf(error) === 403) return []
      writeLog('warn', 'pages/inspection-create', '[InspectionCreate] children not read:', error)
      throw error
    }
  })
  const family = computed<FamilyMember[]>(() => [
    rootMember(equipment.value.value ?? {}, id, name),
    ...(children.value.value ?? []),
  ])
  const { ticks, chosen } = useChosen(() => family.value)
  /** Those that an earlier visit had left out, until they are there again. */
  let leftBefore: string[] | undefined
  const leftOut = () =>
    leftBefore ??
    (children.value.value ?? []).filter((one) => !ticks.isTicked(one)).map((one) => one.equipment_id)
  async function loadFamily(): Promise<void> {
    const found = await children.read(justNow)
    if (!found) return
    ticks.all()
    found.filter((one) => leftBefore?.includes(one.equipment_id)).forEach(ticks.toggle)
    leftBefore = undefined
  }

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
  async function readAssignees(): Promise<boolean> {
    const found = await offered.load(form.department_id)
    if (!found && !offered.failed.value) return false
    assignees.value = assigneeChoices(found ?? null, user, form.assigned_to)
    return true
  }
  async function loadAssignees(): Promise<void> {
    if (!(await readAssignees())) return
    form.assigned_to = reconcileDefaultAssignee(assignees.value, form.assigned_to, user)
  }

  async function load(): Promise<void> {
    void departments.load()
    // The form waits for them.
    void children.load()
    const [found] = await Promise.all([equipment.load(), opening])
    if (!found) return
    if (!isTitleOwn.value) form.title = defaultTitle(found.name || name || id)
    if (!isBegun) form.department_id = String(found.department_id ?? '')
    await Promise.all([loadFamily(), isBegun ? readAssignees() : loadAssignees()])
  }

  const tried = newTried()
  // One for each equipment, in whatever tab.
  tried.form = `inspection of ${id}`
  /** Something was typed that nobody has sent. */
  const isStarted = () => !busy.value && (isTitleOwn.value || form.description.trim() !== '')
  /** What was entered in an earlier visit is in the form again. */
  let isBegun = false
  /** Created or thrown away: then only what nobody has answered outlives the form. */
  let isOver = false
  const draft = useDraft<{ entered?: { form: InspectionForm; isTitleOwn: boolean; left: string[] } }>({
    type: 'inspection_order',
    tried,
    read: () =>
      isOver ? {} : { entered: { form: { ...form }, isTitleOwn: isTitleOwn.value, left: leftOut() } },
    show({ entered }, keptAt) {
      // By then an equal order is meant as another one.
      if (Date.now() - keptAt > halfDay) tried.unsure = {}
      if (!entered) return
      isBegun = true
      Object.assign(form, entered.form)
      isTitleOwn.value = entered.isTitleOwn
      leftBefore = entered.left
    },
    isStarted: () => Object.keys(tried.unsure).length > 0 || (!isOver && (busy.value || isStarted())),
  })
  const opening = draft.open(id)
  const send = useSending(id, tried)
  async function create(): Promise<boolean> {
    const target = { id, name, equipment: equipment.value.value ?? {}, chosen: chosen.value }
    try {
      const reply = await send(creationBody(form, target))
      const count = createdCount(reply, chosen.value)
      if (count <= 0) throw new Error('nothing was created')
      isOver = true
      void draft.drop()
      toast(createdText(reply, count), { icon: 'success' })
      page.later(500, () => void switchToMainTab(routePath('workorders')))
      return true
    } catch (error) {
      told(error, 'inspectionCreate.createFailed')
      return false
    }
  }

  return {
    id,
    form,
    equipment,
    children,
    departments,
    family,
    ticks,
    chosen,
    assignees,
    busy,
    load,
    loadFamily,
    loadAssignees,
    assigneesFailed: offered.failed,
    isStarted,
    discard(): Promise<boolean> {
      isOver = true
      return draft.keep()
    },
    /** Somebody is about to choose from a list that could not be read. */
    completeDepartments: () => departments.failed.value && void departments.load(),
    completeAssignees: () => offered.failed.value && void readAssignees(),
    writeTitle(title: string) {
      isTitleOwn.value = true
      form.title = title
    },
    /** The calendar marks today until a day is chosen: whoever sets only the time, or is content with it, means today. */
    startToday() {
      form.scheduled_date ||= todayYmd()
    },
    /** Not before it is known what belongs to the equipment: it alone would get an order. */
    canSubmit: computed(() => {
      const isFamilyKnown = !children.loading.value && (children.value.value || children.failed.value)
      return form.title.trim() !== '' && Boolean(id && form.type && isFamilyKnown)
    }),
    /** The button stays busy until the screen has left: nobody creates the orders twice. */
    submit: () =>
      run(
        async () => {
          if (!requirePermission('workorder:create', 'inspectionCreate.noPermission')) return false
          return draft.send(create)
        },
        { hold: Boolean },
      ),
  }
}
