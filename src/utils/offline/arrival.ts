/** Whether a write has reached the server although nobody saw the answer: the server's own list tells. */
import { serverAhead } from '@/platform/network/server-clock'
import type { Attempt, OfflineRequest, SentWrite, User } from '@/types'
import { readTime } from '../text/format'
import { firstText, timeFields } from '../server/replies'
import { storedUser } from '../session/current-user'

type Values = Record<string, unknown>
type Span = readonly [from: number, to: number]

const personFields = [
  'created_by',
  'user_id',
  'operator_id',
  'received_by',
  'created_by_name',
  'creator_name',
  'user_name',
  'operator',
  'received_by_name',
]

const isSame = (one: unknown, other: unknown) =>
  typeof one === 'number' || typeof other === 'number'
    ? Number(one) === Number(other)
    : String(one ?? '').trim() === String(other ?? '').trim()

/** The server may leave a field out of its list, but never the first, which tells what was written. */
const hasSameValues = (record: Values, body: Values, fields: readonly string[]): boolean =>
  fields.every((field, at) => (at > 0 && record[field] === undefined) || isSame(record[field], body[field]))

type Write = Pick<OfflineRequest, 'url' | 'body' | 'fields' | 'attempt'>

const valuesOf = ({ body }: Write) => JSON.parse(body) as Values

/** Whose records look the same in the server's list. */
export const isEqualWrite = (one: Write, other: Write): boolean =>
  one.url === other.url &&
  one.fields !== undefined &&
  hasSameValues(valuesOf(other), valuesOf(one), one.fields)

/** The server names people by their id or in words. A record without a person may be anybody's. */
function isBy({ user_id, id, username, name, display_name }: User, record: Values): boolean {
  const named = personFields.map((field) => firstText(record, [field])).filter(Boolean)
  const own = [user_id, id, username, name, display_name].map((word) => String(word ?? ''))
  return !named.length || named.some((word) => own.includes(word))
}

/** Without a person it may be anybody's, the user's as well. */
export const isOwnRecord = (record: object): boolean => isBy(storedUser() ?? {}, record as Values)

/** By the server's clock. Until that is known, the phone's may be off. */
function spanOf({ from, to, ahead = serverAhead() }: Attempt): Span {
  const slack = ahead === undefined ? 120_000 : 5000
  return [from + (ahead ?? 0) - slack, to + (ahead ?? 0) + slack]
}

/** A time without a zone may be the server's own or UTC. */
function timesOf(record: Values): number[] {
  const text = firstText(record, timeFields)
  return [readTime(text), readTime(`${text.replace(' ', 'T')}Z`)].flatMap((time) => time?.getTime() ?? [])
}

const isWithin = ([from, to]: Span, times: readonly number[]) =>
  times.some((time) => from <= time && time <= to)

/** Whether it was made during a try. Without a time it may be from any day. */
export const isMadeDuring = (attempt: Attempt, record: object): boolean =>
  isWithin(spanOf(attempt), timesOf(record as Values))

/**
 * Whether there is a record for each write, which has left it within its span. The earliest record goes to the write
 * whose span ends first, so that the others keep their chance.
 */
function isOneForEach(records: readonly number[][], spans: readonly Span[]): boolean {
  const open = [...spans].sort((one, other) => one[1] - other[1])
  for (const times of [...records].sort(([one = 0], [other = 0]) => one - other)) {
    const at = open.findIndex((span) => isWithin(span, times))
    if (at >= 0) open.splice(at, 1)
  }
  return open.length === 0
}

/** A span with all that overlap it, directly or by way of others: none else can have taken its record. */
function around(span: Span, others: readonly Span[]): Span[] {
  let group: Span[] = []
  let end = -Infinity
  for (const next of [span, ...others].sort((one, other) => one[0] - other[0])) {
    if (next[0] > end) {
      if (group.includes(span)) break
      group = []
    }
    group.push(next)
    end = Math.max(end, next[1])
  }
  return group
}

/**
 * Whether the last try of a write is among the records that the server lists. Equal ones of colleagues, of the user at
 * another moment, and those of `sent` writes are not it.
 */
export function hasArrived(
  write: Write,
  records: readonly Values[],
  { user, sent = [] }: { user: User; sent?: readonly SentWrite[] },
): boolean {
  const { fields = [], attempt } = write
  if (!attempt) return false
  const others = sent.filter((other) => isEqualWrite(write, other)).map((other) => spanOf(other.attempt))
  const values = valuesOf(write)
  const equal = records.filter((record) => hasSameValues(record, values, fields) && isBy(user, record))
  return isOneForEach(equal.map(timesOf), around(spanOf(attempt), others))
}
