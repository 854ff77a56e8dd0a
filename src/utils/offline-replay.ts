/** How a queued write reaches the server later on: its pictures first, then itself, and not a second time. */
import type { OfflineRequest, QueuedFile } from '@/types'
import { kindOf, statusOf } from './failure'
import { readTime } from './format'
import { writeLog } from './log'
import { readList, uploadedAddress } from './replies'
import { uploadWorkOrderFile } from './request'
import { resolveFileUrl } from './server-address'

export interface Sender {
  request(
    path: string,
    options?: { method: string; data: string; header: Record<string, string>; timeout: number },
  ): Promise<unknown>
}

type Values = Record<string, unknown>

/** As long as the first try had: of what is given up sooner, nobody knows whether it was saved. */
const timeout = 60_000
/** A record as old as a try of the write, give or take the reply's time and a clock that is off. */
const sameMoment = 120_000

/** The server said no. Without a network, a session or room for more requests it hasn't said anything yet. */
export const isRefusal = (status = 0) => status >= 400 && status < 500 && ![401, 408, 429].includes(status)

/** The records that hold the same values as the body of a write. */
export const withSameValues = <T extends object>(records: readonly T[], body: Values, fields: string[]) =>
  records.filter((record) =>
    fields.every((field) => {
      const value = (record as Values)[field] ?? ''
      return typeof body[field] === 'number'
        ? Number(value) === body[field]
        : String(value) === (body[field] ?? '')
    }),
  )

async function hasArrived(entry: OfflineRequest, auth: Sender): Promise<boolean> {
  const { url, body, timestamp, lastAttempt = timestamp, metadata } = entry
  if (!metadata.arrival) return false
  const { fields, before } = metadata.arrival
  const listed = await auth.request(url).catch((error: unknown) => {
    if (!isRefusal(statusOf(error))) throw error
  })
  const found = withSameValues(readList<Values>(listed), JSON.parse(body) as Values, fields)
  const isOfTry = ({ created_at }: Values) =>
    [timestamp, lastAttempt].some((at) => Math.abs((readTime(created_at)?.getTime() ?? 0) - at) < sameMoment)
  return found.length > before && found.some(isOfTry)
}

/** The address of the sent picture; '' when the server refuses it or the device has lost it. */
async function send({ file, kind }: QueuedFile, workOrderId: string): Promise<string> {
  try {
    return resolveFileUrl(uploadedAddress(await uploadWorkOrderFile(workOrderId, file, kind)))
  } catch (error) {
    if (!isRefusal(statusOf(error)) && kindOf(error) !== 'unavailable') throw error
    writeLog('warn', 'utils/offline-replay', '[OfflineStorage] sent without a picture:', error)
    return ''
  }
}

/**
 * Rejects when the write has to wait. Answers how many of its pictures it had to go without. `keep` stores how far it
 * got: the next try goes on from there.
 */
export async function replay(
  entry: OfflineRequest,
  auth: Sender,
  keep: (fields: Partial<OfflineRequest>) => Promise<void>,
): Promise<number> {
  if (await hasArrived(entry, auth)) return 0
  const { url, method, headers, metadata } = entry
  const files = [...(metadata.files ?? [])]
  let { body } = entry
  let missing = 0
  for (let next = files.shift(); next; next = files.shift()) {
    // One after the other: together they would be too much for a weak network.
    const address = await send(next, metadata.workOrderId)
    if (address) {
      const values = JSON.parse(body) as Values
      body = JSON.stringify({ ...values, [next.field]: [...readList(values[next.field]), address] })
    } else missing++
    await keep({ body, metadata: { ...metadata, files } })
  }
  await keep({ lastAttempt: Date.now() })
  await auth.request(url, { method, data: body, header: headers, timeout })
  return missing
}
