/** Files on this device, under addresses that survive a restart. */
import type { LocalFile } from '@/types'
import { failure } from './failures'

export function isLocal(address: string): boolean {
  return /^(local|data|blob|file|content):/i.test(address)
}

/** An address for <img> and the like; '' for a file that is gone. Never store it. */
export function url(_file: string): string {
  return ''
}

export function read(_file: string, _as: 'bytes'): Promise<Uint8Array<ArrayBuffer>>
export function read(_file: string, _as: 'base64' | 'dataUrl'): Promise<string>
export function read(_file: string, _as: 'bytes' | 'base64' | 'dataUrl'): Promise<Uint8Array | string> {
  return Promise.reject(failure('unsupported'))
}

/** A kept file survives a restart; the others go with the screen that was on top when they were made. */
export function create(_data: Blob, _name: string, _options: { keep?: boolean } = {}): Promise<LocalFile> {
  return Promise.reject(failure('unsupported'))
}

/** Shows a document, with a way to share it. */
export function open(_file: string, _title?: string): Promise<void> {
  return Promise.reject(failure('unsupported'))
}

/** Hands the file to another app under the given name; false when the user backed out. */
export function openElsewhere(_file: string, _name: string): Promise<boolean> {
  return Promise.reject(failure('unsupported'))
}

/** Puts a picture into the album. */
export function saveImage(_file: string, _name: string): Promise<void> {
  return Promise.reject(failure('unsupported'))
}

export function remove(_file: string): Promise<void> {
  return Promise.reject(failure('unsupported'))
}
