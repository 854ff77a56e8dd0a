/** The new order as the server wants it, and what it answers. */
import type { Equipment, Option, User } from '@/types'
import { formatTime, todayYmd } from '@/utils/text/format'
import { translate } from '@/utils/i18n'
import { firstOf, firstText, readList } from '@/utils/server/replies'

export interface InspectionForm {
  type: string
  title: string
  priority: string
  /** YYYY-MM-DD, '' for none. */
  scheduled_date: string
  /** HH:MM */
  scheduled_time: string
  description: string
  department_id: string
  assigned_to: string
  /** What belongs to the equipment and gets an order, too, in the order of choosing. */
  others: string[]
}

export const emptyForm = (user: User | null): InspectionForm => ({
  type: 'PREVENTIVE',
  title: '',
  priority: 'MEDIUM',
  scheduled_date: '',
  scheduled_time: formatTime(new Date(), 'clock'),
  description: '',
  department_id: '',
  assigned_to: userIdOf(user),
  others: [],
})

export const defaultTitle = (name: string): string => `${todayYmd()}-${name}`

export interface Target {
  id: string
  name: string
  equipment: Partial<Equipment>
  /** The equipment that get an order each, the root first. */
  chosen: readonly string[]
}

/** Local wall time, without a zone. */
const startOf = ({ scheduled_date, scheduled_time }: InspectionForm) =>
  scheduled_date ? `${scheduled_date} ${scheduled_time || '09:00'}:00` : undefined

/** One order, or one for each chosen equipment. What has no value isn't sent. */
export function creationBody(form: InspectionForm, { id, name, equipment, chosen }: Target) {
  const target =
    chosen.length > 1
      ? { root_equipment_id: id, selected_equipment_ids: [...chosen] }
      : { equipment_id: id, equipment_name: equipment.name || name || undefined }
  return {
    title: form.title.trim(),
    type: form.type,
    priority: form.priority || 'MEDIUM',
    customer_id: equipment.customer_id || undefined,
    department_id: form.department_id || undefined,
    assigned_to: form.assigned_to || undefined,
    description: form.description || translate('inspectionCreate.defaultDescription'),
    scheduled_start: startOf(form),
    ...target,
  }
}
export type CreationBody = ReturnType<typeof creationBody>

/** How many orders there are now; 0 when the server made none. */
export function createdCount(reply: unknown, chosen: readonly string[]): number {
  if (chosen.length <= 1) return firstText(reply, ['work_order_id']) ? 1 : 0
  const created = readList(reply, ['created_work_orders']).length
  return Number(firstOf(reply, ['count'], 'filled') ?? (created || chosen.length))
}

export function createdText(reply: unknown, count: number): string {
  if (firstOf(reply, ['approval_required'], 'present') === true) {
    return translate('inspectionCreate.createdNeedApproval')
  }
  return translate(count > 1 ? 'inspectionCreate.createdMultiple' : 'inspectionCreate.createdSingle', {
    count,
  })
}

const userIdOf = (user: User | null): string => String(user?.user_id || user?.id || user?.username || '')

/** Whom the order can be given to. The user, and whoever is chosen already, can always be. */
export function assigneeChoices(
  offered: readonly Option[] | null,
  user: User | null,
  chosen: string,
): Option[] {
  const self = userIdOf(user)
  const wanted = offered ? chosen || self : self
  const label = wanted === self ? firstText(user, ['name', 'display_name', 'username']) : ''
  const options = offered ?? []
  const missing = wanted && !options.some((option) => option.value === wanted)
  return [
    { value: '', label: translate('inspectionCreate.assigneePlaceholder'), raw: null },
    ...(missing ? [{ value: wanted, label: label || wanted, raw: null }] : []),
    ...options,
  ]
}

/** Keeps the choice while it is offered, else takes the user. */
export const reconcileDefaultAssignee = (
  choices: readonly Option[],
  chosen: string,
  user: User | null,
): string => (chosen && choices.some((option) => option.value === chosen) ? chosen : userIdOf(user))
