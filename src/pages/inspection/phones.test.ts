/*
 * Simulates phones that work on the same order against one fake server, whose state lies in memory
 * and is shared by all tests here. Each phone gets its own copies of the modules and its own
 * network switch, and its requests pass through a function that delays or loses them by seeded
 * dice. The clock is faked, so minutes of waiting pass quickly. The first test plays random steps
 * and then compares what was entered with what the server and the phones hold; the others check
 * single promises of saving and reloading on one phone.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, watch } from 'vue'
import { RequestError } from '@/utils/server/request-error'
import { dice, pass, wait } from '@/platform/test-chance'
import type { TestScreen } from '@/platform/test-screen'
import type { ChecklistItem } from './checklist/item'
import { nameOf } from '@/platform/device/files'
import type { InspectionCore } from './screen'
import { createWitness } from './test-witness'

const questions = [
  { item_id: 1, type: 'text' },
  { item_id: 2, type: 'select', options: ['正常', '需修复', '异常'] },
  { item_id: 3, type: 'numeric' },
  { item_id: 4, type: 'text' },
]

/** Keeps the last draft that has come, whatever it lacks. */
const server = { draft: '{}', files: [] as object[], random: dice(1), isQuiet: false, mayDraft: true }

/** A request that takes its time, and may get lost on either way, or arrive when nobody waits for it any more. */
async function ask<T>(phone: { online: boolean }, work: () => T): Promise<T> {
  // Both are read when the request starts, so one from the noisy time stays unreliable even if the
  // server turns quiet meanwhile.
  const { random, isQuiet } = server
  const fail = () => {
    throw new RequestError('no network')
  }
  if (!phone.online) return fail()
  await wait(random.below(isQuiet ? 800 : 3000))
  // 0 loses the request before the server sees it, 1 delivers it late although the caller gets an
  // error, 2 does the work but loses the answer. The 9 of quiet times meets none of these.
  const luck = isQuiet ? 9 : random.below(12)
  if (!phone.online || luck === 0) return fail()
  if (luck === 1) {
    // The work may run after later requests, so an old draft can overwrite a newer one on the
    // server.
    setTimeout(work, random.below(60_000))
    // A request is given up after a minute.
    await wait(random.pick([3000, 60_000]))
    return fail()
  }
  const answer = work()
  await wait(random.below(isQuiet ? 800 : 3000))
  return phone.online && luck !== 2 ? answer : fail()
}

function draftOf(): string {
  if (!server.mayDraft) throw new RequestError('', 403)
  return server.draft
}

