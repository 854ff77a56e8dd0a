/** Picking, sending and showing photos. */
import { isLocal, url } from '@/platform/device/files'
import { pick } from '@/platform/device/images'
import { loading } from '@/platform/messages/loading'
import { toast } from '@/platform/messages/toast'
import { patience } from '@/platform/patience'
import type { LocalFile, Off, Owner, WorkOrderFileKind } from '@/types'
import { uploadWorkOrderFile } from '@/utils/api'
import { tellChanged } from '@/utils/changes'
import { path } from '@/utils/server/address'
import { notStoredText } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { sendEach, type PhotosSent } from '@/utils/offline/pictures'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner, isAtWork } from '@/utils/session/owner'
import { resolveFileUrl } from '@/utils/session/server-address'
import { showSizedToast } from '@/utils/text/sized-toast'
import { within } from '@/utils/within'
import { runEach } from './batch'
import { sendOrQueue } from './offline-queue'
import { chooseSource, type SourceSheetTexts } from '../asking/choose-source'

export interface PickPhotosOptions {
  max: number
  have: number
  /** 'ask' opens the sheet with `texts`, 'any' leaves the choice to the picker. */
  source: 'any' | 'camera' | 'album' | { ask: SourceSheetTexts }
  /** Told when camera or album can't be used. */
  failed: string
  /** Keeps everything from being sent without the chosen photos, until what it answers is called. A cover unless given. */
  meanwhile?(): Off
}

const cover = () => loading(translate('common.loading'), false)

/** Pictures for the room that is left; none when the user backs out. */
export async function pickPhotos({
  max,
  have,
  source,
  failed,
  meanwhile = cover,
}: PickPhotosOptions): Promise<LocalFile[]> {
  const room = max - have
  if (room <= 0) return []
  const from = typeof source === 'object' ? await chooseSource(source.ask) : source
  if (!from) return []
  let end: Off | undefined
  let chosen = 0
  try {
    const picked = await pick({
      from: from === 'any' ? 'both' : from,
      count: room,
      onChosen(count) {
        end = meanwhile()
        chosen = Math.min(count, room)
        if (count > room) showSizedToast(translate('common.photosLeftOut', { max, count: count - room }))
      },
    })
    if (picked.length < chosen) toast(translate('common.photosNotAdded', { count: chosen - picked.length }))
    return picked.slice(0, room)
  } catch (error) {
    writeLog('warn', 'composables/writing/photos', '[Photos] not picked:', error)
    toast(notStoredText(error, failed))
    return []
  } finally {
    // Not before they are in the form.
    if (end) setTimeout(end)
  }
}

export interface UploadOptions {
  onDone?(file: LocalFile, address: string): void
  onFailed?(file: LocalFile, error: unknown): void
}

const uploads = new Map<LocalFile, Promise<string>>()

/** A form that is left and opened again asks once more for photos that are still on their way. */
function uploadOnce(file: LocalFile, send: (file: LocalFile) => Promise<string>): Promise<string> {
  const upload = uploads.get(file) ?? send(file)
  uploads.set(file, upload)
  upload.catch(() => uploads.delete(file))
  return upload
}

/**
 * Uploads one after another, and each once. `failed` tells how many are missing: say so, a plain success would be a lie.
 */
export async function uploadAll(
  files: readonly LocalFile[],
  send: (file: LocalFile) => Promise<string>,
  { onDone, onFailed }: UploadOptions = {},
): Promise<{ addresses: string[]; failed: number }> {
  const addresses: string[] = []
  const upload = async (file: LocalFile) => {
    const address = await uploadOnce(file, send)
    addresses.push(address)
    onDone?.(file, address)
  }
  const { failed } = await runEach(files, upload, {
    onFailed(file, error) {
      writeLog('warn', 'composables/writing/photos', '[Photos] not uploaded:', error)
      onFailed?.(file, error)
    },
  })
  return { addresses, failed: failed.length }
}

/** On a full phone. Answers how many are missing. */
async function sendAtOnce(
  orders: readonly string[],
  photos: readonly LocalFile[],
  kind: WorkOrderFileKind | null,
): Promise<number> {
  const all = orders.flatMap((order) => photos.map((photo) => ({ order, photo })))
  let left = all.length
  const sending = sendEach(
    all,
    ({ order, photo }) => uploadWorkOrderFile(order, photo, kind),
    (rest) => (left = rest.length),
  )
  return sending.then(
    ({ missing }) => missing,
    () => left,
  )
}

/** Sends photos to orders that the server has already, to each all of them. `kept`: the phone has them all by now. */
export async function sendOrderPhotos(
  orders: readonly string[],
  photos: readonly LocalFile[],
  kind: WorkOrderFileKind | null = null,
  owner: Owner = currentOwner(),
  kept: () => void = () => {},
): Promise<PhotosSent> {
  if (!photos.length) return { missing: 0, waiting: 0 }
  const files = photos.map((file) => ({ file, kind }))
  // All of them are stored before the first goes out: the phone may close the app in the middle.
  const ids: string[] = []
  const notStored: string[] = []
  for (const workOrderId of orders) {
    const address = path`/api/v1/work-orders/${workOrderId}/attachments`
    try {
      const outcome = await sendOrQueue(null, {
        url: address,
        body: {},
        type: 'photo',
        workOrderId,
        files,
        owner,
      })
      if ('queued' in outcome) ids.push(outcome.queued)
    } catch {
      notStored.push(workOrderId)
    }
  }
  if (!notStored.length) kept()
  if (!isAtWork(owner))
    return { missing: notStored.length * photos.length, waiting: ids.length * photos.length }
  const lost = await sendAtOnce(notStored, photos, kind)
  const sending = OfflineStorage.syncOfflineRequests(MobileAuth, ids).finally(() => tellChanged(...orders))
  const result = await within(patience, sending).catch(() => null)
  // Nobody is told in front of the form any more.
  if (!result)
    void sending.then(
      (late) => {
        const text = photosText(late)
        if (text) toast(text)
      },
      () => {},
    )
  const left = (await OfflineStorage.getPendingRequests()).filter(({ id }) => ids.includes(id))
  const waiting = left.reduce((sum, { metadata }) => sum + (metadata.files?.length ?? 0), 0)
  return { missing: lost + (result?.missing ?? 0), waiting: waiting + (result?.waiting ?? 0) }
}

/** What a success adds about photos that aren't there yet; '' when all are. */
export const photosText = ({ missing, waiting }: Partial<PhotosSent>): string =>
  [
    missing && translate('tasks.photosMissing', { count: missing }),
    waiting && translate('tasks.photosWaiting', { count: waiting }),
  ]
    .filter(Boolean)
    .join(' · ')

/** What an <img> can show: a file on this device, else the address on the server. */
export function displayUrl(address: string): string {
  return isLocal(address) ? url(address) : resolveFileUrl(address)
}
