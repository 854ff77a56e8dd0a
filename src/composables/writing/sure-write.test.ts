import { expect, it, vi } from 'vitest'
import { useSureWrite } from './sure-write'

const refused = Object.assign(new Error('no'), { status: 409 })
const silent = new Error('no answer')

it('looks before it sends again what nobody answered, and only then', async () => {
  const write = useSureWrite<string>()
  const send = vi.fn(async () => 'sent')
  const arrived = vi.fn(async (): Promise<string | undefined> => undefined)

  send.mockRejectedValueOnce(refused)
  await expect(write('a', send, arrived)).rejects.toBe(refused)
  expect(arrived).not.toHaveBeenCalled()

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
