/** Whom work can be given to. */
import { useOptions } from '@/composables/reading/options'
import type { User } from '@/types'
import { getUserOptions } from '@/utils/api'
import { firstText } from '@/utils/server/replies'
import { translate } from '@/utils/i18n'
import { buildOptions, distinctNames } from '@/utils/text/options'

export interface Assignee {
  user_id: string
  /** With what tells them from others of the same name. */
  name: string
  department_name: string
  /** Null when the server doesn't plan shifts. */
  is_on_duty: boolean | null
}

export function readAssignees(users: readonly User[]): Assignee[] {
  const people = buildOptions(
    users,
    ['user_id', 'id'],
    ['name', 'real_name', 'username', 'account', 'user_id', 'id'],
  )
  const names = distinctNames(people)
  return people.map(({ value, raw }) => ({
    user_id: value,
    name: names.get(value)!,
    department_name: firstText(raw, ['department_name']),
    is_on_duty: typeof raw.is_on_duty === 'boolean' ? raw.is_on_duty : null,
  }))
}

/** Read once for the screen and tenant; asked for again after a failure. */
export const useStaff = () => useOptions(async () => readAssignees(await getUserOptions()))

export const assigneeOptions = (people: readonly Assignee[]) =>
  people.map(({ user_id, name, department_name, is_on_duty }) => ({
    value: user_id,
    label: name,
    hint: [is_on_duty ? translate('quickAssign.onDuty') : '', department_name].filter(Boolean).join(' · '),
  }))
