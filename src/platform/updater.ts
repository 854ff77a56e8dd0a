/** Updates by installing a package: only the Android shell can. In a browser a new release comes with the next start. */
import type { LocalFile } from '@/types'
import { failure } from './failures'

export const supported: boolean = false

export type Progress = (downloaded: number, total: number) => void

export function download(_url: string, _name: string, _onProgress: Progress): Promise<LocalFile> {
  return Promise.reject(failure('unsupported'))
}

export function install(_file: LocalFile): Promise<void> {
  return Promise.reject(failure('unsupported'))
}

export function restart(): void {
  location.reload()
}
