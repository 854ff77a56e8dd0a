/** Whether somebody may do the work: certificates, trainings and permits. */
import { patience } from '@/platform/patience'
import { query } from '@/utils/server/address'
import { apiRequest } from '@/utils/api'
import { enumerated, translate } from '@/utils/i18n'
import { firstText } from '@/utils/server/replies'
import type { UnassignedItem } from './unassigned'

interface Missing extends Record<string, unknown> {
  kind?: string
}

export interface Qualification {
  enabled?: boolean
  qualified?: boolean
  /** "block" forbids the assignment, any other word only warns. */
  enforcement?: string
  message?: string
  missing_qualifications?: Missing[]
  missing_courses?: Missing[]
}

/**
 * Exactly one of the two ids goes into the query: the group's for a grouped item, otherwise that
 * of the single order. The answer may be null, which isLacking and isBlocking take as nothing
 * lacking.
 */
export const checkQualification = (userId: string, item: UnassignedItem) =>
  apiRequest<Qualification | null>(
    `/api/v1/qualifications/check${query({
      user_id: userId,
      ...(item.is_hierarchy
        ? { hierarchy_group_id: item.hierarchy_group_id }
        : { work_order_id: item.work_order_id }),
    })}`,
    // It only helps: nobody waits long for it.
    { timeout: patience },
  )

/** Something is missing that matters. */
export const isLacking = (found: Qualification | null | undefined): found is Qualification =>
  Boolean(found) && found!.enabled !== false && found!.qualified !== true

/**
 * Blocking needs an explicit qualified: false. An answer of { enforcement: 'block' } without that
 * field is lacking, but doesn't block.
 */
export const isBlocking = (found: Qualification | null | undefined): boolean =>
  isLacking(found) && found.qualified === false && found.enforcement === 'block'

/**
 * Read through Object.hasOwn, so that a missing kind, or one such as "toString", gives no mark
 * instead of an inherited member.
 */
const kindKeys: Record<string, string> = {
  certificate: 'quickAssign.kindCertificate',
  training: 'quickAssign.kindTraining',
  permit: 'quickAssign.kindPermit',
}

/**
 * Courses are named only when no missing qualifications are listed; the two lists are never mixed.
 * Without any names the server's message follows the prefix, and without a message the prefix
 * stands alone.
 */
export function qualificationText(found: Qualification): string {
  const { missing_qualifications: all, missing_courses: courses, enforcement, message } = found
  const missing = (all?.length ? all : courses) ?? []
  const names = missing
    .map((each) => {
      // An entry with none of these fields gives no name and is filtered out, mark and all.
      const name = firstText(each, ['name_zh', 'name', 'course_id', 'qualification_type_id'])
      const mark = Object.hasOwn(kindKeys, each.kind ?? '') ? translate(kindKeys[each.kind!]!) : ''
      return name && mark + name
    })
    .filter(Boolean)
  const prefix = enforcement === 'block' ? 'qualificationBlockPrefix' : 'qualificationWarnPrefix'
  return translate(`quickAssign.${prefix}`) + (enumerated(names) || message || '')
}
