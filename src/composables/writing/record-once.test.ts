import { defineComponent, h } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import { dice, pass, wait, type Dice } from '@/platform/test-chance'

interface Note {
  title: string
  remark: string
}
type Stored = Note & { id: string; created_by: string; created_at: string }
const empty = (): Note => ({ title: '', remark: '' })
const never = new Promise<never>(() => {})

/** As browsers have them: a lock ends with its page. */
function newLocks() {
  const held = new Map<string, object>()
  return {
    of: (page: object) => ({
      async request(name: string, ...how: unknown[]) {
        const work = how.pop() as (lock: object | null) => unknown
        if (how.length && held.has(name)) return work(null)
        while (held.has(name)) await wait(50)
        held.set(name, page)
        try {
          return await work({})
        } finally {
          if (held.get(name) === page) held.delete(name)
        }
      },
    }),
    end: (page: object) => held.forEach((owner, name) => owner === page && held.delete(name)),
  }
}

/** The app as it is after a start. Once it is closed nothing of it goes on, but what was sent may still arrive. */
async function startApp(stored: Stored[], random: Dice, locks: ReturnType<typeof newLocks>) {
  vi.resetModules()
  const app = { isClosed: false, luck: 8 }
  vi.spyOn(navigator, 'locks', 'get').mockReturnValue(locks.of(app) as never)
  const untilClosed =
    <A extends unknown[], T>(work: (...args: A) => Promise<T>) =>
    async (...args: A): Promise<T> =>
      app.isClosed ? never : work(...args).finally(() => app.isClosed && never)
  vi.doMock('@/utils/within', async (original) => {
    const { within, soon, ...others } = await original<typeof import('@/utils/within')>()
    return { ...others, within: untilClosed(within), soon: untilClosed(soon) }
  })
  const { useRecordForm } = await import('./record-form')
  const { RequestError } = await import('@/utils/server/request-error')
  const { mountScreen } = await import('@/platform/test-screen')

  async function answer<T>(work: () => T): Promise<T> {
    await wait(random.below(2500))
    const fate = random.below(app.luck)
    if (fate === 0 || fate > 4) return work()
    if (fate === 1) throw new RequestError('busy', 503)
    if (fate === 2) work()
    if (fate === 3) {
      if (random.below(2)) setTimeout(work, random.below(59_000))
      await wait(60_000)
    }
    throw new RequestError('network')
  }
  const ask = untilClosed(answer)

  async function open() {
    let form!: ReturnType<typeof useRecordForm<Note, Stored, Note>>
    const view = defineComponent(() => {
      form = useRecordForm<Note, Stored, Note>({
        draft: 'note',
        empty,
        bodyOf: (note) => ({ ...note }),
        said: ({ title, remark }) => ({ title, remark }),
        labels: () => ({ title: 'Title', remark: 'Remark' }),
        name: (note) => note.title,
        problem: () => '',
        server: {
          newest: () => ask(() => [...stored]),
          idOf: ({ id }) => id,
          read: (id) => ask(() => ({ ...stored.find((one) => one.id === id)! })),
          create: (body) =>
            ask(() => {
              const id = `R-${stored.length}`
              stored.push({ ...body, id, created_by: 'U-1', created_at: new Date().toISOString() })
              return id
            }),
          update: (id, body) =>
            ask(
              () =>
                void Object.assign(
                  stored.find((one) => one.id === id)!,
                  body,
                ),
            ),
        },
        failure: () => ['not saved'],
        saved: () => {},
      })
      return () => h('div')
    })
    const screen = mountScreen(view, 'purchase-request')
    await form.open()
    return { form, leave: () => screen.close() }
  }
  return Object.assign(app, { open })
}

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  store.set('kalvio_token', 'T')
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
})
afterEach(() => vi.useRealTimers())

it('makes each record exactly once, whatever fails, and whenever its user goes on or the app is closed', async () => {
  const wrong: string[] = []
  for (let trial = 1; trial <= 30; trial++) {
    const random = dice(trial)
    const locks = newLocks()
    const stored: Stored[] = []
    store.set('kalvio_tenant_id', `trial ${trial}`)
    let app = await startApp(stored, random, locks)
    let view = await pass(app.open())
    let made = 0
    for (let round = 0; made < 4 || view.form.form.value.title; round++) {
      // In the end the network is good.
      if (round > 40) app.luck = 1
      const { form } = view
      if (!form.form.value.title) form.form.value.title = `note ${++made}`
      else if (!random.below(4)) form.form.value.remark += 'more '
      await pass(wait(400))
      const saving = form.save().then(() => true)
      const isEnded = await pass(Promise.race([saving, wait(random.pick([1000, 9000, 200_000]))]))
      if (isEnded && form.isOpen.value && random.below(4)) continue
      if (!isEnded && !random.below(2)) {
        app.isClosed = true
        locks.end(app)
        app = await startApp(stored, random, locks)
      }
      view.leave()
      view = await pass(app.open())
    }
    view.leave()
    const titles = stored.map(({ title }) => title).toSorted()
    if (titles.join() !== 'note 1,note 2,note 3,note 4') wrong.push(`trial ${trial}: ${titles.join()}`)
  }
  expect(wrong).toEqual([])
})
