/** The orders of a group, on one screen one after the other. */
import { computed, reactive, type ComputedRef } from 'vue'
import type { Owner } from '@/types'
import { writeLog } from '@/utils/log'
import { system } from '@/platform/device/system'
import { lifecycleStatus } from '@/vocabulary/order-status'
import { isItemCompleted } from '../checklist/completeness'
import { getChecklistSummaryStatus } from '../checklist/summary'
import { changeMark, loadDraft } from '../saving/draft-store'
import { meetCompletion, sendQuietly } from '../opened'
import { isFinishedOrder, type Inspection } from '../order'
import { log } from '../log'
import type { Wanted } from '../query'
import { batchCompletedCount, canSubmitGroup, newChild, type Child } from './child'
import { askGroup, loadChild, loadGroup, prefetchSnapshot, readDraftState } from './loading'

export interface Group {
  /** In the order in which they are walked through; empty outside a group. */
  readonly children: Child[]
  readonly state: { loading: boolean; failure: unknown }
  readonly done: ComputedRef<number>
  readonly canSubmit: ComputedRef<boolean>
  /** Answers the id of the order to begin with; '' when the orders could not be found out. */
  load(): Promise<string>
  /** Adds the orders that nobody could tell without a network, and learns what colleagues have filled in. */
  complete(): Promise<void>
  /** Asks again for one that could not be loaded. */
  loadAgain(id: string): Promise<void>
  /** Fills in what was entered for the orders that aren't open, and fetches their checklists ahead. */
  readDrafts(current: string): Promise<void>
  /** Reads again what the phone holds for an order that isn't open. */
  readAgain(id: string): Promise<void>
  /** Brings the entry of an open order up to date. */
  follow(inspection: Inspection): void
  markNa(id: string, reason: string): Promise<void>
  clearNa(id: string): Promise<void>
}

