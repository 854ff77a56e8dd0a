import { isFailure } from '@/platform/failures'
import { firstOf, firstText } from './replies'

/** What every failed request rejects with. */
export class RequestError extends Error {
  override name = 'RequestError'
  constructor(
    message: string,
    /** The HTTP status; absent when no reply came. */
    readonly status?: number,
    /** The whole reply body, or the platform's failure. */
    readonly detail?: unknown,
  ) {
    super(message)
  }
}

/** What people call the fields of a form. */
type Names = Readonly<Record<string, string>>

/** A text, or a list that names what is wrong with each field: [{ loc: ['body', 'title'], msg: 'too long' }]. */
function wordsIn(said: unknown, names: Names): string {
  if (typeof said === 'string') return said
  if (!Array.isArray(said)) return ''
  const lines = said.map((one) => {
    const place = [firstOf(one, ['loc'], 'filled')].flat()
    const field = place.flatMap((at) => names[String(at)] ?? []).at(-1) ?? place.at(-1)
    const words = typeof one === 'string' ? one : firstText(one, ['msg', 'message'])
    return words && typeof field === 'string' ? `${field}: ${words}` : words
  })
  return lines.filter(Boolean).slice(0, 3).join('\n')
}

/** The server's own words when it has some. */
export function refusal(
  status: number,
  body: unknown,
  otherwise = `HTTP ${status}`,
  names: Names = {},
): RequestError {
  const words = ['message', 'detail', 'detail.message']
    .map((field) => wordsIn(firstOf(body, [field], 'filled'), names))
    .find(Boolean)
  return new RequestError(words ?? otherwise, status, body)
}

/** What the server has called by names of its own is called as in the form. */
export const inFormWords = (error: unknown, names: Names): unknown =>
  error instanceof RequestError && error.status === 422
    ? refusal(error.status, error.detail, error.message, names)
    : error

/** A request without a reply. */
export function noReply(error: unknown, otherwise: string): RequestError {
  const text = isFailure(error) || error instanceof Error ? error.message : ''
  return new RequestError(text || otherwise, undefined, error)
}
