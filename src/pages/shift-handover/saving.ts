/** Saves a handover once, however often the network fails. */
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import type { Attempt } from '@/types'
import { createShiftHandover, getShiftHandover, getShiftHandovers, updateShiftHandover } from '@/utils/api'
import { findArrived } from '@/utils/offline/arrival'
import { parseYmd, ymd } from '@/utils/text/format'
import { isSaved, type HandoverBody } from './form'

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
    const period = { start_date, end_date: next && ymd(next) }
    const { rows } = await getShiftHandovers({ page: 1, page_size: 50, ...period, shift_type })
    const alike = rows.filter((one) => isSaved(one, created))
    return findArrived(alike, created, ['handover_date'], attempt, { timeless: true })?.handover_id
  }

  const update = (id: string, body: HandoverBody): Promise<string> =>
    write(
      `update ${id}`,
      async () => {
        await updateShiftHandover(id, body)
        return id
      },
      async () => (isSaved(await getShiftHandover(id), body) ? id : undefined),
    )

  async function create(body: HandoverBody): Promise<string> {
    const made = await write.lookFor('create', findCreated)
    // It has arrived after all, and what was changed since then goes into it.
    if (made) return update(made, body)
    tried.created = body
    return write(
      'create',
      async () => {
        await createShiftHandover(body)
        return ''
      },
      findCreated,
    )
  }
  return { create, update }
}
