/** A voice recording: WAV, 16 kHz, mono. */
import type { LocalFile } from '@/types'
import { failure } from './failures'

export function start(): Promise<void> {
  return Promise.reject(failure('unsupported'))
}

/** '' when nothing was recorded. */
export function stop(): Promise<LocalFile | ''> {
  return Promise.resolve('')
}
