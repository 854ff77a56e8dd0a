/** QR and bar codes. */
import type { LocalFile } from '@/types'
import { failure } from './failures'

/** Scans with the camera: the code's text, null when the user backed out. */
export function scan(): Promise<string | null> {
  return Promise.reject(failure('unsupported'))
}

/** The text of the code in a picture, '' when there is none. */
export function readCode(_image: LocalFile): Promise<string> {
  return Promise.reject(failure('unsupported'))
}

/** Rows of dark (true) and light modules, without a margin. */
export function qrMatrix(_bytes: Uint8Array): boolean[][] {
  throw failure('unsupported')
}
