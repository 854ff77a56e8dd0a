/** The server wraps lists and records in several ways. What a screen reads stands here once. */

export type Row = Record<string, unknown>

export const isRecord = (value: unknown): value is Row =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Follows "pagination.total" into nested records. */
const at = (record: unknown, dotted: string): unknown =>
  dotted
    .split('.')
    .reduce<unknown>(
      (value, name) => (isRecord(value) && Object.hasOwn(value, name) ? value[name] : undefined),
      record,
    )

/** Where a list stands when it doesn't come bare. */
const lists = ['items', 'data', 'history', 'results', 'list', 'data.items', 'data.list']

/** The bare list, else the first of the members that is a list, else an empty one. */
export function readList<T>(reply: unknown, keys: readonly string[] = lists): T[] {
  const found = [reply, ...keys.map((key) => at(reply, key))].find(Array.isArray)
  return (found as T[] | undefined) ?? []
}

/** A bare list in the usual wrapper; anything else, an empty reply too, is left as it came. */
export const listed = <R extends object | null>(reply: R | unknown[]): R =>
  (Array.isArray(reply) ? { items: reply } : reply) as R

/** `data` when there is one, else the reply itself. */
export function readRecord<T>(reply: unknown): T {
  return ((isRecord(reply) && reply.data) || reply) as T
}

/**
 * 'filled': the first field with a value other than 0 and '' (names, addresses, batches). 'present': the first that is
 * there at all (prices, coordinates, quantities), so that a measured 0 counts.
 */
type FieldMode = 'filled' | 'present'

/** Fields may be dotted paths. */
export function firstOf(record: unknown, fields: readonly string[], mode: FieldMode): unknown {
  return fields
    .map((field) => at(record, field))
    .find((value) => (mode === 'filled' ? Boolean(value) : value !== undefined && value !== null))
}

/** The first filled field as text, '' without one. */
export const firstText = (record: unknown, fields: readonly string[]): string =>
  String(firstOf(record, fields, 'filled') ?? '')

/** When a record was made. */
export const timeFields = ['created_at', 'createdAt', 'timestamp', 'created', 'record_time']

/** The number of all rows, undefined when the reply doesn't tell it. */
export function readTotal(reply: unknown, keys: readonly string[] = ['total']): number | undefined {
  const total = Number(firstOf(reply, keys, 'present') ?? NaN)
  return Number.isFinite(total) ? total : undefined
}

/** What a list is asked for. */
export interface PageParams {
  page?: number
  page_size?: number
}

export interface Page<T> {
  rows: T[]
  total?: number
  more: boolean
}

const totals = ['total', 'total_count', 'count', 'pagination.total', 'pager.total']

/**
 * A page of a list. `otherwise` stands for a total that the server doesn't tell: without it the page is the last one. A
 * total of 0 says nothing: then a full page may have a next one.
 */
export function readPage<T>(
  reply: unknown,
  { page = 1, page_size = Infinity }: PageParams,
  otherwise?: number,
): Page<T> {
  const whole = isRecord(reply) && isRecord(reply.data) ? reply.data : reply
  const rows = readList<T>(whole)
  const pages = readTotal(whole, ['total_pages', 'pages'])
  const total = readTotal(whole, totals) ?? otherwise ?? rows.length
  const isFollowed = total > 0 ? (page - 1) * page_size + rows.length < total : rows.length >= page_size
  return { rows, total, more: pages ? page < pages : rows.length > 0 && isFollowed }
}

/** The same where a total may be that of the page only: a full one may have a next one. */
export function readFullPage<T>(reply: unknown, { page_size = Infinity }: PageParams): Page<T> {
  const rows = readList<T>(reply)
  return { rows, total: readTotal(reply, totals) || undefined, more: rows.length >= page_size }
}

/** Where the files of a record stand. */
export const attachmentLists = ['attachments', 'items', 'data', 'data.attachments', 'data.items']

/** Where a record of a file has its address. */
export const addressFields = [
  'url',
  'file_url',
  'fileUrl',
  'attachment_url',
  'attachmentUrl',
  'download_url',
  'downloadUrl',
  'path',
  'file_path',
  'filePath',
]
const wrappers = ['data', 'attachment', 'file', 'item', 'items', 'attachments']

/** The address of an uploaded file, '' without one. Of plain text only a single line counts: an error page is none. */
export function uploadedAddress(reply: unknown): string {
  if (typeof reply === 'string') return /[<\r\n]/.test(reply.trim()) ? '' : reply.trim()
  if (Array.isArray(reply)) return reply.map(uploadedAddress).find(Boolean) ?? ''
  if (!isRecord(reply)) return ''
  const nested = [...addressFields, ...wrappers].filter((name) => Object.hasOwn(reply, name))
  return nested.map((name) => uploadedAddress(reply[name])).find(Boolean) ?? ''
}
