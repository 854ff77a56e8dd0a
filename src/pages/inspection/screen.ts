/**
 * What the concerns of the inspection share: the order on the screen with its items, whether it can be changed, the
 * orders of its group, and saving. Each concern is a module of its own that is handed this and nothing else.
 */
import { computed, onScopeDispose, shallowRef, watch, type ComputedRef, type ShallowRef } from 'vue'
import { isScreenCovered } from '@/components/base/layer'
import { usePause } from '@/composables/reading/pause'
import { useTimer } from '@/composables/screen/timers'
import { usePage } from '@/platform/screens/pages'
import { system } from '@/platform/device/system'
import type { WorkOrder } from '@/types'
import { updateWorkOrderStatus } from '@/utils/api'
import { labelled, translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/session/owner'
import { showSizedToast } from '@/utils/text/sized-toast'
import { within } from '@/utils/within'
import { startsByOpening } from '@/vocabulary/order-status'
import type { ChecklistItem } from './checklist/item'
import type { Written } from './checklist/parts'
import { tellCaughtUp, tellDenied, tellDraftRestored, tellSaved } from './saving/telling'
import { getBatchEquipmentName } from './group/child'
import { createGroup, type Group } from './group/group'
import type { Inspection } from './order'
import {
  enterInspection,
  leaveInspection,
  lookAgain,
  mayReachServer,
  meetRefusal,
  sendAnswers,
  sendQuietly,
} from './opened'
import { askServerDraft, type Sending } from './saving/sending'
import { log } from './log'
import { openInspection, openingTime, type Opened } from './opening'
import { readQuery, type Wanted } from './query'
import { saveInspectionSnapshot, type InspectionSnapshot } from './saving/snapshot'

/** A list that hangs off the order, such as its attachments: it is stored with the order and shown without a network. */
export interface SnapshotPart {
  /** Nothing while it isn't known. */
  read(): unknown
  /** With undefined the order is another one: what belongs to the former goes at once. */
  show(kept: unknown): void
  /** Asks the server, beside the other parts. */
  load(): unknown
}

export interface InspectionCore {
  readonly wanted: Wanted
  /** The order on the screen; null while a group is still asked for its orders. Take it once, before anything is awaited. */
  readonly current: Readonly<ShallowRef<Inspection | null>>
  readonly order: ComputedRef<WorkOrder | null>
  readonly items: ComputedRef<ChecklistItem[]>
  /** Completed, or on its way to it: answers, drafts and photos stay as they are. */
  readonly readOnly: ComputedRef<boolean>
  /** The orders that are inspected together; empty for a single one. */
  readonly group: Group
  /** Puts an order on the screen. What was entered for the former is on the phone by then. */
  open(id: string): Promise<void>
  /** Loads what could not be loaded. */
  retry(): Promise<void>
  /** Brings everything entered onto the phone, and waits for no network. False when the phone refused. */
  keep(): Promise<boolean>
  /** The same, then sends it. `silent` tells only what could not be kept at all. */
  save(options?: { silent?: boolean }): Promise<void>
  /**
   * Brings phone and server to the same state for an order, open or not: before it is submitted, above all. Rejects when
   * the server can't be reached or refuses.
   */
  settle(id: string): Promise<Sending>
  /** Takes over what others have entered, if that can be found out in a moment: "all normal" is to see it. */
  renew(): Promise<void>
  /** Somebody is writing in a part of an item, or has left it. */
  write(item: ChecklistItem, part?: Written): void
  /** An order's inspection, if it was opened: late replies and the submission find it here. */
  find(id: string): Inspection | undefined
  /** Adds a list that belongs to the order. */
  addPart(name: string, part: SnapshotPart): void
}

async function startOrder({ id, state }: Inspection): Promise<void> {
  const { order } = state
  if (!order || !startsByOpening(order.status)) return
  try {
    await updateWorkOrderStatus(id, 'in-progress')
    order.status = 'in-progress'
  } catch (error) {
    log('order not started:', id, error)
  }
}

export function useInspectionCore(): InspectionCore {
  const page = usePage('inspection')
  const wanted = readQuery(page.query)
  const owner = currentOwner()
  const current = shallowRef<Inspection | null>(null)
  /** Those that were on this screen. */
  const inspections = new Map<string, Inspection>()
  const parts = new Map<string, SnapshotPart>()

  const group = createGroup(wanted, owner, (id) => inspections.get(id))

  function inspectionOf(id: string): Inspection {
    const found = inspections.get(id)
    if (found) return found
    const inspection = enterInspection(id, owner)
    inspections.set(id, inspection)
    page.onUnload(inspection.listen(group.follow))
    page.onUnload(inspection.listen(({ unsent }) => unsent && pause.begin()))
    return inspection
  }

  function showParts(snapshot?: InspectionSnapshot): void {
    for (const [name, part] of parts) part.show(snapshot?.[name])
  }

  /** The lists beside the checklist are those of the order on the screen: to be called before another one is. */
  async function keepSnapshot(): Promise<void> {
    const { id, state } = current.value!
    if (state.phase !== 'ready') return
    const lists = [...parts].map(([name, part]) => [name, part.read()])
    const snapshot: InspectionSnapshot = {
      ...Object.fromEntries(lists),
      workOrderId: id,
      workOrder: state.order,
      checklist: current.value!.checklist(),
      // An old checklist is to be fetched anew.
      savedAt: state.isOld ? '' : new Date().toISOString(),
    }
    await saveInspectionSnapshot(snapshot, owner)
  }

  /** Somebody turns to something else: what was entered is on the phone, and the server gets it meanwhile. */
  function leave(inspection: Inspection): void {
    if (inspection.readOnly) return
    void keepSnapshot()
    void sendQuietly(inspection.id, owner)
  }

  function loadParts(inspection: Inspection, lists: Iterable<SnapshotPart> = parts.values()): void {
    const keepIfOpen = () => {
      if (current.value === inspection) void keepSnapshot()
    }
    const loads = [...lists].map((part) => Promise.resolve(part.load()).catch(() => {}))
    void Promise.all(loads).then(keepIfOpen)
    // The lists may take a minute. An app that ends meanwhile opens the order again all the same.
    OfflineStorage.hasSnapshot(inspection.id, owner).then(
      (isKept) => isKept || keepIfOpen(),
      () => {},
    )
  }

  async function load(inspection: Inspection, silent: boolean): Promise<void> {
    const { state } = inspection
    const isCurrent = () => current.value === inspection
    const follow = ({ snapshot, builtIn, draft }: Opened) => {
      if (!isCurrent()) return
      if (snapshot) showParts(snapshot)
      else void startOrder(inspection)
      loadParts(inspection)
      tellDraftRestored({ builtIn, draft, silent, offline: Boolean(snapshot) })
    }
    if (state.phase === 'failed') state.phase = 'loading'
    try {
      follow(await openInspection(inspection, follow))
    } catch (error) {
      writeLog('error', 'pages/inspection', '[Inspection] not loaded:', inspection.id, error)
      if (state.phase !== 'ready') Object.assign(state, { phase: 'failed', failure: error })
      return
    }
    void sendQuietly(inspection.id, owner)
  }

  async function keep(): Promise<boolean> {
    const areKept = await Promise.all([...inspections.values()].map((inspection) => inspection.save()))
    return areKept.every(Boolean)
  }

  const core: InspectionCore = {
    wanted,
    current,
    order: computed(() => current.value?.state.order ?? null),
    items: computed(() => current.value?.state.items ?? []),
    readOnly: computed(() => !current.value || current.value.readOnly || current.value.state.submitting),
    group,

    async open(id) {
      const before = current.value
      if (before?.id === id) return
      if (before) await before.save()
      if (before && before === current.value) leave(before)
      const inspection = inspectionOf(id)
      current.value = inspection
      showParts()
      await load(inspection, before !== null)
    },

    async retry() {
      if (current.value) await load(current.value, true)
      else await start()
    },

    keep,
    settle: (id) => sendAnswers(id, owner, { again: true, refused: true }),

    async renew() {
      const inspection = current.value
      if (!inspection || !mayReachServer(owner)) return
      const draft = await within(openingTime, askServerDraft(inspection.id)).catch(() => null)
      if (draft) inspection.merge(draft)
    },

    async save({ silent = false } = {}) {
      const inspection = current.value
      if (!inspection || inspection.readOnly) return
      const isKept = await keep()
      void keepSnapshot()
      if (!mayReachServer(owner)) {
        if (isKept) await tellSaved(null, silent)
        return
      }
      const { id } = inspection
      const sending = core.settle(id)
      sending.then(
        (sent) => sent === 'sent' && lookAgain(id, owner),
        (error: unknown) => meetRefusal(id, owner, error),
      )
      // What the phone had no room for, and what didn't arrive either, has been told.
      const isThere = (sent: Sending | null) => sent === 'sent' || sent === 'same'
      if (isKept || isThere(await sending.catch(() => null))) await tellSaved(sending, silent)
    },

    write(item, part) {
      for (const { state } of inspections.values()) {
        if (state.writing?.item === item) {
          state.writing = null
          // Its checklist has waited for that.
          if (state.isOld) pause.begin()
        }
        if (part && state.items.includes(item)) state.writing = { item, part }
      }
    },

    find: (id) => inspections.get(id),
    addPart: (name, part) => void parts.set(name, part),
  }

  async function start(): Promise<void> {
    const first = wanted.isBatch ? await group.load() : wanted.workOrderId
    if (!first) return
    await core.open(first)
    if (wanted.isBatch) void group.readDrafts(first)
  }

  /** The one on the screen turns out to be cancelled: its user goes on with another, but not below an open form. */
  watch(
    () => (page.isTop() && !isScreenCovered.value ? group.children.map(({ id }) => id) : []),
    (ids) => {
      const cancelled = current.value
      if (!cancelled || !ids.length || ids.includes(cancelled.id)) return
      showSizedToast(labelled(getBatchEquipmentName(cancelled.state.order), t('status.cancelled')))
      void core.open(ids[0]!)
    },
    { flush: 'post' },
  )

  // In the background the phone may close the app without another word.
  page.onHide(() => {
    for (const inspection of inspections.values()) inspection.putAside()
    void keep()
  })
  page.onUnload(() => {
    if (current.value) leave(current.value)
    for (const inspection of inspections.values()) void leaveInspection(inspection)
  })

  let isCatchingUp = false
  let told = false
  /** Sends what was entered without a network, of every order that is inspected here. */
  async function catchUp(): Promise<void> {
    if (isCatchingUp || !current.value) return
    isCatchingUp = true
    void group.complete()
    let sent = 0
    for (const id of new Set([current.value.id, ...group.children.map((child) => child.id)])) {
      // One after the other: the first network after a cellar is a weak one.
      if (await sendQuietly(id, owner, { again: id === current.value.id })) sent++
    }
    isCatchingUp = false
    if (sent && !told) tellCaughtUp()
    told ||= sent > 0
  }
  /** Asks for the lists that nobody could tell when the order was opened. */
  function completeParts(): void {
    const missing = [...parts.values()].filter((part) => !part.read())
    if (missing.length && current.value?.state.phase === 'ready') loadParts(current.value, missing)
  }
  let isDenied = false
  /** Else somebody fills in the whole checklist, and hears of it when they submit. */
  function tellDeniedOnce(error: unknown): void {
    if (!isDenied) tellDenied(error)
    isDenied = true
  }
  /** Nobody tells when a server that was down for a moment is back, nor when a colleague has sent something. */
  async function keepUp(): Promise<void> {
    if (isCatchingUp || !page.isShowing()) return
    isCatchingUp = true
    for (const inspection of inspections.values()) {
      const again = inspection === current.value
      // One after the other: a weak network has enough to do with one.
      if (again || inspection.unsent)
        await sendQuietly(inspection.id, owner, {
          again,
          denied: (error) => inspection.unsent && tellDeniedOnce(error),
        })
    }
    isCatchingUp = false
  }
  useTimer().every(30_000, () => {
    void keepUp()
    if (page.isShowing() && mayReachServer(owner)) void group.complete()
  })
  /** A colleague may submit the order the next moment. */
  const pause = usePause(keepUp, 2000)
  onScopeDispose(system.onNetwork((online) => online && void catchUp().then(completeParts)))
  page.onShow(async () => {
    // Another tab may have gone on meanwhile.
    await Promise.allSettled([...inspections.values()].map((inspection) => inspection.renew()))
    await catchUp()
    completeParts()
  })

  void Promise.resolve().then(start)
  return core
}
