/** Sends a new record once, however often the network fails. */
import type { Owner } from '@/types'
import { isMadeDuring, isOwnRecord } from '@/utils/offline/arrival'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { patience } from '@/platform/patience'
import { within } from '@/utils/within'
import type { Tried, useSureWrite } from './sure-write'

/** Kept with the form: whoever comes back later makes no second one either. */
export interface TriedRecord<B> extends Tried {
  /** What was sent, and the ids that were there before, where the server has told them. */
  sent?: B[]
  before?: readonly string[]
}

interface NewRecord<R, B> {
  /** The newest ones as the server lists them, among them what `body` has made. */
  newest(body: B): Promise<readonly R[]>
  idOf(listed: R): string
  /** Nothing is sent while they can't be read: they also tell what colleagues have done. */
  needsNewest?: boolean
  /** No two records say the same: one that does is known also where the list doesn't tell when it was made. */
  isUnique?: boolean
  read(id: string): Promise<R | null>
  /** Answers the id, '' when the server doesn't tell it. */
  create(body: B): Promise<string>
  /** Whether it is what was sent. */
  says(record: R, body: B): boolean
}

export interface Made<B> {
  id: string
  /** What the server has: an earlier try may have arrived after all. */
  body: B
}

/** Who may write something needn't be allowed to read it: then nobody can tell. */
export const orUnknown = <T>(asked: Promise<T>): Promise<T | undefined> =>
  asked.catch((error: unknown) => (isRefusal(statusOf(error)) ? undefined : Promise.reject(error)))

/** `write` and `tried` belong together. */
export function sendNew<R extends object, B>(
  write: ReturnType<typeof useSureWrite<Made<B>>>,
  tried: TriedRecord<B>,
  { newest, idOf, needsNewest, isUnique, read, create, says }: NewRecord<R, B>,
) {
  /** What wasn't there before the first try, isn't a colleague's, and says what was sent. */
  async function findMade({ sent = [], before, unsure } = tried): Promise<Made<B> | undefined> {
    const attempt = unsure.create
    if (!attempt || !sent.length) return undefined
    const isNew = (record: R) =>
      before ? !before.includes(idOf(record)) : isUnique || isMadeDuring(attempt, record)
    const added = (await newest(sent.at(-1)!)).filter(isNew).map(idOf)
    const records = await Promise.all(added.map(read))
    for (const [at, record] of records.entries()) {
      const body = record && isOwnRecord(record) && sent.findLast((one) => says(record, one))
      if (body) return { id: added[at]!, body }
    }
    return undefined
  }

  const send = async (body: B, owner: Owner): Promise<Made<B>> => {
    if (!tried.unsure.create) {
      const listing = orUnknown(within(patience, newest(body)))
      const listed = await (needsNewest ? listing : listing.catch(() => undefined))
      Object.assign(tried, { sent: [], before: listed?.map(idOf) })
    }
    return write(
      'create',
      async () => {
        tried.sent = [...tried.sent!, body]
        return { id: await create(body), body }
      },
      () => findMade(),
      owner,
    )
  }
  return Object.assign(send, { findMade })
}
