/**
 * One order that is being inspected. Its record, its checklist and everything entered belong to its id for good: what
 * arrives late, when another order is on the screen, finds its place here.
 */
import { computed, effectScope, reactive, watch, type EffectScope } from 'vue'
import { remove } from '@/platform/device/files'
import type { Off, Owner, WorkOrder } from '@/types'
import { writeLog } from '@/utils/log'
import { statusOf } from '@/utils/server/failure'
import { isReadOnly } from '@/vocabulary/order-status'
import { hasManualInspectionInput } from './checklist/bulk-normal'
import { answersTo, entriesIn, type Answers } from './checklist/entering'
import { hasNews, meet, type Entries } from './checklist/entries'
import { itemKeys, type ChecklistItem } from './checklist/item'
import { markOf, reasonOf, type Mark } from './checklist/not-reached'
import { saidBy, type Written } from './checklist/parts'
import { hasLocalPictures } from './checklist/photo'
import {
  byKey,
  changeDraft,
  changeSpareCopy,
  forgetOrder,
  laterMark,
  loadDraft,
  newSavedAt,
  noteSent,
  withOthers,
  type InspectionDraft,
  type StoredDraft,
} from './saving/draft-store'
import type { DraftItem, ServerDraft } from './saving/reading'
import { askServerDraft, photosWait, sendServerDraft, type Sending } from './saving/sending'
import { uploadWaiting, type Uploads } from './saving/uploading'

