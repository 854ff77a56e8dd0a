import { stack } from '@/platform/screens/pages'
import { labelled } from '@/utils/i18n'
import { failureText } from '@/utils/server/failure'

/**
 * For a write that may outlast its screen: whoever has left that by then hears what has failed, not only why. To be called
 * when it begins. `what` says what has failed, `status` has texts of its own for some statuses.
 */
export function failureWords(): (error: unknown, what: string, status?: Record<number, string>) => string {
  const from = stack.value.at(-1)
  return (error, what, status) => {
    const why = failureText(error, what, { status })
    return why === what || stack.value.at(-1) === from ? why : labelled(what, why)
  }
}
