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