/** An app with everything that a screen of its own has. */
async function startPhone(userId: string) {
  // The imports below then yield fresh modules, which see the mocks of this phone and share no
  // module state with the phones before.
  vi.resetModules()
  const phone = { online: true }
  const listeners = new Set<(online: boolean) => void>()
  const owner = { userId, tenantId: 'T-1' }
  vi.doMock('@/utils/session/owner', () => ({
    currentOwner: () => owner,
    isAtWork: () => true,
    resolveRequestTenantId: () => 'T-1',
  }))
  vi.doMock('@/utils/api', async (original) => ({
    ...(await original<object>()),
    getWorkOrder: () => ask(phone, () => ({ status: 'in-progress' })),
    getWorkOrderChecklist: () => ask(phone, () => questions),
    getChecklistDraft: () => ask(phone, () => JSON.parse(draftOf())),
    saveChecklistDraft(_: string, body: object) {
      // Turned into text at the call: what is entered while the request is under way doesn't slip
      // into it.
      const text = JSON.stringify(body)
      // draftOf is called for its refusal, which throws before anything is stored. Its text is at
      // least '{}', so the assignment follows otherwise.
      return ask(phone, () => void (draftOf() && (server.draft = text)))
    },
    getWorkOrderAttachments: () => ask(phone, () => server.files),
    uploadWorkOrderFile: (_: string, file: string) =>
      ask(phone, () => {
        const filename = nameOf(file)
        server.files = [...server.files, { filename, url: `/media/${filename}` }]
        return { url: `/media/${filename}` }
      }),
  }))
  const { system } = await import('@/platform/device/system')
  Object.assign(system, {
    online: () => phone.online,
    onNetwork(listener: (online: boolean) => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  })
  await (await import('@/utils/i18n')).ensureTexts()
  const { mountScreen } = await import('@/platform/test-screen')
  const { useInspectionCore } = await import('./screen')
  const { applyBulkNormalDefaults } = await import('./checklist/bulk-normal')
  const { newScreen, stack } = await import('@/platform/screens/pages')
  stack.value = [newScreen('index')]
  const { sendInspectionsSoon } = await import('@/app/unsent-inspections')
  listeners.add((online) => online && sendInspectionsSoon())
  let screen: TestScreen | undefined
  let core: InspectionCore
  const view = defineComponent(() => {
    core = useInspectionCore()
    return () => null
  })
  return {
    userId,
    core: () => core,
    open(workOrderId: string) {
      // Does nothing while a screen is open, so another order needs leave first.
      screen ??= mountScreen(view, 'inspection', { workOrderId })
    },
    leave() {
      screen?.close()
      screen = undefined
    },
    setOnline(online: boolean) {
      if (phone.online === online) return
      // Set before the listeners run, since they may ask system.online at once.
      phone.online = online
      listeners.forEach((listener) => listener(online))
    },
    isOnline: () => phone.online,
    /** A screen that was opened in the cellar may have nothing to show. */
    retry: () => core.current.value?.state.phase === 'failed' && core.retry(),
    // After leave, core still points to the closed screen, so its items must not be handed out.
    items: () => (screen ? core.items.value : []),
    save: () => void core.save(),
    allNormal: () => applyBulkNormalDefaults(core.items.value),
  }
}
type Phone = Awaited<ReturnType<typeof startPhone>>

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  localStorage.setItem('kalvio_token', JSON.stringify('T'))
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  // A device that has work to do does it within a second.
  setInterval(() => {}, 1000)
})
afterEach(() => vi.useRealTimers())

const deeds: Record<string, (phone: Phone, id: string) => unknown> = {
  save: (phone) => phone.items().length && phone.save(),
  normal: (phone) => phone.items().length && phone.allNormal(),
  cellar: (phone) => phone.setOnline(!phone.isOnline()),
  leave: (phone) => phone.leave(),
  // Under two keys, opening makes up two of the six deeds.
  open: (phone, id) => phone.open(id),
  'open again': (phone, id) => phone.open(id),
}

