import * as pages from '@/platform/pages'
import type { Off } from '@/types'

/**
 * Takes a step after a pause in which a message can be read, if the screen of this moment is then still on top.
 * Events for other screens are sent before, not in the step.
 */
export function leaveAfter(ms: number, step: () => unknown): Off {
  const screen = pages.top()
  const depth = pages.depth()
  const timer = setTimeout(() => {
    if (pages.top() === screen && pages.depth() === depth) void step()
  }, ms)
  return () => clearTimeout(timer)
}

/** Goes back, or leads elsewhere when nothing lies below or going back fails. */
export async function backOr(other: () => unknown): Promise<void> {
  if (pages.depth() > 1) {
    try {
      await pages.back()
      return
    } catch {
      // Nothing to go back to after all.
    }
  }
  await other()
}
