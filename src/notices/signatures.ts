/** Which notifications either road has already brought, so that the poll doesn't report them again. */
import { isRecord } from '@/utils/server/replies'
import { asText } from '@/utils/text/as-text'

/**
 * Has to exceed the ten entries of one poll, or the poll would push out its own signatures and
 * report them again.
 */
const most = 40
/** In order of arrival, oldest first. */
const seen = new Set<string>()

const text = (value: unknown) => asText(value, true)

/**
 * The id alone decides where there is one; otherwise the contents do. What isn't a record gives
 * '', which is never stored and so never counts as seen.
 */
export function notificationSignature(n: unknown): string {
  if (!isRecord(n)) return ''
  if (text(n.id)) return `id:${text(n.id)}`
  const fields = [
    n.category,
    n.business_type,
    n.business_id,
    n.record_id || n.approval_id,
    n.title_key,
    n.body_key,
    n.title || n.resolved_title,
    n.body || n.resolved_body || n.detail,
    n.created_at,
  ]
  return `sig:${fields.map(text).join('|')}`
}

export const isSignatureSeen = (notification: unknown): boolean =>
  seen.has(notificationSignature(notification))

export function rememberNotificationSignature(notification: unknown): void {
  const signature = notificationSignature(notification)
  if (!signature) return
  seen.add(signature)
  // A set runs in order of insertion, and adding a known signature doesn't move it. The 41st
  // pushes out the first.
  for (const oldest of seen) {
    if (seen.size <= most) break
    seen.delete(oldest)
  }
}

export const forgetNotificationSignatures = (): void => seen.clear()
