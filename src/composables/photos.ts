import type { LocalFile } from '@/types'

export interface PickOptions {
  max: number
  have: number
  source: 'ask' | 'any' | 'camera' | 'album'
  texts?: SourceTexts
}
/** Texts of the sheet that asks for camera or album. */
export interface SourceTexts {
  title: string
  subtitle?: string
  camera: string
  album: string
  cancel?: string
}
/** Pictures for the room that is left; none when the user backs out. */
export declare function pickPhotos(options: PickOptions): Promise<LocalFile[]>
/** Uploads one after another and tells how many are missing. */
export declare function uploadAll(
  files: readonly LocalFile[],
  send: (file: LocalFile) => Promise<string>,
  options?: {
    onDone?(file: LocalFile, address: string): void
    onFailed?(file: LocalFile, error: unknown): void
  },
): Promise<{ addresses: string[]; failed: number }>
/** An address for <img>: of a file on this device, else on the server. */
export declare function displayUrl(address: string): string
/** The first address of an entry in any of the forms in which photos are stored. */
export declare function photoUrl(entry: unknown): string
