/** What a failure is called on the screen. Code decides by status and kind, never by words. */
import { PlatformError, type FailureKind } from '@/types'
import { firstOf } from './replies'
import { RequestError } from './request-error'

/** The HTTP status; undefined when no reply came. */
export function statusOf(error: unknown): number | undefined {
  const status = Number(firstOf(error, ['status'], 'present') ?? NaN)
  return Number.isFinite(status) ? status : undefined
}

/** The server said no. Without a network, a session or room for more requests it hasn't said anything yet. */
export const isRefusal = (status = 0) => status >= 400 && status < 500 && ![401, 408, 429].includes(status)

/** Nobody knows whether the server has done it: no answer came, or one from something in front of the server. */
export function mayHaveArrived(error: unknown): boolean {
  const status = statusOf(error)
  return !isRefusal(status) && status !== 401 && status !== 429
}

/** Who may no longer see it doesn't see an older state of it either, and what was deleted isn't shown any more. */
export const isGone = (error: unknown): boolean => [403, 404].includes(statusOf(error) ?? 0)

/** Null when the server has no such thing, or answers nothing: nobody may take that for "not known". */
export async function orNull<T>(asked: Promise<T | null | undefined>): Promise<T | null> {
  try {
    return (await asked) || null
  } catch (error) {
    if (statusOf(error) === 404) return null
    throw error
  }
}

/** For what is deleted: it is gone, whoever has deleted it. */
export async function orGone(deleted: Promise<unknown>): Promise<true> {
  try {
    await deleted
  } catch (error) {
    if (statusOf(error) !== 404) throw error
  }
  return true
}

/** What kept the device from doing it, also of a request that got no reply. */
export function kindOf(error: unknown): FailureKind | undefined {
  const source = error instanceof PlatformError ? error : firstOf(error, ['detail'], 'present')
  return source instanceof PlatformError ? source.kind : undefined
}

/** What could not be stored: a full phone is told as such, for only its user can make room. */
export const notStoredText = (error: unknown, otherwise: string): string =>
  error instanceof PlatformError && error.kind === 'full' ? error.message : otherwise

interface FailureTexts {
  /** Texts of their own for some statuses; '' says nothing. */
  status?: Record<number, string>
  /** [what the server's answer contains, text], the first that fits. */
  contains?: readonly (readonly [string, string])[]
  /** False: the server's own words are for nobody to read. */
  server?: boolean
}

/** What is told of a failure: in the server's own words, when it has some, else `otherwise`. */
export function failureText(
  error: unknown,
  otherwise: string,
  { status = {}, contains = [], server = true }: FailureTexts = {},
): string {
  const code = statusOf(error)
  if (code !== undefined && Object.hasOwn(status, code)) return status[code]!
  // What code says to itself is for nobody else.
  const message = error instanceof RequestError || error instanceof PlatformError ? error.message : ''
  const told = ['detail', 'detail.detail', 'detail.message']
    .map((field) => firstOf(error, [field], 'filled'))
    .filter((value) => typeof value === 'string')
  const own = contains.find(([part]) => [...told, message].some((text) => text.includes(part)))
  if (own) return own[1]
  // "HTTP 502" stands for an answer without words.
  return server && message && !/^HTTP \d+$/.test(message) ? message : otherwise
}
