/** What rules and resources share: values of any kind, and how the server refuses. */
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { rounded } from '@/utils/decimals'

export type Body = Record<string, unknown>

export const isRecord = (value: unknown): value is Body =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const textOf = (value: unknown) => (value === undefined || value === null ? '' : String(value).trim())

/** What goods cost together, and whatever is charged besides: rounded once, not by line. */
export const totalOf = (lines: readonly { quantity: number; unit_price: number }[], charge = 0) =>
  rounded(
    lines.reduce((sum, one) => sum + one.quantity * one.unit_price, charge),
    2,
  )

/** A refusal as the app reads it: a message to show, and a dotted code or a record in `detail`. */
export class Refusal extends Error {
  constructor(
    readonly status: ContentfulStatusCode,
    readonly detail: string | Body,
    message: string,
  ) {
    super(message)
  }
}

export const notFound = (what: string) => new Refusal(404, 'not_found', `${what}不存在`)

export function find<T>(list: readonly T[], key: keyof T, id: string, what: string): T {
  const found = list.find((one) => one[key] === id)
  if (!found) throw notFound(what)
  return found
}
