/** Half-filled forms, kept on the phone until the server has them or their user throws them away. */
import { onScopeDispose, watch } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { usePause } from '@/composables/reading/pause'
import { inOneTab, untilFree } from '@/platform/storage/one-tab'
import { toast } from '@/platform/messages/toast'
import type { Owner } from '@/types'
import { whileSaving } from '@/utils/changes'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/session/owner'
import { newForm, newTried, type Tried } from './sure-write'

export interface Place {
  id: string
  /** That the form is about, 'new' for one that it makes. */
  record?: string
  owner: Owner
  /** The phone has it, as far as this tab knows. */
  isStored?: boolean
  /** It was gone from the phone all the same: another tab has sent it, or thrown it away. */
  isTaken?: boolean
}

const failed = (error: unknown) => writeLog('warn', 'composables/writing/drafts', '[Draft]', error)

/**
 * Stores what a form holds, or with null nothing any more. Answers whether the phone has it. `noted` picks what is known
 * of earlier tries to send it, maybe from another tab: typing on doesn't undo that.
 */
export async function storeDraft<T extends object>(
  type: string,
  place: Place,
  held: T | null,
  noted: (stored: T) => Partial<T> = () => ({}),
): Promise<boolean> {
  const { id, owner } = place
  // As it is now: the form may go on changing.
  const content = OfflineStorage.cleanDataForStorage(held)
  const edit = (stored?: T) => {
    if (place.isStored && !stored) place.isTaken = true
    place.isStored = true
    return { ...content!, ...(stored && noted(stored)) }
  }
  try {
    if (held) await OfflineStorage.changeDraft(type, id, edit, owner)
    else {
      await OfflineStorage.deleteDraft(id, owner)
      // Not before: what was stored last may still be on its way to the disk.
      place.isStored = place.isTaken = false
    }
    return held !== null
  } catch (error) {
    place.isStored = false
    failed(error)
    return false
  }
}

/** Whether another tab that had the same form open has sent it, or thrown it away. */
async function isTaken(place: Place): Promise<boolean> {
  const { id, owner, isStored } = place
  const isGone = isStored === true && (await OfflineStorage.getDraft(id, owner).catch(failed)) === null
  // Known only by now, when what was typed last was being stored meanwhile.
  return isGone || place.isTaken === true
}

/**
 * Two tabs may have the same new form open, and each would make a record of it. Asks when another one has sent it, or
 * thrown it away. Answers whether it is to be sent from here.
 */
export async function maySend(place: Place): Promise<boolean> {
  if (!(await isTaken(place))) return true
  const t = (key: string) => translate(`common.${key}`)
  const question = { title: t('takenTitle'), message: t('takenAsk'), ok: t('sendAgain') }
  if ((await confirm(question)) === false) return false
  place.isTaken = place.isStored = false
  return true
}

/**
 * Nobody can add to what is handed in: changes of the record that the server never got are shown by `edit`, to be saved
 * first.
 */
export async function mayHandIn(type: string, record: string, edit: () => unknown): Promise<boolean> {
  if (!(await OfflineStorage.getDraft(`${type}_${record}`).catch(failed))) return true
  toast(translate('common.saveFirst'), { position: 'top', duration: 4000 })
  await edit()
  return false
}

/** Does it unless it is under way already, from this tab or another one: then it says so, and answers undefined. */
export async function sendOnce<R>(name: string, work: () => Promise<R>): Promise<R | undefined> {
  const sent = await inOneTab(`send ${name}`, async () => ({ result: await work() }))
  if (!sent) toast(translate('common.sentAlready'))
  return sent?.result
}

/** Calls `keep` at each pause in the typing, and when the screen goes before one. */
export function useKeeping(read: () => unknown, keep: () => unknown) {
  const keepNow = () => (pause.waiting.value ? (pause.cancel(), keep()) : undefined)
  onScopeDispose(() => void keepNow())
  const pause = usePause(keep)
  watch(read, pause.begin, { deep: true })
  return { keepNow, cancel: pause.cancel }
}

interface DraftOptions<T> {
  /** What kind of form it is; with the record's id it names the draft: "cost_WO-7". */
  type: string
  /** What is kept. Photos stay on the phone as long as a draft names them. */
  read(): T
  /** Puts what was kept back into the form. */
  show(kept: T, keptAt: number): unknown
  /** Whether something would be lost without it. */
  isStarted(): boolean
  /** Whether the server has all of what was kept: then the form begins empty. Asked where `open` may hold the form. */
  isSaved?(kept: T & { tried?: Tried }): Promise<boolean>
  /** False: only `keep` and `send` store it, not each pause in the typing. */
  typing?: boolean
  /** That of the form's sure write. Whoever sends the draft next looks for it first: another tab, or this one later. */
  tried?: Tried
}

