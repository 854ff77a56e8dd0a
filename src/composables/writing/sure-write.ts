import { reactive, toRaw } from 'vue'
import type { Attempt } from '@/types'
import { failure } from '@/platform/failures'
import { toast } from '@/platform/messages/toast'
import { translate } from '@/utils/i18n'
import { isRefusal, mayHaveArrived, statusOf } from '@/utils/server/failure'
import { grace, newAttempt, timeLeft } from '@/utils/offline/requests'
import { currentOwner, isAtWork } from '@/utils/session/owner'
import { lookTime, within } from '@/utils/within'

/** Whoever may write something needn't be allowed to read it: then nobody can tell, and it may go out again. */
async function look<R>(question: () => Promise<R | undefined>): Promise<R | undefined> {
  try {
    return await within(lookTime, question())
  } catch (error) {
    if (isRefusal(statusOf(error))) return undefined
    throw error
  }
}

/** Else its user would only see a button that stays busy. */
const tellWait = (ms: number) =>
  toast(translate('common.lookingForEarlier', { seconds: Math.ceil(ms / 1000) }), { duration: 5000 })

/**
 * Looks for a try until it is found or can't arrive any more. One whose end nobody has seen left a tab that was closed:
 * a slow server may be at it still.
 */
async function lookToItsEnd<R>(
  attempt: Attempt,
  question: () => Promise<R | undefined>,
  tell = tellWait,
): Promise<R | undefined> {
  const found = await question()
  const left = timeLeft({ attempt }) - grace
  if (found !== undefined || left <= 0) return found
  tell(left)
  await new Promise((resolve) => setTimeout(resolve, 2000))
  return lookToItsEnd(attempt, question, () => {})
}

/** What nobody has answered, by its key. A form that is kept on the phone keeps it too: see `useDraft`. */
export interface Tried {
  unsure: Record<string, Attempt>
  /** Names what was filled in, in each tab that has it open. */
  form?: string
}

export const newForm = () => `${Date.now()} ${Math.random()}`
/** For a form that is kept. */
export const newTried = <T extends Tried>() => reactive<Tried>({ unsure: {}, form: newForm() }) as T

/**
 * For writes that aren't queued. One without an answer may have arrived: what it changes is read before it is sent
 * again, and while nobody answers that either, it isn't sent. `arrived` answers what to go on with when the change is
 * there, and undefined when it isn't.
 */
export function useSureWrite<R>(tried: Tried = { unsure: {} }) {
  const forget = (key: string) => void delete tried.unsure[key]
  const underWay = new Map<string, Promise<R>>()
  /** The others come from another tab, or from before a restart. */
  const ownTries = new WeakSet<Attempt>()

  async function writeNow(
    key: string,
    send: () => Promise<R>,
    arrived: () => Promise<R | undefined>,
    owner = currentOwner(),
  ): Promise<R> {
    const earlier = tried.unsure[key]
    if (earlier) {
      const isOwn = ownTries.has(toRaw(earlier))
      const found = await (isOwn ? look(arrived) : lookToItsEnd(earlier, () => look(arrived)))
      if (found !== undefined) {
        forget(key)
        return found
      }
    }
    // Somebody else may have signed in while it waited, or its user has changed the tenant.
    if (!isAtWork(owner)) throw failure('cancelled')
    const attempt = newAttempt()
    ownTries.add(attempt)
    tried.unsure[key] = attempt
    try {
      const reply = await send()
      forget(key)
      return reply
    } catch (error) {
      // What is refused now may be refused because an earlier try has arrived after all.
      if (!mayHaveArrived(error) && !earlier) {
        forget(key)
        throw error
      }
      const over = { ...attempt, to: Math.min(attempt.to, Date.now() + grace) }
      ownTries.add(over)
      tried.unsure[key] = over
      const found = await look(arrived).catch(() => undefined)
      if (found === undefined) throw error
      forget(key)
      return found
    }
  }

  /** Whoever has closed its question and asks for the same again waits for the same answer. */
  return function write(...[key, ...how]: Parameters<typeof writeNow>): Promise<R> {
    const writing = underWay.get(key) ?? writeNow(key, ...how).finally(() => underWay.delete(key))
    underWay.set(key, writing)
    return writing
  }
}
