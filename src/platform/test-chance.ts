/** For unit tests that try things by chance, on a clock of their own: `toFake` the date and the timers, nothing else. */
import { vi } from 'vitest'

/** The same numbers in each run. */
export function dice(seed: number) {
  const next = () => {
    seed = (seed * 1_103_515_245 + 12_345) % 2_147_483_648
    return seed / 2_147_483_648
  }
  return {
    next,
    below: (most: number) => Math.floor(next() * most),
    pick: <T>(all: readonly T[]) => all[Math.floor(next() * all.length)]!,
  }
}
export type Dice = ReturnType<typeof dice>

export const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Lets the device work, and moves the time only when everybody waits for it. */
export async function pass<T>(work: Promise<T>): Promise<T> {
  const state = { isDone: false }
  const done = () => Object.assign(state, { isDone: true })
  work.then(done, done)
  for (let turn = 1; !state.isDone; turn++) {
    await new Promise((resolve) => setImmediate(resolve))
    if (turn % 40 === 0 && !state.isDone) await vi.advanceTimersToNextTimerAsync()
  }
  return work
}
