import { toast } from '@/platform/messages/toast'
import { translate } from './i18n'
import { MobileAuth } from './mobile-auth'

/** Whether the user has the right, or one of several. Read afresh each time: rights change with the user. */
export const can = (codes: string | readonly string[]): boolean => MobileAuth.hasPermission(codes)

/** As `can`, and tells the user when the right is missing. */
export function requirePermission(codes: string | readonly string[], textKey: string): boolean {
  const allowed = can(codes)
  if (!allowed) toast(translate(textKey))
  return allowed
}
