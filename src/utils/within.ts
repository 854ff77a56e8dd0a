import { failure } from '@/platform/failures'
import { PlatformError } from '@/types'

/** What the work brings, unless it takes longer than `ms`: then it rejects, and what the work does goes on unheard. */
export async function within<T>(
  ms: number,
  work: Promise<T>,
  tooLateText = failure('timeout').message,
): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const tooLate = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new PlatformError('timeout', tooLateText)), ms)
  })
  try {
    return await Promise.race([work, tooLate])
  } finally {
    clearTimeout(timer)
  }
}

/** Nobody stands longer in front of a form that only looks something up. */
export const lookTime = 5000

/**
 * What a form only looks up on the side, such as what a colleague has changed meanwhile: undefined when nobody tells it
 * in time.
 */
export const soon = <T>(work: Promise<T>): Promise<T | undefined> =>
  within(lookTime, work).catch(() => undefined)
