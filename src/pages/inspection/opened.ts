/** The inspections of this tab: one for each order, whatever screens show it, and also when none does. */
import { watch } from 'vue'
import type { Owner, WorkOrder } from '@/types'
import { getWorkOrder } from '@/utils/api'
import { system } from '@/platform/device/system'
import { isGone, isRefusal, statusOf } from '@/utils/server/failure'
import { isAtWork } from '@/utils/session/owner'
import { storedToken } from '@/utils/session/session-headers'
import { log } from './log'
import { openInspection, readInspection } from './opening'
import { createInspection, isFinishedOrder, type Inspection } from './order'
import { tryRefusedPhotosAgain } from './checklist/refused-photos'
import { itemsOf, loadDraft, noteLost } from './saving/draft-store'
import type { Sending } from './saving/sending'
import { tellNotSaved } from './saving/telling'

const inspections = new Map<string, { inspection: Inspection; screens: number }>()
const keyOf = (id: string, { userId, tenantId }: Owner) => JSON.stringify([tenantId, userId, id])

/** Nothing goes out under somebody else's name: meanwhile another may have signed in, or the tenant have changed. */
export const mayReachServer = (owner: Owner): boolean =>
  system.online() && storedToken() !== '' && isAtWork(owner)

/** What the phone has no room for is safe on the server. */
async function sendUnkept({ id, owner }: Inspection): Promise<void> {
  if (!(await sendQuietly(id, owner))) tellNotSaved()
}

export function enterInspection(id: string, owner: Owner): Inspection {
  const key = keyOf(id, owner)
  const entry = inspections.get(key) ?? {
    inspection: createInspection(id, owner, (one) => void sendUnkept(one)),
    screens: 0,
  }
  entry.screens++
  inspections.set(key, entry)
  return entry.inspection
}

/** Whoever opens an order again while it is submitted finds it locked, and then completed. */
async function untilSubmitted({ state }: Inspection): Promise<void> {
  if (!state.submitting) return
  await new Promise<void>((done) =>
    watch(
      () => state.submitting,
      () => done(),
      { once: true, flush: 'sync' },
    ),
  )
}

/** The last screen that shows it closes it. */
export async function leaveInspection({ id, owner }: Inspection): Promise<void> {
  const key = keyOf(id, owner)
  const entry = inspections.get(key)
  if (!entry) return
  entry.screens--
  // Its screen has just begun to send what there is.
  const isBeingSent = entry.inspection.unsent
  await entry.inspection.save()
  // Whoever opens it again meanwhile submits it with them.
  await entry.inspection.photosReady
  if (!isBeingSent && entry.inspection.unsent) void sendQuietly(id, owner)
  await untilSubmitted(entry.inspection)
  if (entry.screens > 0 || inspections.get(key) !== entry) return
  inspections.delete(key)
  await entry.inspection.close()
}

/** Works on an order that no screen shows. */
async function inBackground<T>(
  id: string,
  owner: Owner,
  work: (inspection: Inspection) => Promise<T>,
): Promise<T> {
  const inspection = createInspection(id, owner)
  try {
    return await work(inspection)
  } finally {
    await inspection.close()
  }
}

/** Its checklist may have changed since it was opened. */
export const readAgain = (inspection: Inspection): Promise<unknown> =>
  readInspection(inspection).catch((error: unknown) => log('not read again:', inspection.id, error))

/** Sends first: then an old checklist is read again, and what was entered is judged by the new one. */
async function sendAndRead(inspection: Inspection): Promise<Sending> {
  const how = await inspection.send()
  const { isOld, writing, submitting } = inspection.state
  // Whoever writes in an item leaves it first.
  if (!isOld || (writing && !submitting)) return how
  await readAgain(inspection)
  // What waits for a better network goes with the next try.
  return how !== 'waiting' && inspection.unsent ? inspection.send() : how
}

export interface SendOptions {
  /** Looks also when the server has had everything: somebody else's draft may have taken its place. */
  again?: boolean
  /** Also photos that the server has refused before. */
  refused?: boolean
  /** Hears why the server takes nothing from this user. */
  denied?(error: unknown): void
}

/**
 * Sends what was entered for an order, on the screen or only on the phone. Rejects when it doesn't arrive. A colleague may
 * have completed the order meanwhile: some servers take a draft all the same, and hide it for good. So that is asked first.
 */
