/*
 * Tries the store the way several tabs of one browser use it. `openTab` loads the module afresh,
 * so tabs share the device's database but not their memory, and a tab opened later shows what
 * really was stored. Values can be read right after `set`, while `flush` waits for the device and
 * tells what it refused.
 */
import { createStore, get, set } from 'idb-keyval'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { OfflineDraft } from '@/types'

/** The store of a tab that has just been opened. */
async function openTab() {
  // Without the reset the import would give back the module already loaded, and a restart would
  // prove nothing.
  vi.resetModules()
  const store = await import('./store')
  await store.ready
  return store
}

const refuse = (tooLarge: string) => {
  const put = IDBObjectStore.prototype.put
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    // Compares the whole value: `huge` alone is refused, a longer text that contains it is not.
    if (value === tooLarge) throw new DOMException('full', 'QuotaExceededError')
    return put.call(this, value, key)
  })
}

describe('store', () => {
  beforeEach(() => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
  })

  it('gives back the kind that was put in, also after a restart', async () => {
    const store = await openTab()
    store.set('kalvio_remember', 'true')
    store.set('kalvio_drafts', '[{"id":"1"}]')
    store.set('kalvio_home_refresh_version', 5)
    store.set('user_work_stats', { total: 1, pending: 2, completed: 3 })
    store.set('kalvio_token', 'secret')
    store.remove('kalvio_token')
    await store.flush()
    const later = await openTab()
    expect(later.get('kalvio_remember')).toBe('true')
    expect(later.get('kalvio_drafts')).toBe('[{"id":"1"}]')
    expect(later.get('kalvio_home_refresh_version')).toBe(5)
    expect(later.get('user_work_stats')).toEqual({ total: 1, pending: 2, completed: 3 })
    expect(later.get('kalvio_token')).toBeUndefined()
  })

  it('hands out copies', async () => {
    const store = await openTab()
    const stats = { total: 1, pending: 0, completed: 0 }
    store.set('user_work_stats', stats)
    stats.total = 9
    store.get('user_work_stats')!.pending = 9
    expect(store.get('user_work_stats')).toEqual({ total: 1, pending: 0, completed: 0 })
  })

  it('takes back what the device refused and keeps the rest', async () => {
    const store = await openTab()
    store.set('kalvio_drafts', 'old')
    await store.flush()
    refuse('huge')
    store.set('kalvio_drafts', 'huge')
    store.set('kalvio_username', 'li')
    // Both flushes are asked for before either is awaited: the refusal of the drafts must not fail
    // the one that names another key.
    await Promise.all([
      expect(store.flush()).rejects.toMatchObject({ kind: 'failed' }),
      expect(store.flush('kalvio_username')).resolves.toBeUndefined(),
    ])
    expect([store.get('kalvio_drafts'), store.get('kalvio_username')]).toEqual(['old', 'li'])
    await expect(store.flush()).resolves.toBeUndefined()
    const later = await openTab()
    expect([later.get('kalvio_drafts'), later.get('kalvio_username')]).toEqual(['old', 'li'])
  })

  it('keeps what two tabs add to a list at the same moment, and leaves out what was refused', async () => {
    const tabs = [await openTab(), await openTab()]
    // Starting empty matters: the first addition makes exactly `huge`, which is refused. Behind an
    // `a` it would be `ahuge` and pass.
    tabs[0]!.set('kalvio_drafts', '')
    await tabs[0]!.flush()
    refuse('huge')
    const add = (tab: number, entry: string) => {
      tabs[tab]!.update('kalvio_drafts', (list) => `${String(list)}${entry}`)
      return tabs[tab]!.flush('kalvio_drafts').catch(() => 'refused')
    }
    const first = [add(0, 'huge'), add(1, 'a')]
    await Promise.resolve()
    // The first pair isn't waited for. `b` comes from the tab whose `huge` is refused and still
    // has to land, without it: a, then b and c.
    await Promise.all([add(0, 'b'), add(1, 'c')])
    expect(await Promise.all(first)).toEqual(['refused', undefined])
    expect((await openTab()).get('kalvio_drafts')).toBe('abc')
  })

  it('takes over what another tab wrote meanwhile, but not over its own newer value', async () => {
    const store = await openTab()
    store.set('kalvio_username', 'here')
    store.set('kalvio_drafts', 'before')
    await store.flush()
    const heard = vi.fn()
    store.onChange('kalvio_drafts', heard)
    // Writes through this handle go past the store, as those of another tab would.
    const database = createStore('kalvio', 'state')
    const drafts: OfflineDraft[] = []
    await set('kalvio_drafts', JSON.stringify(drafts), database)
    await set('kalvio_username', 'there', database)
    await set(':revision', (await get<number>(':revision', database))! + 2, database)
    // Set before `catchUp`, with no flush between: this value has to win over `there`, in memory
    // and on the device.
    store.set('kalvio_username', 'newer')
    await store.catchUp()
    await store.flush()
    expect(store.get('kalvio_drafts')).toBe('[]')
    expect(heard.mock.calls).toEqual([['before']])
    expect(store.get('kalvio_username')).toBe('newer')
    expect(await get('kalvio_username', database)).toBe('newer')
  })
})
