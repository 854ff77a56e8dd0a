/** What a failure is called in the user's language, and how the browser's own errors are sorted into kinds. */
import { PlatformError, type FailureKind } from '@/types'

type FailureWords = Record<FailureKind, string>

let words: FailureWords = {
  cancelled: '已取消',
  denied: '没有权限',
  timeout: '请求超时',
  network: '网络连接失败',
  unsupported: '当前设备不支持',
  unavailable: '暂时不可用',
  full: '存储空间已满',
  failed: '操作失败',
}

/** The words of the current language, handed in at start and at each change of language. */
export function setFailureWords(next: FailureWords): void {
  words = next
}

export function failure(kind: FailureKind, cause?: unknown): PlatformError {
  return new PlatformError(kind, words[kind], { cause })
}

export function isFailure(error: unknown, ...kinds: FailureKind[]): error is PlatformError {
  return error instanceof PlatformError && (!kinds.length || kinds.includes(error.kind))
}

const kindOfBrowserError: Record<string, FailureKind> = {
  AbortError: 'cancelled',
  NotAllowedError: 'denied',
  SecurityError: 'denied',
  TimeoutError: 'timeout',
  NetworkError: 'network',
  NotSupportedError: 'unsupported',
  NotFoundError: 'unavailable',
  NotReadableError: 'unavailable',
  OverconstrainedError: 'unavailable',
}

/** A browser error as one of ours; `otherwise` is the kind of those that say nothing useful. */
export function asFailure(error: unknown, otherwise: FailureKind = 'failed'): PlatformError {
  if (error instanceof PlatformError) return error
  const name = error instanceof Error || error instanceof DOMException ? error.name : ''
  return failure(kindOfBrowserError[name] ?? otherwise, error)
}
