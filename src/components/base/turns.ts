import { drawn } from '@/platform/screens/pages'
import type { Off } from '@/types'

const waiting = new Set<() => void>()
let isGoing = false

async function goOn(): Promise<void> {
  isGoing = true
  while (waiting.size) {
    // One after the other is the point.
    await drawn()
    const [next] = waiting
    if (next) waiting.delete(next)
    next?.()
  }
  isGoing = false
}

/** Runs one after each frame, in the order in which they came. */
export function whenItsTurn(act: () => void): Off {
  waiting.add(act)
  if (!isGoing) void goOn()
  return () => void waiting.delete(act)
}
