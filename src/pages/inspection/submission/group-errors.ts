/** Why the server refuses an order of a group, in the many forms in which it says so. */
import { isRecord } from '@/utils/server/replies'

const bullet = (text: string) => `• ${text}`

const written = (value: unknown): string => {
  if (value === null || value === undefined) return ''
  if (Array.isArray(value)) {
    return value
      .map((each) => bullet(isRecord(each) ? String(each.message ?? JSON.stringify(each)) : String(each)))
      .join('\n')
  }
  if (!isRecord(value)) return String(value)
  if (Array.isArray(value.errors) && value.errors.length) return written(value.errors)
  if (value.detail) return written(value.detail)
  return value.message ? String(value.message) : JSON.stringify(value)
}

/** Some servers write their records with single quotes. */
const asJson = (text: string) =>
  text
    .replaceAll("'", '"')
    .replace(/\bNone\b/g, 'null')
    .replace(/\bTrue\b/g, 'true')
    .replace(/\bFalse\b/g, 'false')

export function formatGroupSubmitError(value: unknown): string {
  if (typeof value !== 'string') return written(value)
  const text = value.trim()
  for (const json of [text, asJson(text)]) {
    try {
      return written(JSON.parse(json))
    } catch {
      // Told in another form.
    }
  }
  const messages = Array.from(
    text.matchAll(/["']message["']\s*:\s*(["'])(.*?)\1/g),
    ([, , message]) => message!,
  )
  return messages.length ? messages.map(bullet).join('\n') : text
}