export async function sendAnswers(
  id: string,
  owner: Owner,
  { again = false, refused = false }: SendOptions = {},
): Promise<Sending> {
  const inspection = inspections.get(keyOf(id, owner))?.inspection
  if (inspection?.state.phase === 'ready') {
    if (refused) tryRefusedPhotosAgain(inspection.state.items)
    const isUnsent = inspection.unsent || Boolean(inspection.state.mark?.reason)
    if (inspection.readOnly || !(isUnsent || again)) return 'nothing'
    if (isUnsent && (await meetCompletion(id, owner))) return 'late'
    return sendAndRead(inspection)
  }
  const stored = await loadDraft(id, owner)
  if (!stored || (stored.synced && !again)) return 'nothing'
  const { workOrder, mark } = stored.draft
  const items = itemsOf(stored.draft)
  if (!items.length && !mark?.reason) return 'nothing'
  if (!stored.synced && (await meetCompletion(id, owner))) return 'late'
  if (!items.length && !again) return 'nothing'
  return inBackground(id, owner, async (hidden) => {
    // Somebody else may have got to an order that was marked without a look at its checklist.
    if (items.length) {
      hidden.show(workOrder, items, { stored })
      // A group is submitted also with orders that nobody opens again.
      hidden.state.isOld = !stored.synced
    } else await openInspection(hidden)
    if (refused) tryRefusedPhotosAgain(hidden.state.items)
    return sendAndRead(hidden)
  })
}

async function askOrder(id: string, owner: Owner): Promise<WorkOrder | null> {
  try {
    const order = await getWorkOrder(id)
    await noteLost(id, owner, false)
    return order
  } catch (error) {
    // To another tenant, which a second tab has chosen, it is unknown.
    if (isGone(error) && isAtWork(owner)) await noteLost(id, owner, true)
    throw error
  }
}

/**
 * Looks whether the order is completed, by whomever, and shows it so. Then a draft that is still on the phone holds what
 * has never arrived. Rejects when nobody can tell.
 */
export async function meetCompletion(id: string, owner: Owner): Promise<boolean> {
  if (!isFinishedOrder(await askOrder(id, owner))) return false
  const inspection = inspections.get(keyOf(id, owner))?.inspection
  await (inspection ? readInspection(inspection) : inBackground(id, owner, readInspection))
  return true
}

/** Why the server refuses: somebody else may have completed the order. */
export const meetRefusal = async (id: string, owner: Owner, error: unknown): Promise<boolean> =>
  isRefusal(statusOf(error)) && meetCompletion(id, owner).catch(() => false)

/** True when something has reached the server. */
export async function sendQuietly(id: string, owner: Owner, options?: SendOptions): Promise<boolean> {
  // A draft that met its own submission would be refused.
  if (!mayReachServer(owner) || inspections.get(keyOf(id, owner))?.inspection.state.submitting) return false
  // Its screen may be gone by now, and nobody else would try again.
  const tryAgain = () => looks.has(keyOf(id, owner)) || lookAgain(id, owner)
  try {
    const how = await sendAnswers(id, owner, options)
    if (how === 'sent') lookAgain(id, owner)
    // A weak network breaks off the photos first, and everything else waits for them.
    if (how === 'waiting') tryAgain()
    return how === 'sent'
  } catch (error) {
    log('draft not sent:', id, error)
    if (!isRefusal(statusOf(error))) tryAgain()
    const isCompleted = await meetRefusal(id, owner, error)
    if (statusOf(error) === 403 && !isCompleted) options?.denied?.(error)
    return false
  }
}

const firstLook = 4000
const lastLook = 64_000
const looks = new Map<string, ReturnType<typeof setTimeout>>()

/**
 * The server keeps the draft that comes last. Whoever wrote it had read what it replaces, but somebody else may have
 * written since, and a draft may still come when its phone has long given up. So who has sent something looks whether it
 * is still there, until no such draft can be on its way any more, and sends again what is missing.
 */
export function lookAgain(id: string, owner: Owner, after = firstLook): void {
  const key = keyOf(id, owner)
  clearTimeout(looks.get(key))
  const look = async () => {
    await sendQuietly(id, owner, { again: true })
    // What was sent meanwhile has its own.
    if (looks.get(key) !== timer) return
    if (after < lastLook) lookAgain(id, owner, 2 * after)
    else looks.delete(key)
  }
  // Two phones that come out of a cellar together don't go on meeting each other.
  const timer = setTimeout(() => void look(), after * (0.75 + Math.random() / 2))
  looks.set(key, timer)
}
