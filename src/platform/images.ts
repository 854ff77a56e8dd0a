/** Pictures from the camera or the album, and a full view of them. */
import type { LocalFile } from '@/types'
import { failure } from './failures'

export interface PickOptions {
  from: 'camera' | 'album' | 'both'
  /** 1 unless given. */
  count?: number
  /** True unless given: the longest side becomes 1600 px at most. */
  compress?: boolean
}

/** At most `count` pictures, none when the user backed out. Call it within seconds of a tap. */
export function pick(_options: PickOptions): Promise<LocalFile[]> {
  return Promise.reject(failure('unsupported'))
}

/** Local or http addresses; `start` is the index of the first one shown. */
export function preview(_addresses: string[], _start = 0): void {}
