/** What the resources share: who asks, which rights are needed, how lists and refusals are written. */
import type { Context, MiddlewareHandler } from 'hono'
import type { Person } from './data/people'
import type { Company } from './data/records'
import { isRecord, Refusal, textOf, type Body } from './data/values'

export * from './data/values'

/** Known for every request behind the session check. */
export interface Env {
  Variables: { person: Person; company: Company; token: string }
}

export type Ask = Context<Env>

/** Lets the request pass when the person holds one of the rights. */
export function need(ask: Ask, ...rights: string[]) {
  const { permissions } = ask.var.person
  if (!rights.some((right) => permissions.includes(right))) {
    throw new Refusal(403, 'permission.denied', '没有操作权限')
  }
}

/** The JSON body, an empty record when there is none. */
export async function readBody(ask: Context): Promise<Body> {
  const text = await ask.req.text()
  if (!text.trim()) return {}
  try {
    const body: unknown = JSON.parse(text)
    if (isRecord(body)) return body
  } catch {
    // Told below.
  }
  throw new Refusal(422, 'request.invalid_body', '请求内容格式不正确')
}

const whole = (text: string | undefined, fallback: number, most: number) => {
  const number = Math.trunc(Number(text))
  return number >= 1 ? Math.min(number, most) : fallback
}

export function paged<T>(ask: Context, rows: readonly T[], usual = 20) {
  const page = whole(ask.req.query('page'), 1, Number.MAX_SAFE_INTEGER)
  const size = whole(ask.req.query('page_size') ?? ask.req.query('size'), usual, 500)
  return {
    items: rows.slice((page - 1) * size, page * size),
    total: rows.length,
    page,
    page_size: size,
    total_pages: Math.max(1, Math.ceil(rows.length / size)),
  }
}

/** Sorts by the field that the query names. Numbers within texts count as numbers. */
export function sorted<T extends object>(
  ask: Context,
  rows: readonly T[],
  field: string,
  order = 'desc',
): T[] {
  const by = ask.req.query('sort_by') || field
  const sign = (ask.req.query('order') || order) === 'asc' ? 1 : -1
  const value = (row: T) => textOf(Object.hasOwn(row, by) ? row[by as keyof T] : '')
  return [...rows].sort((a, b) => sign * value(a).localeCompare(value(b), 'zh-CN', { numeric: true }))
}

/** Whether one of the texts contains what was searched for. Everything contains an empty search. */
export function contains(search: string | undefined, ...texts: unknown[]) {
  const wanted = textOf(search).toLowerCase()
  return texts.some((text) => textOf(text).toLowerCase().includes(wanted))
}

/** Records of one list have the same fields: what one of them lacks is `null`. */
function withNulls(value: unknown): unknown {
  if (Array.isArray(value)) {
    const fields = value.filter(isRecord).flatMap((one) => Object.keys(one))
    const none = Object.fromEntries(fields.map((field) => [field, null]))
    return value.map((one) => withNulls(isRecord(one) ? { ...none, ...one } : one))
  }
  if (!isRecord(value)) return value ?? null
  return Object.fromEntries(Object.entries(value).map(([field, one]) => [field, withNulls(one)]))
}

/** Many servers write `null` where a record lacks something. Answers of a checklist come back as the app wrote them. */
export const sendNulls: MiddlewareHandler = (ask, next) => {
  const send = ask.json as (...reply: unknown[]) => Response
  if (!ask.req.path.includes('/checklist')) {
    ask.json = ((body: unknown, ...rest: unknown[]) => send(withNulls(body), ...rest)) as typeof ask.json
  }
  return next()
}