/**
 * Keeps what is entered into a form, for its user and tenant and for the record that it is about. It survives a closed
 * app, and a session that ends while it is sent. What the server refuses stays in the open form.
 */
export function useDraft<T extends object>(options: DraftOptions<T>) {
  const { type, read, show, isStarted, isSaved, typing = true, tried = newTried() } = options
  type Kept = T & { tried?: Tried }
  let place: Place | undefined
  let opening: Place | undefined
  /** It was to be stored before the phone had told what it holds. */
  let isOwed = false
  let dropping: Promise<unknown> | undefined
  const isThis = (kept: Kept) => kept.tried?.form === tried.form
  /** Stores it as it is now. Answers whether the phone has it. */
  const keep = async () => {
    isOwed = !place
    if (!place) return false
    const held = isStarted() ? { ...read(), tried } : null
    return storeDraft<Kept>(type, place, held, (kept) =>
      isThis(kept) ? ({ tried: kept.tried } as Partial<Kept>) : {},
    )
  }
  const { keepNow, cancel } = useKeeping(() => typing && read(), keep)

  return {
    keep,
    isTaken: async () => place !== undefined && isTaken(place),
    /** As the phone has it now: another tab may have gone on with it. */
    stored: async () =>
      (place && (await OfflineStorage.getDraft<Kept>(place.id, place.owner).catch(failed))) || undefined,

    /**
     * The form is open for this record. Answers whether what was begun is in it again. Who has left it while it was sent may
     * be back for the next one: `hold` keeps the form still until that has ended.
     */
    async open(record: string, hold?: (end: () => Promise<void>) => unknown): Promise<boolean> {
      void keepNow()
      place = undefined
      isOwed = false
      const next: Place = { id: `${type}_${record}`, record, owner: currentOwner() }
      opening = next
      const find = () => OfflineStorage.getDraft<Kept>(next.id, next.owner).catch(failed)
      let kept = await find()
      if (kept && hold) {
        const { tried: sent } = kept.data
        await hold(async () => {
          await untilFree(`send ${sent?.form}`)
          const left = await find()
          if (left && (await isSaved?.(left.data))) await storeDraft(type, next, null)
        })
        kept = await find()
      }
      if (opening !== next) return false
      place = next
      next.isStored = Boolean(kept)
      // Somebody who has begun anew meanwhile goes on with that.
      if (isOwed && isStarted()) void keep()
      if (!kept || isStarted()) return false
      // Whoever puts all of it into a form would send its tries as well.
      const { tried: earlier, ...held } = kept.data
      Object.assign(tried, earlier)
      await show(held as unknown as T, kept.timestamp)
      return true
    },

    /**
     * Keeps it and sends it by `work`, from one tab at a time. `isNew`: it makes a new record, and when another tab has
     * sent it already there is a question. Undefined when it isn't sent.
     */
    send: <R>(work: () => Promise<R>, isNew = true): Promise<R | undefined> =>
      sendOnce(tried.form!, async () => {
        const from = place
        if (from) {
          if (isNew && !(await maySend(from))) return undefined
          // A phone that can't store anything needn't be asked, and would let its user wait.
          const kept =
            from.isStored && (await OfflineStorage.getDraft<Kept>(from.id, from.owner).catch(failed))
          if (kept && isThis(kept.data)) Object.assign(tried, kept.data.tried)
        }
        // The session may end with the first thing that is asked.
        void keep()
        const note = (kept: Kept) => (isThis(kept) ? { ...kept, tried } : kept)
        const stop = watch(
          tried,
          () => from && void OfflineStorage.changeKept(from.id, note, from.owner).catch(failed),
          { deep: true, flush: 'sync' },
        )
        try {
          return await whileSaving(from?.record ?? 'new', work)
        } finally {
          stop()
          // Until it is gone from the phone, another tab would send it once more.
          await dropping
        }
      }),

    /** The server has it, or its user has thrown it away. */
    async drop(): Promise<void> {
      cancel()
      isOwed = false
      tried.form = newForm()
      // What the phone hasn't told yet, its user has neither sent nor thrown away.
      if (place) await (dropping = storeDraft(type, place, null))
    },
  }
}
