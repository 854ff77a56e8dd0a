/**
 * One order that is being inspected. Its record, its checklist and everything entered belong to its id for good: what
 * arrives late, when another order is on the screen, finds its place here.
 */
import { computed, effectScope, reactive, toRaw, watch, type EffectScope } from 'vue'
import { remove } from '@/platform/device/files'
import type { Off, Owner, WorkOrder } from '@/types'
import { writeLog } from '@/utils/log'
import { cleanDataForStorage } from '@/utils/offline/storable'
import { readTime } from '@/utils/text/format'
import { isReadOnly } from '@/vocabulary/order-status'
import { hasManualInspectionInput } from './checklist/bulk-normal'
import { enforceCompletionState } from './checklist/completeness'
import { answerOf, itemKeys, type ChecklistItem } from './checklist/item'
import {
  changeDraft,
  changeSpareCopy,
  forgetOrder,
  loadDraft,
  newSavedAt,
  type InspectionDraft,
  type StoredDraft,
} from './saving/draft-store'
import { nextEntry } from './checklist/entry'
import { lacksAnswers, mergeDraft, wasAnswered, type Draft, type Merged } from './saving/merge'
import type { DraftItem, ServerDraft } from './saving/reading'
import { askServerDraft, sendDraft, type Sending } from './saving/sending'
import { uploadWaiting, type Uploads } from './saving/uploading'
import {
  applyNaToCurrentChecklist,
  clearNaFromCurrentChecklist,
  isAnsweredSince,
} from './checklist/not-reached'

export interface InspectionState {
  phase: 'loading' | 'ready' | 'failed'
  /** Why it could not be loaded. */
  failure: unknown
  order: WorkOrder | null
  items: ChecklistItem[]
  /** Why nobody could get to the equipment; '' unless it is marked so. */
  na: string
  /** On its way to being completed: what was entered now would not go with it. */
  submitting: boolean
  /** The checks on site that were passed. */
  passed: NonNullable<InspectionDraft['passed']>
  /** The stored draft that is on the screen; '' when the phone holds none. */
  savedAt: string
}

/** What was entered for a checklist that is opened. */
export interface Entered {
  stored?: StoredDraft | null
  /** Undefined when nobody could ask. */
  server?: ServerDraft | null
}

export interface Inspection {
  readonly id: string
  readonly owner: Owner
  readonly state: InspectionState
  /** Completed: nothing can be changed, and nothing is saved. */
  readonly readOnly: boolean
  /** Something has been entered that the server doesn't have. */
  readonly unsent: boolean
  /** Hears of each change of its answers. */
  listen(changed: (inspection: Inspection) => void): Off
  /** Shows a checklist with all that was entered for it: here, on this phone and elsewhere. */
  show(order: WorkOrder | null, items: ChecklistItem[], entered?: Entered): void
  /** Takes over what others have entered. */
  merge(draft: Draft): void
  /** Takes over what other tabs have stored. */
  renew(): Promise<void>
  /** Brings onto the phone what was entered, now. False when the phone refused, which `notSaved` hears. */
  save(): Promise<boolean>
  /** The page may end now, which lets no database finish: what isn't stored yet is put aside at once. */
  putAside(): void
  /** Something beside the items has changed and is to be saved. */
  touch(): void
  /** Sends the pictures that still lie on this phone. Nothing waits for it, and none goes twice. */
  upload(): Promise<Uploads>
  /** Brings phone and server to the same state. Rejects when the server can't be reached or refuses. */
  send(): Promise<Sending>
  /** Marks it as one that nobody could get to. An answer takes the mark away again. */
  markNa(reason: string): void
  clearNa(): void
  /** The server has the whole order now: drafts and pictures of it leave the phone. */
  accepted(): Promise<void>
  /** Saves what is left and stops. */
  close(): Promise<boolean>
}

/** The answers of such an order are those that were submitted. */
export const isFinishedOrder = (order: WorkOrder | null): boolean =>
  Boolean(order?.is_completed) || isReadOnly(order?.status)

const saveAfter = 300

