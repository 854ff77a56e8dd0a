/** Half-filled forms, kept on the phone until the server has them or their user throws them away. */
import { onScopeDispose, watch } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { usePause } from '@/composables/reading/pause'
import type { Owner } from '@/types'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/session/owner'

interface Place {
  id: string
  owner: Owner
  /** The phone has it, as far as this tab knows. */
  isStored?: boolean
  /** It was gone from the phone all the same: another tab has sent it, or thrown it away. */
  isTaken?: boolean
}

const failed = (error: unknown) => writeLog('warn', 'composables/drafts', '[Draft]', error)

/** Stores what a form holds, or with null nothing any more. Answers whether the phone has it. */
export async function storeDraft(type: string, place: Place, held: object | null): Promise<boolean> {
  const { id, owner } = place
  // As it is now: the form may go on changing.
  const content = OfflineStorage.cleanDataForStorage(held)
  const edit = (stored: unknown) => {
    if (place.isStored && !stored) place.isTaken = true
    place.isStored = true
    return content
  }
  try {
    if (held) await OfflineStorage.changeDraft(type, id, edit, owner)
    else {
      place.isStored = false
      await OfflineStorage.deleteDraft(id, owner)
    }
    return held !== null
  } catch (error) {
    place.isStored = false
    failed(error)
    return false
  }
}

/**
 * Two tabs may have the same new form open, and each would make a record of it. Asks when another one has sent it, or
 * thrown it away. Answers whether it is to be sent from here.
 */
export async function maySend(place: Place): Promise<boolean> {
  const { id, owner, isStored } = place
  const isGone = isStored && (await OfflineStorage.getDraft(id, owner).catch(failed)) === null
  if (!isGone && !place.isTaken) return true
  const t = (key: string) => translate(`common.${key}`)
  const question = { title: t('takenTitle'), message: t('takenAsk'), ok: t('sendAgain') }
  if ((await confirm(question)) === false) return false
  place.isTaken = place.isStored = false
  return true
}

/** Calls `keep` at each pause in the typing, and when the screen goes before one. */
export function useKeeping(read: () => unknown, keep: () => unknown) {
  const keepNow = () => (pause.waiting.value ? (pause.cancel(), keep()) : undefined)
  onScopeDispose(() => void keepNow())
  const pause = usePause(keep)
  watch(read, pause.begin, { deep: true })
  return { keepNow, cancel: pause.cancel }
}

export interface DraftOptions<T> {
  /** What kind of form it is; with the record's id it names the draft: "cost_WO-7". */
  type: string
  /** What is kept. Photos stay on the phone as long as a draft names them. */
  read(): T
  /** Puts what was kept back into the form. */
  show(kept: T, keptAt: number): unknown
  /** Whether something would be lost without it. */
  isStarted(): boolean
  /** False: only `keep` stores it, not each pause in the typing. */
  typing?: boolean
}

/**
 * Keeps what is entered into a form, for its user and tenant and for the record that it is about. It survives a closed
 * app, and a session that ends while it is sent. What the server refuses stays in the open form.
 */
export function useDraft<T extends object>({ type, read, show, isStarted, typing = true }: DraftOptions<T>) {
  let place: Place | undefined
  let opening: Place | undefined
  /** Stores it as it is now: call it when it is sent. Answers whether the phone has it. */
  const keep = async () => Boolean(place) && storeDraft(type, place!, isStarted() ? read() : null)
  const { keepNow, cancel } = useKeeping(() => typing && read(), keep)

  return {
    keep,

    /** Ask it before something new is made of the form. */
    maySend: async () => !place || maySend(place),

    /** The form is open for this record. Answers whether what was begun is in it again. */
    async open(record: string): Promise<boolean> {
      void keepNow()
      place = undefined
      const next: Place = { id: `${type}_${record}`, owner: currentOwner() }
      opening = next
      const kept = await OfflineStorage.getDraft<T>(next.id, next.owner).catch(failed)
      if (opening !== next) return false
      place = next
      next.isStored = Boolean(kept)
      // Somebody who has begun anew meanwhile goes on with that.
      if (!kept || isStarted()) return false
      await show(kept.data, kept.timestamp)
      return true
    },

    /** The server has it, or its user has thrown it away. */
    async drop(): Promise<void> {
      cancel()
      const old = opening
      if (old) await storeDraft(type, old, null)
    },
  }
}