export function createGroup(
  { workOrderId, groupId, workOrderIds }: Wanted,
  owner: Owner,
  find: (id: string) => Inspection | undefined,
): Group {
  const children = reactive<Child[]>([])
  const state = reactive({ loading: false, failure: undefined as unknown })
  let isPart = false
  const childOf = (id: string) => children.find((child) => child.id === id)

  function follow({ id, state: { order, items, mark }, readOnly }: Inspection): void {
    const child = childOf(id)
    if (!child || !items.length) return
    const complete = readOnly || items.every(isItemCompleted)
    Object.assign(child, {
      record: order ?? child.record,
      na: mark?.reason ?? '',
      complete,
      status: complete ? getChecklistSummaryStatus(items) : '',
    })
  }

  async function setNa(id: string, reason: string): Promise<void> {
    const inspection = find(id)
    const child = childOf(id)
    if (inspection?.state.phase === 'ready') {
      if (reason) inspection.markNa(reason)
      else inspection.clearNa()
      follow(inspection)
      await inspection.save()
      return
    }
    await changeMark(id, owner, reason, child?.record ?? null)
    if (child) child.na = reason
    // The row tells what the items hold. A silent server doesn't keep anybody waiting for it.
    void readAgain(id)
  }

  /** Somebody has submitted it, or the app was closed meanwhile: what shows it as open can't be finished any more. */
  async function settleFinished({ id, record }: Child): Promise<void> {
    if (!isFinishedOrder(record)) return
    const order = find(id)?.state.order ?? (await loadDraft(id, owner))?.draft.workOrder
    if (order === undefined || isFinishedOrder(order)) return
    await meetCompletion(id, owner).catch((error: unknown) => log('draft not settled:', id, error))
  }

  async function readAgain(id: string): Promise<void> {
    const child = childOf(id)
    const open = find(id)
    if (open?.state.phase === 'ready') return follow(open)
    if (!child) return
    const fresh = newChild(id, child.record)
    const found = await readDraftState(fresh, owner)
    Object.assign(child, { complete: fresh.complete, status: fresh.status }, found)
  }

  const fetchAhead = (child: Child) =>
    prefetchSnapshot(child, owner).catch((error: unknown) => log('not fetched ahead:', child.id, error))

  /** Nobody inspects a cancelled one. It also goes when the phone's copy has shown it as open. */
  function withoutCancelled(found: readonly Child[]): Child[] {
    const isCancelled = ({ record }: Child) => lifecycleStatus.is(record?.status, 'cancelled')
    for (const { id } of found.filter(isCancelled)) {
      const at = children.findIndex((child) => child.id === id)
      if (at >= 0) children.splice(at, 1)
    }
    return found.filter((child) => !isCancelled(child))
  }

  async function add(found: readonly Child[]): Promise<void> {
    const inspected = withoutCancelled(found)
    if (!isPart) return
    isPart = false
    const missing = inspected.filter(({ id }) => !childOf(id))
    children.push(...missing)
    await Promise.all(missing.map(({ id }) => readAgain(id)))
  }
  /** The phone had an older copy. */
  function renew(found: Child): void {
    const { id, record } = found
    withoutCancelled([found])
    const child = childOf(id)
    if (!child || !record) return
    child.record = record
    // One that was open before takes in what the server has.
    const isOpen = find(id) && !isFinishedOrder(record)
    const taken = isOpen ? sendQuietly(id, owner, { again: true }) : settleFinished(child)
    void taken.then(() => readAgain(id))
    if (isFinishedOrder(record)) void fetchAhead(child)
  }

  return {
    children,
    state,
    done: computed(() => batchCompletedCount(children)),
    canSubmit: computed(() => canSubmitGroup(children)),
    follow,
    readAgain,

    async load() {
      Object.assign(state, { loading: true, failure: undefined })
      try {
        let found: Child[] = []
        if (workOrderIds.length) found = await Promise.all(workOrderIds.map((id) => loadChild(id, renew)))
        else if (groupId) ({ found, isPart } = await loadGroup(groupId, add))
        // Where the phone has never seen the one to begin with, another would take its answers.
        if (isPart && workOrderId && !found.some(({ id }) => id === workOrderId))
          found.push(newChild(workOrderId, null))
        children.splice(0, children.length, ...withoutCancelled(found))
      } catch (error) {
        writeLog('error', 'pages/inspection', '[Inspection] group not loaded:', groupId, error)
        state.failure = error
      }
      state.loading = false
      return (childOf(workOrderId) ?? children[0])?.id ?? ''
    },

    async complete() {
      if (!groupId || (!isPart && children.every(({ record }) => isFinishedOrder(record)))) return
      const found = await askGroup(groupId).catch((error: unknown) =>
        log('group not completed:', groupId, error),
      )
      // What this phone is submitting isn't somebody else's.
      if (!found || children.some(({ id }) => find(id)?.state.submitting)) return
      await add(found)
      for (const child of found) {
        const known = childOf(child.id)
        // What is filled in or marked counts as complete, too, until somebody has submitted the order.
        const isSubmitted = isFinishedOrder(child.record) && !isFinishedOrder(known?.record ?? null)
        if (child.complete && (!known?.complete || isSubmitted)) renew(child)
      }
    },

    async loadAgain(id) {
      const found = await loadChild(id)
      withoutCancelled([found])
      const child = childOf(id)
      if (child && found.record) Object.assign(child, found, await readDraftState(found, owner))
    },

    async readDrafts(current) {
      const closed = children.filter((child) => child.id !== current)
      for (const child of closed) {
        // One after the other: the order on the screen needs the network too.
        await settleFinished(child)
        const found = await readDraftState(child, owner)
        if (!find(child.id)) Object.assign(child, found)
      }
      for (const child of closed) {
        if (!system.online()) return
        await fetchAhead(child)
      }
    },

    markNa: (id, reason) => setNa(id, reason),
    clearNa: (id) => setNa(id, ''),
  }
}
