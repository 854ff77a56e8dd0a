/** Updates by installing a package: only the Android shell can. In a browser a new release comes with the next start. */
import type { LocalFile } from '@/types'
import { failure } from '../failures'

export const supported: boolean = false

export type Progress = (downloaded: number, total: number) => void

/**
 * Tries again twice, 3 s apart, and gives each try 60 s. Resolves with the last answer of the server, whose `file` is
 * '' unless the status is 200.
 */
export function download(
  _url: string,
  _name: string,
  _onProgress: Progress,
): Promise<{ status: number; file: LocalFile | '' }> {
  return Promise.reject(failure('unsupported'))
}

/** Hands the package to the system's installer. Resolves when that has opened. */
export function install(_file: LocalFile): Promise<void> {
  return Promise.reject(failure('unsupported'))
}

export function restart(): void {
  location.reload()
}
