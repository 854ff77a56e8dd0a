/**
 * One order that is being inspected. Its record, its checklist and everything entered belong to its id for good: what
 * arrives late, when another order is on the screen, finds its place here.
 */
import { computed, effectScope, reactive, toRaw, watch, type EffectScope } from 'vue'
import { remove } from '@/platform/files'
import type { Owner, WorkOrder } from '@/types'
import { writeLog } from '@/utils/log'
import { isReadOnly } from '@/vocabulary/order-status'
import { enforceCompletionState } from './checklist/completeness'
import { answerOf, itemKeys, type ChecklistItem } from './checklist/item'
import {
  changeDraft,
  forgetOrder,
  newSavedAt,
  type InspectionDraft,
  type StoredDraft,
} from './saving/draft-store'
import { mergeDraft } from './saving/merge'
import type { DraftItem, ServerDraft } from './saving/reading'
import { sendDraft, type Draftable, type Sending } from './saving/sending'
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
}

/** What an opened checklist came from. */
export interface Origin {
  /** Answers of the draft whose items the checklist has lost. */
  others?: DraftItem[]
  stored?: StoredDraft | null
  /** `savedAt` of the server's draft that is in it. */
  basis?: string
}

export interface InspectionEvents {
  /** After a change of its answers. */
  changed?(inspection: Inspection): void
  /** The phone could not keep what was entered. */
  notSaved?(error: unknown): void
}

export interface Inspection {
  readonly id: string
  readonly owner: Owner
  readonly state: InspectionState
  /** Completed: nothing can be changed, and nothing is saved. */
  readonly readOnly: boolean
  show(order: WorkOrder | null, items: ChecklistItem[], from: Origin): void
  /** Takes over the answers that others have given, for what is still open here. */
  fill(draft: ServerDraft): void
  /** Brings onto the phone what was entered, now. False when the phone refused, which `notSaved` hears. */
  save(): Promise<boolean>
  /** Something beside the items has changed and is to be saved. */
  touch(): void
  /** Sends the pictures that still lie on this phone. Nothing waits for it, and none goes twice. */
  upload(): Promise<Uploads>
  /** Sends what was entered. Rejects when the server can't be reached or refuses; it is on the phone all the same. */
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

export function createInspection(
  id: string,
  owner: Owner,
  { changed, notSaved }: InspectionEvents = {},
): Inspection {
  const state: InspectionState = reactive({
    phase: 'loading',
    failure: undefined,
    order: null,
    items: [],
    na: '',
    submitting: false,
    passed: {},
  })
  const readOnly = computed(() => isFinishedOrder(state.order))

  // --- What is stored, and what isn't yet

  let others: DraftItem[] = []
  const known = new WeakMap<object, string>()
  /** The stored draft that the answers on the screen go back to. */
  let lastSaved: string | undefined
  let isTouched = false
  let isAccepted = false

  const isChanged = (item: ChecklistItem) => known.get(toRaw(item)) !== answerOf(item)
  const remember = (item: ChecklistItem, answer = answerOf(item)) => void known.set(toRaw(item), answer)
  const isDirty = () => isTouched || state.items.some(isChanged)

  /** Another tab may have the order open too: what was entered there stays, unless it was changed here as well. */
  function draftOver(stored: InspectionDraft | undefined, own: Set<ChecklistItem>): InspectionDraft {
    const { order, items, na, passed } = state
    items.forEach((item) => enforceCompletionState(item))
    const entered = stored && stored.savedAt !== lastSaved ? stored.checklist : []
    const theirs = new Map(itemKeys(entered).map((key, at) => [key, entered[at]!]))
    const checklist = itemKeys(items).map((key, at) =>
      own.has(items[at]!) ? items[at]! : (theirs.get(key) ?? items[at]!),
    )
    return {
      workOrder: order,
      checklist: [...checklist, ...others],
      savedAt: newSavedAt(),
      basis: draftable.basis,
      na: na || undefined,
      passed: { ...stored?.passed, ...passed },
    }
  }

  async function write(): Promise<StoredDraft | null> {
    if (isAccepted || readOnly.value || state.phase !== 'ready') return null
    const own = new Set(state.items.filter(isChanged))
    const answers = state.items.map((item) => [item, answerOf(item)] as const)
    const touched = isTouched
    isTouched = false
    try {
      const stored = await changeDraft(id, owner, (draft) => draftOver(draft, own))
      for (const [item, answer] of answers) remember(item, answer)
      lastSaved = stored.draft.savedAt
      return stored
    } catch (error) {
      isTouched ||= touched
      throw error
    }
  }

  let timer: ReturnType<typeof setTimeout> | undefined
  let writing: Promise<unknown> = Promise.resolve()
  let sending: Promise<unknown> = Promise.resolve()

  /** One after the other: an older state must not come last. */
  function store(): Promise<StoredDraft | null> {
    clearTimeout(timer)
    timer = undefined
    const result = writing.then(write)
    writing = result.catch(() => {})
    return result
  }

  async function save(): Promise<boolean> {
    try {
      if (isDirty()) await store()
      else await writing
      return true
    } catch (error) {
      writeLog('error', 'pages/inspection', '[Inspection] draft not saved:', id, error)
      notSaved?.(error)
      return false
    }
  }

  const saveSoon = () => {
    timer ??= setTimeout(() => void save(), saveAfter)
  }

  function touch(): void {
    isTouched = true
    saveSoon()
  }

  const draftable: Draftable = {
    id,
    owner,
    get items() {
      return state.items
    },
    fill({ checklist, savedAt }) {
      const settled = state.items.filter((item) => !isChanged(item))
      for (const item of state.items) if (isChanged(item)) item._sent = false
      mergeDraft(state.items, checklist, { onlyOpen: true })
      for (const item of settled) remember(item)
      draftable.basis = savedAt
    },
    store,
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
          if (readOnly.value || !isChanged(item)) return
          item._sent = false
          if (state.na && (!item._before_na || isAnsweredSince(item))) inspection.clearNa()
          saveSoon()
          changed?.(inspection)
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
    save,
    touch,
    fill: draftable.fill,

    show(order, items, { others: lost = [], stored, basis }) {
      const unsaved = state.items.filter(isChanged).map((item) => ({ ...item }))
      const shown = new Map(itemKeys(state.items).map((key, at) => [key, state.items[at]!]))
      // An item that is on the screen stays the same one: somebody may be writing in it.
      state.items = itemKeys(items).map((key, at) => {
        const item = shown.get(key)
        return item ? Object.assign(item, items[at]) : items[at]!
      })
      state.order = order
      others = lost
      lastSaved = stored?.draft.savedAt
      draftable.basis = basis ?? stored?.draft.basis
      state.na ||= stored?.draft.na ?? ''
      state.passed = { ...stored?.draft.passed, ...state.passed }
      state.failure = undefined
      state.phase = 'ready'
      for (const item of state.items) remember(item)
      watchItems()
      if (!unsaved.length) return
      mergeDraft(state.items, unsaved)
      saveSoon()
    },

    send() {
      const result = sending.then(() => {
        if (readOnly.value || state.phase !== 'ready' || state.na || !state.items.length) return 'nothing'
        return sendDraft(draftable)
      })
      sending = result.catch(() => {})
      return result
    },

    upload() {
      const result = sending.then(() => uploadWaiting(id, state.items))
      sending = result.catch(() => {})
      return result
    },

    markNa(reason) {
      state.na = reason
      applyNaToCurrentChecklist(state.items, reason)
      touch()
    },
    clearNa() {
      if (!state.na) return
      state.na = ''
      clearNaFromCurrentChecklist(state.items)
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