it('brings all that nobody has replaced to the server and to every phone, once they are online and quiet', async () => {
  // The phones live through all eight trials, so whatever their modules remember is carried from
  // one order to the next.
  const phones = [await startPhone('A'), await startPhone('B'), await startPhone('C')]
  const wrong: string[] = []
  for (let trial = 1; trial <= 8; trial++) {
    const random = dice(trial)
    // Chance within the app follows the seed of the trial too.
    vi.spyOn(Math, 'random').mockImplementation(random.next)
    const id = `PHONES-${trial}`
    Object.assign(server, { draft: '{}', files: [], random, isQuiet: false })
    for (const phone of phones) phone.open(id)
    await pass(wait(10_000))
    const witness = createWitness(random)
    const log: string[] = []
    for (let step = 1; step <= 16; step++) {
      const phone = random.pick(phones)
      const at = random.below(4)
      const item = phone.items()[at]
      // About half of the steps enter an answer. A phone without a loaded list has no item and
      // always gets a deed instead.
      const name = random.below(2) && item ? 'answer' : random.pick(Object.keys(deeds))
      // The answer is entered right here, while the log line is built.
      log.push(`${phone.userId}: ${name === 'answer' ? witness.enter(phone, item!, at) : name}`)
      if (name !== 'answer') deeds[name]!(phone, id)
      // With 20 the next step follows within 24 milliseconds, so it can fall into a request that
      // is still under way.
      await pass(wait(random.below(random.pick([20, 3000, 20_000])) + 5))
    }
    // They come out of the cellar together. One has turned to something else: its answers count all the same.
    server.isQuiet = true
    // The added undefined stands for a trial in which nobody leaves and all three phones must hold
    // everything.
    const gone = random.pick([...phones, undefined])
    const leavesInCellar = random.below(2)
    for (const phone of phones) phone.open(id)
    await pass(wait(1000))
    if (leavesInCellar) gone?.leave()
    for (const phone of phones) phone.setOnline(true)
    await pass(wait(random.pick([500, 5000])))
    // If it has already left in the cellar, this does nothing.
    gone?.leave()
    // A late request from the noisy time arrives at most 3 + 60 seconds after its start, so none
    // is left to change the draft after this wait.
    await pass(wait(100_000))
    for (const phone of phones) phone.retry()
    await pass(wait(200_000))
    const held: Record<string, ChecklistItem[]> = {
      server: JSON.parse(server.draft).checklist ?? [],
      ...Object.fromEntries(phones.map((phone) => [phone.userId, phone.items()])),
    }
    // A phone that has left shows no items, and would seem to miss everything. What was entered on
    // it must still be found with the others.
    if (gone) delete held[gone.userId]
    for (const [who, items] of Object.entries(held)) {
      const missing = witness.missingIn(items)
      if (missing.length) wrong.push(`trial ${trial}, ${who}: ${missing.join()} after ${log.join(', ')}`)
    }
    // Without this, open would keep the screen of this order in the next trial.
    for (const phone of phones) phone.leave()
  }
  expect(wrong).toEqual([])
}, 300_000)

it('sends an answer at the next pause: a colleague may submit the order any moment', async () => {
  Object.assign(server, { draft: '{}', random: dice(1), isQuiet: true })
  const phone = await startPhone('A')
  phone.open('PHONES-SOON')
  await pass(wait(10_000))
  phone.items()[0]!.result_value = '漏油'
  await pass(wait(8000))
  expect(server.draft).toContain('漏油')
  phone.leave()
})

it('says once, after the first answer, that the server takes none from this user', async () => {
  Object.assign(server, { draft: '{}', random: dice(1), isQuiet: true, mayDraft: false })
  const phone = await startPhone('A')
  // Imported after startPhone, which resets the modules: an earlier import would give a toast that
  // this phone never writes to.
  const { shownToast } = await import('@/platform/messages/toast')
  const told: string[] = []
  // Runs at each change, so a toast that is replaced at once is still counted.
  watch(shownToast, (toast) => toast && told.push(toast.text), { flush: 'sync' })
  phone.open('PHONES-DENIED')
  await pass(wait(45_000))
  expect(told).toEqual([])
  // The second answer is refused as well, yet the list of messages must still hold just the one.
  for (const at of [0, 3]) {
    phone.items()[at]!.result_value = '漏油'
    await pass(wait(15_000))
    expect(told).toEqual([expect.stringContaining('已录入的内容保存在本机')])
  }
  phone.leave()
  // The tests share the server, and the next one doesn't set this itself.
  server.mayDraft = true
})

it('reads a list that was out of reach once the network is back, and not again', async () => {
  Object.assign(server, { draft: '{}', random: dice(1), isQuiet: true })
  const phone = await startPhone('A')
  let known: string[] | undefined
  const load = vi.fn()
  phone.open('PHONES-LISTS')
  phone.core().addPart('files', { read: () => known, show() {}, load })
  await pass(wait(10_000))
  // Two calls are due by the end of the first round. Then known becomes an empty list, which
  // counts as read, so the second return of the network must add none.
  for (const times of [2, 2]) {
    phone.setOnline(false)
    phone.setOnline(true)
    await pass(wait(10_000))
    expect(load).toHaveBeenCalledTimes(times)
    known = []
  }
  phone.leave()
})
