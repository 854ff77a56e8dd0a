/*
 * Wraps timeouts and intervals so that each can be ended by its returned function, and all are
 * ended when the owning scope is disposed.
 */
import { onScopeDispose } from 'vue'
import type { Off } from '@/types'

interface Timers {
  after(ms: number, fn: () => void): Off
  every(ms: number, fn: () => void): Off
}

/** Timers that end with the screen. */
export function useTimer(): Timers {
  const running = new Set<Off>()
  onScopeDispose(() => running.forEach((off) => off()))
  function keep(off: Off): Off {
    const end = () => {
      off()
      running.delete(end)
    }
    running.add(end)
    return end
  }
  return {
    after(ms, fn) {
      // `timer` is assigned only afterwards, which works because this function reads it when
      // called.
      const end = keep(() => clearTimeout(timer))
      const timer = setTimeout(() => {
        end()
        fn()
      }, ms)
      return end
    },
    every(ms, fn) {
      const timer = setInterval(fn, ms)
      return keep(() => clearInterval(timer))
    },
  }
}
