/** Times, money and numbers as the screens write them. */
import { rounded } from '../decimals'
import { translate } from '../i18n'

type Value = string | number | null | undefined

const isEmpty = (value: unknown) => value === undefined || value === null || value === ''
const finite = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : 0)
const two = (part: number) => String(part).padStart(2, '0')

/** Times without a zone are local. Read by hand: engines differ on them. */
const written = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?:[T ](\d{1,2}):(\d{2})(?::(\d{2})(?:\.\d+)?)?)?$/

/** Null when it is no time. */
export function readTime(value: unknown): Date | null {
  if (isEmpty(value)) return null
  const parts = typeof value === 'string' ? written.exec(value.trim()) : null
  if (!parts) {
    const time = new Date(value as string | number | Date)
    return Number.isNaN(time.getTime()) ? null : time
  }
  const [year, month, day, hour, minute, second] = parts.slice(1).map((part) => Number(part ?? 0))
  const time = new Date(year!, month! - 1, day, hour, minute, second)
  return time.getMonth() === month! - 1 && time.getDate() === day ? time : null
}

/** YYYY-MM-DD, local. */
export const ymd = (date: Date): string =>
  `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`

/** Local midnight of a "YYYY-MM-DD", null when it is none. */
export const parseYmd = (text: string | null | undefined): Date | null =>
  /^\d{4}-\d{2}-\d{2}$/.test(text ?? '') ? readTime(text) : null

export const todayYmd = (): string => ymd(new Date())

export function daysAgoYmd(days: number): string {
  const date = new Date()
  date.setDate(date.getDate() - days)
  return ymd(date)
}

const clock = (date: Date) => `${two(date.getHours())}:${two(date.getMinutes())}`

const timeForms = {
  date: ymd,
  minute: (date: Date) => `${ymd(date)} ${clock(date)}`,
  second: (date: Date) => `${ymd(date)} ${clock(date)}:${two(date.getSeconds())}`,
  monthMinute: (date: Date) => `${ymd(date).slice(5)} ${clock(date)}`,
  clock,
  /** As the device writes it. */
  device: (date: Date) => date.toLocaleString(),
}

interface TimeTexts {
  empty?: string
  /** For what is no time; without it the value is shown as sent. */
  unreadable?: string
}

/** Local time. */
export function formatTime(
  value: unknown,
  form: keyof typeof timeForms,
  { empty = '-', unreadable }: TimeTexts = {},
): string {
  if (isEmpty(value)) return empty
  const time = readTime(value)
  return time ? timeForms[form](time) : (unreadable ?? String(value))
}

/** The server's own writing, cut after the day (10), the minute (16) or the second (19); never converted. */
export const asWritten = (value: Value, length: 10 | 16 | 19): string =>
  String(value ?? '')
    .replace('T', ' ')
    .slice(0, length)

/** "Just now", minutes and hours ago, then month and day. */
export function relativeTime(value: unknown): string {
  const time = readTime(value)
  if (!time) return ''
  const seconds = (Date.now() - time.getTime()) / 1000
  if (seconds < 60) return translate('common.justNow')
  if (seconds < 3600) return translate('inspection.minutesAgo', { n: Math.floor(seconds / 60) })
  if (seconds < 86_400) return translate('inspection.hoursAgo', { n: Math.floor(seconds / 3600) })
  return time.toLocaleDateString(undefined, { month: '2-digit', day: '2-digit' })
}

/** "¥12.50". Absent is "-", nothing paid is "¥0.00". */
export const money = (value: unknown): string =>
  isEmpty(value) || Number.isNaN(Number(value)) ? '-' : `¥${rounded(Number(value), 2).toFixed(2)}`

/** "12.50", empty "0.00". What is no number is 0 as well, or shown as sent. */
export function amount(value: unknown, noNumber: 'zero' | 'asSent' = 'zero'): string {
  const number = isEmpty(value) ? 0 : Number(value)
  if (Number.isFinite(number)) return rounded(number, 2).toFixed(2)
  return noNumber === 'asSent' ? String(value) : '0.00'
}

/** At most two decimals, without zeros at the end. */
export const quantity = (value: unknown): string => String(rounded(finite(value), 2))

/** One decimal and the unit, missing "-". */
export const oneDecimal = (value: unknown, unit = ''): string =>
  isEmpty(value) || Number.isNaN(Number(value)) ? '-' : Number(value).toFixed(1) + unit

/** "512 B", "1.5 KB", "24.0 MB". */
export function byteSize(bytes: number | null | undefined): string {
  const size = Math.max(0, bytes ?? 0)
  if (size < 1024) return `${size} B`
  return size < 1_048_576 ? `${(size / 1024).toFixed(1)} KB` : `${(size / 1_048_576).toFixed(1)} MB`
}

/** "35%"; what has come when nobody knows how much it will be, or a packed file grows beyond it. */
export const shareOf = (received: number, total: number): string =>
  total && received <= total ? `${Math.floor((received * 100) / total)}%` : byteSize(received)

/** "12,345.678": grouped by thousands, at most three decimals; what is no number counts as 0. */
export const grouped = (value: unknown): string =>
  finite(value).toLocaleString(undefined, { maximumFractionDigits: 3 })

/** The amount that a line carries (a 0 counts), else quantity times price. */
export function lineAmount(line: { amount?: unknown; quantity?: unknown; unit_price?: unknown }): number {
  const told = isEmpty(line.amount) ? NaN : Number(line.amount)
  return Number.isFinite(told) ? told : finite(line.quantity) * finite(line.unit_price)
}
