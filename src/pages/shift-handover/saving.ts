/** Saves a handover once, however often the network fails. */
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import type { Attempt } from '@/types'
import { apiRequest } from '@/utils/api'
import { findArrived } from '@/utils/offline/arrival'
import { path } from '@/utils/server/address'
import { parseYmd, ymd } from '@/utils/text/format'
import { isSaved, type HandoverBody } from './form'
import { address, findHandovers, readHandover } from './handovers'

/** Kept with the form: whoever comes back later makes no second one either. */
export interface TriedHandover extends Tried {
  /** The new handover that nobody has answered. */
  created?: HandoverBody
}

export function useSaving(tried: TriedHandover) {
  const write = useSureWrite<string>(tried)

  /** By its day: what the list is narrowed down to may hide it. A server may leave out the last day of a period. */
  async function findCreated(attempt: Attempt): Promise<string | undefined> {
    const { created } = tried
    if (!created) return undefined
    const { handover_date: start_date, shift_type } = created
    const next = parseYmd(start_date)
    next?.setDate(next.getDate() + 1)
    const found = await findHandovers({ start_date, end_date: next && ymd(next), shift_type })
    const alike = found.filter((one) => isSaved(one, created))
    return findArrived(alike, created, ['handover_date'], attempt, { timeless: true })?.handover_id
  }

  const update = (id: string, body: HandoverBody): Promise<string> =>
    write(
      `update ${id}`,
      async () => {
        await apiRequest(path`/api/v1/shift-handovers/${id}`, { method: 'PUT', data: body })
        return id
      },
      async () => (isSaved(await readHandover(id), body) ? id : undefined),
    )

  async function create(body: HandoverBody): Promise<string> {
    const made = await write.lookFor('create', findCreated)
    // It has arrived after all, and what was changed since then goes into it.
    if (made) return update(made, body)
    tried.created = body
    return write(
      'create',
      async () => {
        await apiRequest(address, { method: 'POST', data: body })
        return ''
      },
      findCreated,
    )
  }
  return { create, update }
}
