/** Picking, sending and showing photos. */
import { isLocal, url } from '@/platform/files'
import { pick } from '@/platform/images'
import { toast } from '@/platform/toast'
import type { LocalFile } from '@/types'
import { notStoredText } from '@/utils/server/failure'
import { writeLog } from '@/utils/log'
import { resolveFileUrl } from '@/utils/session/server-address'
import { runEach } from './batch'
import { chooseSource, type SourceSheetTexts } from '../asking/choose-source'

export interface PickPhotosOptions {
  max: number
  have: number
  /** 'ask' opens the sheet with `texts`, 'any' leaves the choice to the picker. */
  source: 'any' | 'camera' | 'album' | { ask: SourceSheetTexts }
  /** Told when camera or album can't be used. */
  failed: string
}

/** Pictures for the room that is left; none when the user backs out. */
export async function pickPhotos({ max, have, source, failed }: PickPhotosOptions): Promise<LocalFile[]> {
  const room = max - have
  if (room <= 0) return []
  const from = typeof source === 'object' ? await chooseSource(source.ask) : source
  if (!from) return []
  try {
    const picked = await pick({ from: from === 'any' ? 'both' : from, count: room })
    return picked.slice(0, room)
  } catch (error) {
    writeLog('warn', 'composables/photos', '[Photos] not picked:', error)
    toast(notStoredText(error, failed))
    return []
  }
}

export interface UploadOptions {
  onDone?(file: LocalFile, address: string): void
  onFailed?(file: LocalFile, error: unknown): void
}

/** Uploads one after another. `failed` tells how many are missing: say so, a plain success would be a lie. */
export async function uploadAll(
  files: readonly LocalFile[],
  send: (file: LocalFile) => Promise<string>,
  { onDone, onFailed }: UploadOptions = {},
): Promise<{ addresses: string[]; failed: number }> {
  const addresses: string[] = []
  const upload = async (file: LocalFile) => {
    const address = await send(file)
    addresses.push(address)
    onDone?.(file, address)
  }
  const { failed } = await runEach(files, upload, {
    onFailed(file, error) {
      writeLog('warn', 'composables/photos', '[Photos] not uploaded:', error)
      onFailed?.(file, error)
    },
  })
  return { addresses, failed: failed.length }
}

/** What an <img> can show: a file on this device, else the address on the server. */
export function displayUrl(address: string): string {
  return isLocal(address) ? url(address) : resolveFileUrl(address)
}
