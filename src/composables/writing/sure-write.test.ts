/*
 * Runs the writer from `useSureWrite` through refused, unanswered and simultaneous sends, with a
 * fake `send` and a fake `arrived` that looks for the result. An unanswered send leaves its key
 * unsure, and the next call with that key looks first. So the calls within a test build on each
 * other, and the call count of `send` shows what really went out.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { useSureWrite } from './sure-write'

const refused = Object.assign(new Error('no'), { status: 409 })
const silent = new Error('no answer')

afterEach(() => void vi.useRealTimers())

it('looks before it sends again what nobody answered, and only then', async () => {
  const write = useSureWrite<string>()
  const send = vi.fn(async () => 'sent')
  const arrived = vi.fn(async (): Promise<string | undefined> => undefined)

  send.mockRejectedValueOnce(refused)
  await expect(write('a', send, arrived)).rejects.toBe(refused)
  // A refusal is an answer: the key is forgotten, and there is nothing to look for.
  expect(arrived).not.toHaveBeenCalled()

  // The send and the look right after it both fail: the caller gets the send's error, and the key
  // stays unsure.
  send.mockRejectedValueOnce(silent)
  arrived.mockRejectedValueOnce(silent)
  await expect(write('a', send, arrived)).rejects.toBe(silent)
  // Still nobody there to ask: it isn't sent blindly.
  arrived.mockRejectedValueOnce(silent)
  await expect(write('a', send, arrived)).rejects.toBe(silent)
  expect(send).toHaveBeenCalledTimes(2)
  arrived.mockResolvedValueOnce('found')
  expect(await write('a', send, arrived)).toBe('found')
  expect(send).toHaveBeenCalledTimes(2)

  send.mockRejectedValueOnce(silent)
  arrived.mockResolvedValueOnce('there at once')
  expect(await write('b', send, arrived)).toBe('there at once')
  expect(await write('b', send, arrived)).toBe('sent')

  // Another write in between doesn't make it forget.
  for (const key of ['a', 'b']) {
    send.mockRejectedValueOnce(silent)
    await expect(write(key, send, arrived)).rejects.toBe(silent)
  }
  arrived.mockResolvedValueOnce('found')
  expect(await write('a', send, arrived)).toBe('found')
})

it('frees the form after 5 s when the look-up is silent too, and still sends nothing twice', async () => {
  vi.useFakeTimers()
  const write = useSureWrite<string>()
  const send = vi.fn(async () => 'sent')
  const arrived = vi.fn((): Promise<string | undefined> => new Promise(() => {}))
  const outcome = async () => {
    const ending = write('a', send, arrived).catch((error: Error) => error.message)
    await vi.advanceTimersByTimeAsync(5000)
    // `ending` wins only if it has settled by now, otherwise the plain string does.
    return Promise.race([ending, 'still busy'])
  }
  send.mockRejectedValueOnce(silent)
  expect(await outcome()).toBe('no answer')
  // Here the look comes before the send, so its own timeout is what the caller gets.
  expect(await outcome()).toBe('请求超时')
  expect(send).toHaveBeenCalledTimes(1)

  // Not there a moment ago, and refused now: it has arrived in between.
  send.mockRejectedValueOnce(refused)
  // The first answer is for the look before the send, the second for the look after the refusal.
  arrived.mockResolvedValueOnce(undefined).mockResolvedValueOnce('found')
  expect(await outcome()).toBe('found')
})

it('lets people who may not look send again', async () => {
  const write = useSureWrite<string>()
  const send = vi.fn(async () => 'sent').mockRejectedValueOnce(silent)
  // A refused look counts as not found, while a silent one would hold back the second send.
  const arrived = () => Promise.reject(refused)
  await expect(write('a', send, arrived)).rejects.toBe(silent)
  expect(await write('a', send, arrived)).toBe('sent')
})

it('sends once what is asked for again while it is under way', async () => {
  const write = useSureWrite<string>()
  let answer = (_: string) => {}
  const send = vi.fn(() => new Promise<string>((resolve) => (answer = resolve)))
  // The second call gets the promise that the first has stored under `a`, so it starts no send.
  const both = ['first', 'again'].map(() => write('a', send, async () => undefined))
  await Promise.resolve()
  answer('sent')
  expect([await Promise.all(both), send.mock.calls.length]).toEqual([['sent', 'sent'], 1])
})
