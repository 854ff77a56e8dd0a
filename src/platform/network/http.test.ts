/*
 * Runs requests, uploads and downloads against a stubbed `fetch`, so what is tested is how
 * `exchange` and its readers turn replies, silence and aborts into results or failures. Each test
 * that sends something installs its own stub first: a ready answer, a server that stays silent, or
 * a body that comes in pieces. Files go through the real `create` and `read`, which shows that the
 * bytes arrive whole.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import * as files from '../device/files'
import { deliveredName, download, request, upload } from './http'

const answer = (body: BodyInit | null, init?: ResponseInit) => {
  // The reply is made anew at each call, since a body can be read only once. The mock is returned
  // so that a test can look at what was sent.
  const fetched = vi.fn<typeof fetch>(async () => new Response(body, init))
  vi.stubGlobal('fetch', fetched)
  return fetched
}

/** A server that never answers. */
const silence = () =>
  vi.stubGlobal('fetch', (_url: string, { signal }: RequestInit) => {
    // Settles only by the abort, as a real `fetch` would. The signal is the one that `exchange`
    // makes, which both its timer and the caller's own signal end.
    return new Promise((_resolve, reject) => {
      signal!.addEventListener('abort', () => reject(new DOMException('aborted', 'AbortError')))
    })
  })

afterEach(() => void vi.useRealTimers())

describe('request', () => {
  it('resolves with every status, and decodes what can be decoded', async () => {
    answer('{"detail":"no"}', { status: 500, headers: { 'x-page': '2' } })
    expect(await request({ url: 'http://s/' })).toMatchObject({
      status: 500,
      headers: { 'x-page': '2' },
      body: { detail: 'no' },
    })
    answer('{"detail":"no"}')
    expect((await request({ url: 'http://s/', as: 'text' })).body).toBe('{"detail":"no"}')
    // Without `as: 'json'` a page is no failure: what can't be parsed comes back as text.
    answer('<p>')
    expect((await request({ url: 'http://s/' })).body).toBe('<p>')
  })

  it('tells why no reply came', async () => {
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
    await expect(request({ url: 'http://s/' })).rejects.toMatchObject({ kind: 'network' })
    silence()
    await expect(request({ url: 'http://s/', timeout: 10 })).rejects.toMatchObject({ kind: 'timeout' })
    const controller = new AbortController()
    const aborted = request({ url: 'http://s/', signal: controller.signal })
    // `request` runs up to `fetch` before it returns, so the stub is already listening. No timer
    // has run out, so this must not be told as a time-out.
    controller.abort()
    await expect(aborted).rejects.toMatchObject({ kind: 'cancelled' })
  })
})

it('uploads a local file under its name, and lets the browser write the content type', async () => {
  const fetched = answer('ok')
  const append = vi.spyOn(FormData.prototype, 'append')
  const file = await files.create(new Blob(['x'], { type: 'image/png' }), 'a b.png')
  const headers = { 'Content-Type': 'application/json', Authorization: 'Bearer t' }
  await upload({ url: 'http://s/', file, fields: { kind: 'photo' }, headers })
  // The JSON type given above has to go: it would hide the boundary that the browser writes for
  // the form.
  expect(fetched.mock.calls[0]![1]!.headers).toEqual({ Authorization: 'Bearer t' })
  expect(append.mock.calls).toEqual([
    ['kind', 'photo'],
    ['file', expect.any(Blob), 'a b.png'],
  ])
})

it('delivers a file only when the server did', async () => {
  answer('missing', { status: 404 })
  expect(await download({ url: 'http://s/a.pdf' })).toEqual({ status: 404, file: '' })
  answer('%PDF', { headers: { 'content-type': 'application/pdf' } })
  const { file } = await download({ url: 'http://s/a.pdf' })
  expect(await files.read(file, 'base64')).toBe(btoa('%PDF'))
})

// Three pauses of 50 s make 150 s, more than the 60 s allowed, but each part starts the time anew.
// In the second download the part at 50 s moves the end to 110 s, and the next would come only at
// 120 s.
it('goes on with a large file as long as some of it comes, tells how much, and gives up when nothing more does', async () => {
  vi.useFakeTimers()
  const after = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
  const slow = (pauses: number[]) =>
    vi.stubGlobal('fetch', async (_url: string, { signal }: RequestInit) => {
      const body = new ReadableStream<Uint8Array>({
        // A body made by hand knows nothing of the signal, so the abort has to break it here.
        // After that `enqueue` would throw, hence the check below.
        start: (into) => signal!.addEventListener('abort', () => into.error(signal!.reason)),
        async pull(into) {
          const pause = pauses.shift()
          if (pause === undefined) return into.close()
          await after(pause)
          if (!signal!.aborted) into.enqueue(new TextEncoder().encode('%PDF'))
        },
      })
      return new Response(body, { headers: { 'content-type': 'application/pdf', 'content-length': '12' } })
    })
  slow([50_000, 50_000, 50_000])
  const heard = vi.fn()
  const whole = download({ url: 'http://s/a.pdf', heard })
  await vi.advanceTimersByTimeAsync(200_000)
  expect(await files.read((await whole).file as string, 'base64')).toBe(btoa('%PDF%PDF%PDF'))
  expect(heard.mock.calls).toEqual([4, 8, 12].map((size) => [size, 12]))

  slow([50_000, 70_000])
  // The expectation is attached before time moves, or the rejection would come while nobody
  // handles it.
  const half = expect(download({ url: 'http://s/a.pdf' })).rejects.toMatchObject({ kind: 'timeout' })
  await vi.advanceTimersByTimeAsync(200_000)
  await half
})

// Columns: address, disposition, type, expected name, title on the screen. A name from the server
// wins over the title, and `filename*` over `filename`. The title "2025.12" ends in "12", not
// "pdf", so ".pdf" is added; "JPEG" counts as "jpg" and stays as written. In the last row the type
// tells nothing, and the ending comes from the address.
it.each([
  ['http://s/files/report.pdf?x=1', '', '', 'report.pdf'],
  ['http://s/export/12', '', 'application/pdf', '12.pdf'],
  ['http://s/export', 'attachment; filename="a.pdf"', '', 'a.pdf'],
  ['http://s/export', `attachment; filename="x"; filename*=UTF-8''%E6%8A%A5%E5%91%8A.pdf`, '', '报告.pdf'],
  ['http://s/', '', '', 'file'],
  ['http://s/export', '', 'application/pdf', '检测报告 2025.12.pdf', '检测报告 2025.12'],
  ['http://s/export', 'attachment; filename="a.pdf"', 'application/pdf', 'a.pdf', '检测报告'],
  ['http://s/1/download', '', 'image/jpeg', '铭牌.JPEG', '铭牌.JPEG'],
  ['http://s/1.jpeg', '', '', '1.jpeg'],
  ['http://s/12.pdf', 'attachment', 'application/octet-stream', '检测报告 2025.12.pdf', '检测报告 2025.12'],
])('names the file of %s (%s)', (url, disposition, type, name, shown = '') => {
  const headers = new Headers({ 'content-disposition': disposition, 'content-type': type })
  expect(deliveredName({ url, headers }, shown)).toBe(name)
})