/** `notSaved` hears when the phone could not keep what was entered. */
export function createInspection(
  id: string,
  owner: Owner,
  notSaved: (inspection: Inspection, error: unknown) => void = () => {},
): Inspection {
  const state: InspectionState = reactive({
    phase: 'loading',
    failure: undefined,
    order: null,
    items: [],
    na: '',
    submitting: false,
    passed: {},
    savedAt: '',
  })
  const readOnly = computed(() => isFinishedOrder(state.order))
  const listeners = new Set<(inspection: Inspection) => void>()
  const tell = () => listeners.forEach((changed) => changed(inspection))

  // --- Who has entered what

  const here = Math.random().toString(36).slice(2, 10)
  const known = new WeakMap<object, { answer: string; auto: boolean }>()
  const note = (item: ChecklistItem) =>
    void known.set(toRaw(item), { answer: answerOf(item), auto: item._auto === true })
  /** Not on the phone yet, and not on the server. */
  let isTouched = false
  let isWriting = false
  let isUnsent = false
  let markedAt = 0

  /** Notes that an item has been answered since it was looked at last. A mark is no answer. */
  function sign(item: ChecklistItem): void {
    if (item._before_na) return
    const before = known.get(toRaw(item))
    if (before?.answer === answerOf(item)) return
    // Somebody has changed what "all normal" had filled in.
    if (before?.auto) item._auto = false
    note(item)
    item._entered = nextEntry(here, item._entered)
    item._sent = false
    isTouched = true
  }

  /** Whatever the clocks of others say, it follows on what is known here. */
  const nextMark = () => Math.max(Date.now(), markedAt + 1)
  function setMark(reason: string, at = nextMark()): void {
    clearNaFromCurrentChecklist(state.items)
    state.na = reason
    markedAt = at
    if (reason) applyNaToCurrentChecklist(state.items, reason)
  }

  function signAll(): void {
    if (state.na && state.items.some(isAnsweredSince)) {
      setMark('')
      isTouched = true
    }
    state.items.forEach(sign)
  }

  // --- What others have entered

  /** Answers of drafts to items that the checklist doesn't have. */
  let others: DraftItem[] = []
  function keepOthers(left: DraftItem[]): void {
    const kept = new Set(itemKeys(others))
    const keys = itemKeys(left)
    others.push(...left.filter((item, at) => wasAnswered(item) && !kept.has(keys[at]!)))
  }

  /** Works on the answers as they are below a mark. */
  function belowMark(work: () => Pick<Merged, 'answeredAt'>): void {
    const { na } = state
    setMark('', markedAt)
    const { answeredAt } = work()
    state.items.forEach(note)
    if (na && answeredAt) {
      // Whoever marked it didn't know that somebody had got there.
      markedAt = Math.max(answeredAt, markedAt + 1)
      isTouched = true
    } else setMark(na, Math.max(answeredAt, markedAt))
  }

  function merge(draft: Draft): void {
    signAll()
    belowMark(() => {
      const merged = mergeDraft(state.items, draft)
      keepOthers(merged.left)
      return merged
    })
  }

  /** The mark that was set, or taken away, last. */
  function meetMark({ na = '', naAt, savedAt }: InspectionDraft): void {
    const at = naAt ?? (na ? (readTime(savedAt)?.getTime() ?? 0) : 0)
    const answeredAt = Math.max(
      0,
      ...state.items.map(({ _entered }) => (_entered?.by === here ? _entered.at : 0)),
    )
    if (at > Math.max(markedAt, answeredAt)) setMark(na, at)
  }

  // --- Storing

  let isAccepted = false

  /** Another tab may have stored something since. */
  function meet(stored: InspectionDraft | undefined): void {
    if (!stored || stored.savedAt === state.savedAt) return
    merge(stored)
    meetMark(stored)
    state.passed = { ...stored.passed, ...state.passed }
    state.savedAt = stored.savedAt
  }

  function present(): InspectionDraft {
    const { order, na, passed } = state
    const checklist = na ? cleanDataForStorage(state.items) : state.items
    clearNaFromCurrentChecklist(na ? checklist : [])
    checklist.forEach(enforceCompletionState)
    return {
      workOrder: order,
      checklist: [...checklist, ...others],
      savedAt: newSavedAt(),
      na: na || undefined,
      naAt: markedAt || undefined,
      passed,
    }
  }

  const isOpen = () => !isAccepted && !readOnly.value && state.phase === 'ready'

  /** `isSending`: the stored state goes out. Whatever is stored after it doesn't. */
  async function write(isSending: boolean): Promise<StoredDraft | null> {
    if (!isOpen()) return null
    signAll()
    isTouched = false
    isUnsent = true
    isWriting = true
    try {
      const stored = await changeDraft(id, owner, (latest) => {
        meet(latest)
        return present()
      })
      state.savedAt = stored.draft.savedAt
      if (isSending) isUnsent = false
      return stored
    } catch (error) {
      isTouched = true
      throw error
    } finally {
      isWriting = false
    }
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  let writing: Promise<unknown> = Promise.resolve()

  /** One after the other: an older state must not come last. */
  function store(isSending = false): Promise<StoredDraft | null> {
    clearTimeout(timer)
    timer = undefined
    const result = writing.then(() => write(isSending))
    writing = result.catch(() => {})
    return result
  }

  async function save(): Promise<boolean> {
    if (isOpen()) signAll()
    try {
      if (isTouched) await store()
      else await writing
      return true
    } catch (error) {
      writeLog('error', 'pages/inspection', '[Inspection] draft not saved:', id, error)
      notSaved(inspection, error)
      return false
    }
  }

  function putAside(): void {
    if (!isOpen()) return
    signAll()
    if (!isTouched && !isWriting) return
    // A page that lives on stores it as usual, and that removes the copy.
    isTouched = true
    changeSpareCopy(id, owner, (copy) => {
      meet(copy)
      return present()
    })
  }

  const saveSoon = () => {
    timer ??= setTimeout(() => void save(), saveAfter)
  }

  function touch(): void {
    isTouched = true
    saveSoon()
  }

  // --- Sending

  let sending: Promise<unknown> = Promise.resolve()
  let next: Promise<Sending> | undefined
  /** The server's draft when this phone held the same. */
  let met = ''

  async function sendNow(): Promise<Sending> {
    next = undefined
    if (!isOpen() || !state.items.length) return 'nothing'
    if (state.na) {
      const server = await askServerDraft(id)
      if (server) merge({ ...server, synced: true })
      if (state.na) return 'nothing'
    }
    let found = ''
    const order = {
      id,
      owner,
      items: state.items,
      async isUnchanged(server: ServerDraft | null) {
        found = JSON.stringify(server)
        const stored = await loadDraft(id, owner)
        signAll()
        if (isUnsent || isTouched || stored?.synced === false) return false
        // Without a draft on the phone nobody has entered anything here.
        const isKnown = (stored?.draft.savedAt ?? '') === state.savedAt
        return isKnown && found === (state.savedAt ? met : 'null')
      },
      merge,
      async store() {
        const stored = await store(true).catch(() => null)
        if (stored) return stored
        isUnsent = false
        return { draft: present(), synced: false }
      },
    }
    try {
      const sent = await sendDraft(order)
      isUnsent ||= sent === 'waiting'
      met = sent === 'same' ? found : ''
      return sent
    } catch (error) {
      isUnsent = true
      throw error
    }
  }

  // --- What the user does

  let scope: EffectScope | undefined
  /** Each item is watched on its own: an answer then costs a look at one item, not at a hundred. */
  function watchItems(): void {
    scope?.stop()
    scope = effectScope(true)
    scope.run(() => {
      for (const item of state.items) {
        const answered = () => {
          if (readOnly.value) return
          if (isAnsweredSince(item)) inspection.clearNa()
          sign(item)
          if (isTouched || item._before_na) touch()
          tell()
        }
        watch(() => answerOf(item), answered)
      }
    })
  }

  const inspection: Inspection = {
    id,
    owner,
    state,
    get readOnly() {
      return readOnly.value
    },
    get unsent() {
      return isUnsent || isTouched
    },
    listen(changed) {
      listeners.add(changed)
      return () => void listeners.delete(changed)
    },
    save,
    putAside,
    touch,
    merge,

    async renew() {
      if (!isOpen()) return
      const stored = await loadDraft(id, owner)
      if (stored && isOpen()) meet(stored.draft)
    },

    show(answered, items, { stored, server } = {}) {
      signAll()
      // It was asked for before the server took the order.
      const isLate = isAccepted && !isFinishedOrder(answered)
      if (isLate && state.phase === 'ready') return
      const order = isLate ? { work_order_id: id, ...answered, is_completed: true } : answered
      const isFinished = isFinishedOrder(order)
      const theirs = server && { ...server, synced: true }
      belowMark(() => {
        const shown = { checklist: cleanDataForStorage(state.items), savedAt: '' }
        const own = stored && { ...stored.draft, synced: stored.synced }
        if (isFinished) {
          // What was submitted stands. Some servers keep it in the draft alone.
          if (theirs)
            mergeDraft(
              items.filter((item) => !hasManualInspectionInput(item)),
              theirs,
            )
        } else for (const draft of [own, shown]) if (draft) keepOthers(mergeDraft(items, draft).left)
        // An item that is on the screen stays the same one: somebody may be writing in it.
        const before = new Map(itemKeys(state.items).map((key, at) => [key, state.items[at]!]))
        state.items = itemKeys(items).map((key, at) => {
          const item = before.get(key)
          return item ? Object.assign(item, items[at]) : items[at]!
        })
        return { answeredAt: 0 }
      })
      state.order = order
      state.failure = undefined
      state.phase = 'ready'
      if (isFinished) state.na = ''
      else if (stored) {
        state.savedAt = stored.draft.savedAt
        meetMark(stored.draft)
        state.passed = { ...stored.draft.passed, ...state.passed }
      }
      if (theirs && !isFinished) merge(theirs)
      isUnsent =
        Boolean(stored?.draft.checklist.length && !stored.synced) ||
        (server !== undefined && lacksAnswers(server, state.items))
      watchItems()
      if (isTouched) saveSoon()
      tell()
    },

    /** Whoever asks while one is on its way gets the next, which takes everything along. */
    send() {
      next ??= sending.then(sendNow)
      sending = next.catch(() => {})
      return next
    },

    upload() {
      const result = sending.then(() => uploadWaiting(id, state.items))
      sending = result.catch(() => {})
      return result
    },

    markNa(reason) {
      signAll()
      setMark(reason)
      touch()
    },
    clearNa() {
      if (!state.na) return
      setMark('')
      touch()
    },

    async accepted() {
      isAccepted = true
      clearTimeout(timer)
      if (state.order) state.order.is_completed = true
      await writing
      await forgetOrder(id, owner)
      const kept = state.items.flatMap((item) => item.photos).map((photo) => photo.local_url)
      await Promise.allSettled(kept.map((file) => file && remove(file)))
    },

    async close() {
      const isSaved = await save()
      scope?.stop()
      return isSaved
    },
  }
  return inspection
}
