/*
 * Runs the file store against a database in memory, through restarts. Each `start` loads the
 * modules anew while the database stays, so a test can prepare entries, start again and see what
 * was kept or cleaned up.
 */
import { Blob as RealBlob } from 'node:buffer'
import { createStore, get, set } from 'idb-keyval'
import { beforeEach, expect, it, vi } from 'vitest'

// The database in memory copies only real ones.
beforeEach(() => {
  vi.stubGlobal('Blob', RealBlob)
  // One address for all files: the tests can only tell a shown file from a gone one, which gives
  // ''.
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:x')
})

async function start() {
  // Without this the second import would return the same modules, with their files still in
  // memory.
  vi.resetModules()
  const [files, store] = await Promise.all([import('./files'), import('./store')])
  await files.ready
  return { files, store }
}

it('keeps a picture over a restart, under a name that fits into an address', async () => {
  const { files, store } = await start()
  const file = await files.create(new Blob(['x']), 'a/b?c.jpg', { keep: true })
  expect(file).toMatch(/^local:\/\/\w+\/a_b_c\.jpg$/)
  store.set('kalvio_drafts', JSON.stringify([{ photo: file }]))
  await store.flush()
  const later = (await start()).files
  expect(later.url(file)).toBe('blob:x')
  expect(await later.read(file, 'bytes')).toEqual(new TextEncoder().encode('x'))
  await later.remove(file)
  expect(later.url(file)).toBe('')
  await expect(later.read(file, 'bytes')).rejects.toMatchObject({ kind: 'unavailable' })
})

it('drops old pictures that nothing names', async () => {
  const { store } = await start()
  store.set('inspection_draft_1', '{"photos":["local://named/a.jpg"]}')
  // Must be written before the next start, whose clean-up looks for addresses in the stored texts.
  await store.flush()
  const database = createStore('kalvio-files', 'files')
  const day = 86_400_000
  // One millisecond over the day and named nowhere, so it goes. 'named' is older but in a draft,
  // 'new' is too young.
  await set('old', { data: new Blob(['x']), created: Date.now() - day - 1 }, database)
  await set('named', { data: new Blob(['x']), created: Date.now() - 9 * day }, database)
  await set('new', { data: new Blob(['x']), created: Date.now() }, database)
  const { files } = await start()
  expect(['old', 'named', 'new'].map((id) => files.url(`local://${id}/a.jpg`) !== '')).toEqual([
    false,
    true,
    true,
  ])
})

it('deletes nothing, and starts nothing, while it is unknown what the drafts name', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const database = createStore('kalvio-files', 'files')
  await set('old', { data: new Blob(['x']), created: 0 }, database)
  // Fails a single read, used up during `start`, so the `get` at the end reaches the database
  // again.
  vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementationOnce(() => {
    throw new DOMException('damaged', 'UnknownError')
  })
  const { store } = await start()
  await expect(store.ready).rejects.toThrow('damaged')
  // Created at 0 and named nowhere, it would be dropped by a clean-up that ran.
  expect(await get('old', database)).toBeDefined()
})
