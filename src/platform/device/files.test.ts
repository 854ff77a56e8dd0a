/*
 * Checks the life of local files: how they are stored, shown, cleaned up and handed out. A restart
 * is played by loading the modules anew, while the database in memory keeps its content. Downloads
 * are counted as clicks on a link and sharing as calls of `navigator.share`, so nothing leaves the
 * test.
 */
import { Blob as RealBlob } from 'node:buffer'
import { beforeEach, expect, it, vi } from 'vitest'

// The database in memory copies only real ones.
beforeEach(() => {
  vi.stubGlobal('Blob', RealBlob)
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:x')
})

async function start() {
  vi.resetModules()
  // All three are imported after the same reset, so the database and the store used by a test are
  // the very ones that `files` works with.
  const [files, database, store] = await Promise.all([
    import('./files'),
    import('../storage/database'),
    import('../storage/store'),
  ])
  return { files, database, store }
}

it('keeps a picture over a restart, under a name that fits into an address', async () => {
  const { files } = await start()
  const file = await files.create(new Blob(['x']), 'a/b?c.jpg', { keep: true })
  expect(file).toMatch(/^local:\/\/\w+\/a_b_c\.jpg$/)
  const later = (await start()).files
  // Read when it is first shown: until then the view shows an empty one.
  expect(later.url(file)).toMatch(/^data:/)
  // The call of `url` above sets off the reading; this one repeats until the address of the stored
  // picture has taken the place of the empty one.
  await vi.waitFor(() => expect(later.url(file)).toBe('blob:x'))
  expect(await later.read(file, 'bytes')).toEqual(new TextEncoder().encode('x'))
  await later.remove(file)
  expect(later.url(file)).toBe('')
  await expect(later.read(file, 'bytes')).rejects.toMatchObject({ kind: 'unavailable' })
})

it.each([
  ['image/svg+xml; charset=utf-8', 'data:'],
  ['text/html', 'data:'],
  ['text/xsl', 'data:'],
  ['image/png', 'blob:'],
])('shows %s by a %s address: a script in it must not run as this app', async (type, scheme) => {
  vi.unstubAllGlobals()
  const { files } = await start()
  // The spy on `createObjectURL` still answers `blob:x`, so the scheme shows which way was taken.
  // The SVG type carries a charset to prove that a parameter doesn't get it past the check.
  expect(files.url(await files.create(new Blob(['x'], { type }), 'a'))).toMatch(scheme)
})

it('drops old pictures that nothing names', async () => {
  const { files, database, store } = await start()
  const keep = () => files.create(new Blob(['x']), 'a.jpg', { keep: true })
  const day = 86_400_000
  // Sets the clock back by a day and a second while three files are made. `fresh` comes after the
  // clock is restored: nothing names it either, and its age alone saves it.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() - day - 1000)
  const [old, inRecord, inWayOut] = await Promise.all([keep(), keep(), keep()])
  vi.mocked(Date.now).mockRestore()
  const fresh = await keep()
  await database.change((open) =>
    open('inspection_snapshot', { userId: 'U', tenantId: 'T' }).put('1', { photos: [inRecord] }),
  )
  // Here the address sits inside a JSON text in the store, not in a database record as above; both
  // must count as naming the file.
  store.set('inspection_draft_1', JSON.stringify({ photos: [inWayOut] }))
  await files.removeUnused()
  // Reads after another restart, so the answers come from what was stored and not from memory.
  const later = (await start()).files
  const isThere = (file: string) => later.read(file, 'bytes').then(Boolean, () => false)
  expect(await Promise.all([old, inRecord, inWayOut, fresh].map(isThere))).toEqual([false, true, true, true])
})

it('saves no answer of the server in place of a picture that is gone', async () => {
  const { files } = await start()
  const follow = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  // `fetch` resolves for a 404 too, so without a look at the status the error text would be saved
  // as `crack.jpg`.
  vi.stubGlobal('fetch', async () => new Response('{"detail":"Not Found"}', { status: 404 }))
  await expect(files.saveImage('http://own/crack.jpg', 'crack.jpg')).rejects.toMatchObject({
    kind: 'unavailable',
  })
  expect(follow).not.toHaveBeenCalled()
  vi.unstubAllGlobals()
})

it('downloads nothing into the only window of an app on a home screen: it offers to share', async () => {
  const { files } = await start()
  const follow = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  const share = vi.fn(async () => {})
  vi.stubGlobal('navigator', { canShare: () => true, share })
  const list = await files.create(new Blob(['x']), 'list.xlsx')
  // An `.xlsx` is neither PDF nor picture, so `open` saves it. In an ordinary window that and
  // `saveImage` make two clicks, and `openElsewhere` makes one share.
  const ways = () => [files.open(list), files.saveImage(list, 'a.png'), files.openElsewhere(list, 'a.pdf')]
  await Promise.all(ways())
  expect([follow.mock.calls.length, share.mock.calls.length]).toEqual([2, 1])

  Object.assign(navigator, { standalone: true })
  expect((await Promise.all(ways()))[1]).toBe(false)
  // With one window all three ways share: 1 + 3 = 4, and the clicks stay at 2.
  expect([follow.mock.calls.length, share.mock.calls.length]).toEqual([2, 4])
  // Backing out of the share sheet is no failure, so none of the three may reject; a refused
  // sheet, below, must reject in all of them.
  share.mockRejectedValue(new DOMException('', 'AbortError'))
  await Promise.all(ways())
  share.mockRejectedValue(new DOMException('', 'NotAllowedError'))
  for (const way of ways()) await expect(way).rejects.toMatchObject({ kind: 'unavailable' })
  expect(follow).toHaveBeenCalledTimes(2)
  vi.unstubAllGlobals()
})
