/** Whom work can be given to. */
import { useOptions } from '@/composables/reading/options'
import type { User } from '@/types'
import { getUserOptions } from '@/utils/api'
import { firstText } from '@/utils/server/replies'
import { translate } from '@/utils/i18n'

export interface Assignee {
  user_id: string
  name: string
  department_name: string
  /** Null when the server doesn't plan shifts. */
  is_on_duty: boolean | null
}

export const readAssignees = (users: readonly User[]): Assignee[] =>
  users
    .map((user) => ({
      user_id: firstText(user, ['user_id', 'id']),
      name: firstText(user, ['name', 'real_name', 'username', 'account', 'user_id', 'id']),
      department_name: firstText(user, ['department_name']),
      is_on_duty: typeof user.is_on_duty === 'boolean' ? user.is_on_duty : null,
    }))
    .filter(({ user_id }) => user_id)

/** Read once for the screen and tenant; asked for again after a failure. */
export const useStaff = () => useOptions(async () => readAssignees(await getUserOptions()))

export const assigneeOptions = (people: readonly Assignee[]) =>
  people.map(({ user_id, name, department_name, is_on_duty }) => ({
    value: user_id,
    label: name,
    hint: [is_on_duty ? translate('quickAssign.onDuty') : '', department_name].filter(Boolean).join(' · '),
  }))