export interface InspectionState {
  phase: 'loading' | 'ready' | 'failed'
  /** Why it could not be loaded. */
  failure: unknown
  order: WorkOrder | null
  items: ChecklistItem[]
  /** Whether nobody could get to the equipment. */
  mark: Mark | undefined
  /** Somebody is writing in it: what colleagues have entered there shows when they leave it. */
  writing: { item: ChecklistItem; part: Written } | null
  /** Its checklist, or an item of it, is as the phone had kept it: a limit may have been lowered since. */
  isOld: boolean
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
  /** The items as they are stored: without a mark. */
  checklist(): ChecklistItem[]
  /** Takes in what others have sent; null when there is nothing. */
  merge(server: ServerDraft | null): void
  /** Takes over what other tabs have stored. */
  renew(): Promise<void>
  /** Brings onto the phone what was entered, now. False when the phone refused, which `notSaved` hears. */
  save(): Promise<boolean>
  /** The page may end now, which lets no database finish: what isn't stored yet is put aside at once. */
  putAside(): void
  /** Something beside the items has changed and is to be saved. */
  touch(): void
  /** Photos were chosen and are still being made smaller: it is sent only after a call of what this answers. */
  waitForPhotos(): Off
  /** Resolves when those that were chosen are in it. */
  readonly photosReady: Promise<unknown>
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

/** Not every checklist names these fields. */
const unanswered = { verdict: undefined, result: undefined, signature_url: '', signature_remote_url: '' }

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
    mark: undefined,
    writing: null,
    isOld: false,
    submitting: false,
    passed: {},
    savedAt: '',
  })
  const readOnly = computed(() => isFinishedOrder(state.order))
  const listeners = new Set<(inspection: Inspection) => void>()
  const tell = () => listeners.forEach((changed) => changed(inspection))

  // --- Answers

  const here = Math.random().toString(36).slice(2, 10)
  /** One for each item. */
  let answers: Answers[] = []
  /** What the server is known to have, by item. */
  let sent = new Map<string, Entries | undefined>()
  /** The verdicts in its draft follow from an older checklist. */
  let isOutdated = false
  /** Changes that aren't on the phone yet. */
  let unkept = 0

  const reason = () => state.mark?.reason ?? ''
  const verdicts = () => state.items.map(({ verdict }) => verdict).join('')
  const lacksNews = () =>
    isOutdated || itemKeys(state.items).some((key, at) => hasNews(sent.get(key), state.items[at]!._entries))

  function enter(): void {
    if (!readOnly.value && answers.filter((each) => each.enter()).length) touch()
  }

  const writtenIn = (item: ChecklistItem) =>
    !state.submitting && state.writing?.item === item ? state.writing.part : undefined

  function draw(): void {
    enter()
    if (reason() && !reasonOf(state.mark, state.items)) setMark('')
    answers.forEach((each, at) => each.draw(reason(), writtenIn(state.items[at]!)))
  }

  function setMark(text: string): void {
    state.mark = markOf(text, state.items, state.mark)
    touch()
  }

  /** False when all of it was known. `isSent`: the server has it, too. */
  function take(checklist: readonly DraftItem[], isSent: boolean): boolean {
    enter()
    const isUnsent = lacksNews()
    const theirs = byKey(checklist)
    if (isSent) sent = new Map()
    const changed = itemKeys(state.items).filter((key, at) => {
      const found = theirs.get(key)
      // What was submitted stands. Some servers keep it in the draft alone.
      if (!found || (readOnly.value && hasManualInspectionInput(state.items[at]!))) return false
      const entries = entriesIn(found, answers[at]!.plain(), isUnsent)
      if (isSent) sent.set(key, entries)
      return answers[at]!.meet(entries)
    })
    draw()
    return changed.length > 0
  }

  /** Another tab may have stored something since. */
  function takeStored(stored: InspectionDraft, isSent = false): void {
    state.mark = laterMark(state.mark, stored.mark)
    state.passed = { ...stored.passed, ...state.passed }
    state.savedAt = stored.savedAt
    take(stored.checklist, isSent)
  }

  // --- Storing

  const isOpen = () => !readOnly.value && state.phase === 'ready'

  /** Drafts may hold answers to items that the checklist doesn't have: they stay. */
  const present = (...drafts: (readonly DraftItem[] | undefined)[]): InspectionDraft => ({
    workOrder: state.order,
    checklist: withOthers(inspection.checklist(), ...drafts),
    savedAt: newSavedAt(),
    mark: state.mark,
    passed: state.passed,
  })

  async function write(server?: readonly DraftItem[]): Promise<StoredDraft | null> {
    if (!isOpen()) return null
    let count = 0
    const stored = await changeDraft(id, owner, (latest) => {
      enter()
      if (latest) takeStored(latest)
      count = unkept
      return present(latest?.checklist, server)
    })
    unkept -= count
    state.savedAt = stored.draft.savedAt
    if (!inspection.unsent && !reason()) await noteSent(id, owner, stored)
    return stored
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  let writing: Promise<unknown> = Promise.resolve()

  /** One after the other: an older state must not come last. */
  function store(server?: readonly DraftItem[]): Promise<StoredDraft | null> {
    clearTimeout(timer)
    timer = undefined
    const result = writing.then(() => write(server))
    writing = result.catch(() => {})
    return result
  }

  async function save(): Promise<boolean> {
    enter()
    try {
      if (unkept) await store()
      else await writing
      return true
    } catch (error) {
      writeLog('error', 'pages/inspection', '[Inspection] draft not saved:', id, error)
      notSaved(inspection, error)
      return false
    }
  }

  function touch(): void {
    unkept++
    timer ??= setTimeout(() => void save(), saveAfter)
  }

  // --- Sending

  let sending: Promise<unknown> = Promise.resolve()
  let next: Promise<Sending> | undefined
  let photosReady: Promise<unknown> = Promise.resolve()

  async function sendNow(): Promise<Sending> {
    next = undefined
    await photosReady
    if (!isOpen() || !state.items.length) return 'nothing'
    const { failure } = await uploadWaiting(id, state.items, save)
    if (failure) {
      const stored = await store()
      if (stored) await noteSent(id, owner, stored, photosWait)
      if (statusOf(failure)) throw failure
      return 'waiting'
    }
    // What it replaces is read first: nobody's answers may vanish under those of this phone.
    const server = await askServerDraft(id)
    const kept = await loadDraft(id, owner)
    if (kept) takeStored(kept.draft)
    inspection.merge(server)
    // Refused ones, now or before, and those that were taken meanwhile: they are on this phone alone.
    const left = () => {
      if (hasLocalPictures(state.items)) return 'waiting'
      return reason() ? 'nothing' : 'same'
    }
    // A mark is on this phone alone: its draft never counts as sent.
    if (!unkept && !lacksNews() && (reason() || kept?.synced !== false)) return left()
    // What the phone has no room for goes out all the same.
    const stored = (await store(server?.checklist).catch(() => null)) ?? { draft: present(), synced: false }
    const isNews = lacksNews()
    if (isNews) {
      await sendServerDraft(id, owner, stored)
      isOutdated = false
      for (const [key, item] of byKey(stored.draft.checklist)) sent.set(key, item._entries as Entries)
    }
    const how = left()
    if (!reason()) await noteSent(id, owner, stored, how === 'waiting' ? photosWait : undefined)
    return isNews && how !== 'waiting' ? 'sent' : how
  }

  // --- What the user does

  let scope: EffectScope | undefined
  /** Each item is watched on its own: an answer then costs a look at one item, not at a hundred. */
  function watchItems(): void {
    scope?.stop()
    scope = effectScope(true)
    scope.run(() => {
      state.items.forEach((item, at) => {
        const answered = () => {
          if (readOnly.value) return
          if (answers[at]!.enter()) {
            touch()
            if (reason()) draw()
            else answers[at]!.draw('', writtenIn(item))
          }
          tell()
        }
        watch(() => JSON.stringify([saidBy(item), item.verdict, item._auto]), answered)
      })
      // Whoever leaves a field is about to tap something: nothing moves away under the finger.
      watch(
        () => state.writing,
        () => setTimeout(draw, saveAfter),
      )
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
      return unkept > 0 || lacksNews() || hasLocalPictures(state.items)
    },
    listen(changed) {
      listeners.add(changed)
      return () => void listeners.delete(changed)
    },
    save,
    touch,
    checklist: () => answers.map((each) => each.plain()),
    merge(server) {
      if (take(server?.checklist ?? [], true)) touch()
    },

    putAside() {
      enter()
      // A page that lives on stores it as usual, and that removes the copy.
      if (!unkept || !isOpen()) return
      changeSpareCopy(id, owner, (copy) => {
        if (copy) takeStored(copy)
        return present(copy?.checklist)
      })
    },

    async renew() {
      if (!isOpen()) return
      const stored = await loadDraft(id, owner)
      if (stored && isOpen()) takeStored(stored.draft)
    },

    show(answered, items, { stored, server } = {}) {
      enter()
      // It was asked for before the server took the order.
      const isLate = readOnly.value && !isFinishedOrder(answered)
      if (isLate && state.phase === 'ready') return
      const order = isLate ? { work_order_id: id, ...answered, is_completed: true } : answered
      const isFinished = isFinishedOrder(order)
      if (isFinished) Object.assign(state, { mark: undefined, writing: null })
      const judged = state.phase === 'ready' && state.isOld ? verdicts() : undefined
      const before = new Map(
        itemKeys(state.items).map((key, at) => [key, [state.items[at], answers[at]] as const]),
      )
      const earlier = itemKeys(items).map((key) => before.get(key) ?? [])
      state.items = items.map((fresh, at) => {
        const [item] = earlier[at]!
        // One that is on the screen stays the same: somebody may be writing in it, or stand in front of the camera.
        if (!item || writtenIn(item)) return item ?? fresh
        const _entries = isFinished ? {} : meet(fresh._entries ?? {}, item._entries ?? {})
        return Object.assign(item, unanswered, fresh, { _entries })
      })
      answers = state.items.map((item, at) => (writtenIn(item) ? earlier[at]![1]! : answersTo(item, here)))
      Object.assign(state, { order, failure: undefined, phase: 'ready' })
      if (judged !== undefined) {
        draw()
        isOutdated ||= judged !== verdicts()
      }
      if (stored && !isFinished) takeStored(stored.draft, stored.synced)
      if (server !== undefined) inspection.merge(server)
      draw()
      watchItems()
      tell()
    },

    /** Whoever asks while one is on its way gets the next, which takes everything along. */
    send() {
      next ??= sending.then(sendNow)
      sending = next.catch(() => {})
      return next
    },

    waitForPhotos() {
      let ready!: Off
      photosReady = Promise.all([photosReady, new Promise<void>((resolve) => (ready = resolve))])
      return ready
    },

    get photosReady() {
      return photosReady
    },

    upload() {
      const result = sending.then(() => photosReady).then(() => uploadWaiting(id, state.items, save))
      sending = result.catch(() => {})
      return result
    },

    markNa(text) {
      enter()
      setMark(text)
      draw()
    },
    clearNa() {
      if (reason()) inspection.markNa('')
    },

    async accepted() {
      clearTimeout(timer)
      state.order = { work_order_id: id, ...state.order, is_completed: true }
      await writing
      await forgetOrder(id, owner)
      const files = state.items.flatMap((item) => item.photos).map((photo) => photo.local_url)
      await Promise.allSettled(files.map((file) => file && remove(file)))
    },

    async close() {
      const isSaved = await save()
      scope?.stop()
      return isSaved
    },
  }
  return inspection
}
