/** Sends photos and signatures that still lie on this phone, one after the other. */
import { nameOf, markSent } from '@/platform/device/files'
import { getWorkOrderAttachments, uploadWorkOrderFile } from '@/utils/api'
import { findFile } from '@/utils/offline/pictures'
import { isRefusal, kindOf, statusOf } from '@/utils/server/failure'
import { uploadedAddress } from '@/utils/server/replies'
import { resolveFileUrl } from '@/utils/session/server-address'
import type { WorkOrderFileKind } from '@/types'
import type { ChecklistItem, ItemPhoto } from '../checklist/item'
import { log } from '../log'
import {
  isWaitingPhoto,
  isWaitingSignature,
  originOf,
  syncInspectionItemPhotoState,
} from '../checklist/photo'

/** What the order has by now. Who may not see it is told nothing, and sends. */
const readFiles = (orderId: string): Promise<unknown> =>
  getWorkOrderAttachments(orderId).catch((error: unknown) => {
    if (isRefusal(statusOf(error))) return []
    throw error
  })

async function send(orderId: string, file: string, kind: WorkOrderFileKind, found?: object): Promise<string> {
  const address = uploadedAddress(found ?? (await uploadWorkOrderFile(orderId, file, kind)))
  if (!address) throw new Error('upload response missing file url')
  return address
}

/** An order that is left and opened again finds its pictures still on their way: none goes twice. */
const sent = new Map<string, Promise<string>>()

function upload(orderId: string, file: string, start: () => Promise<string>): Promise<string> {
  const key = `${orderId} ${file}`
  const address = sent.get(key) ?? start()
  sent.set(key, address)
  address.catch(() => sent.delete(key))
  return address
}

/** Why the photo will never arrive; undefined when it is worth another try. */
function refusalOf(error: unknown): string | undefined {
  // The phone has lost the file.
  if (!isRefusal(statusOf(error)) && kindOf(error) !== 'unavailable') return undefined
  return error instanceof Error ? error.message : String(error)
}

export interface Uploads {
  uploaded: number
  /** Why photos still wait: the last failure. */
  failure?: unknown
  /** Not taken by the server: they are marked on their items. */
  refused: number
}

async function uploadPhoto(
  orderId: string,
  item: ChecklistItem,
  photo: ItemPhoto,
  done: Uploads,
  listed: () => Promise<unknown>,
  save: () => Promise<unknown>,
): Promise<void> {
  const file = originOf(photo)
  const name = photo.name || nameOf(file)
  let after: ItemPhoto
  try {
    const url = await upload(orderId, file, async () =>
      // Of an earlier try only the answer may have got lost, also before the app was closed.
      send(orderId, file, 'inspection', findFile(await listed(), file)),
    )
    const now = new Date().toISOString()
    const state = {
      offline: false,
      pending_upload: false,
      upload_failed: false,
      uploadedAt: now,
      uploaded_at: now,
    }
    after = { ...photo, url, file_url: url, local_url: file, name, ...state }
    done.uploaded++
  } catch (error) {
    log('photo not uploaded:', orderId, error)
    const refused = refusalOf(error)
    const state = { offline: true, pending_upload: true, upload_failed: true, refused }
    after = { ...photo, url: file, file_url: file, local_url: file, name, ...state }
    if (refused === undefined) done.failure = error
    else done.refused++
  }
  // Meanwhile it may have been deleted, or others taken.
  item.photos = item.photos.map((each) => (originOf(each) === file ? after : each))
  syncInspectionItemPhotoState(item)
  if (after.upload_failed) return
  // The phone may give the file up from here on: whoever opens the draft again needs its new address.
  await save()
  await markSent(file).catch((error: unknown) => log('not marked as sent:', orderId, error))
}

async function uploadSignature(
  orderId: string,
  item: ChecklistItem,
  done: Uploads,
  listed: () => Promise<unknown>,
): Promise<void> {
  const image = item.signature_url!
  try {
    const start = async () => send(orderId, image, 'inspection_signature', findFile(await listed(), image))
    const address = resolveFileUrl(await upload(orderId, image, start))
    if (item.signature_url === image) item.signature_remote_url = address
    done.uploaded++
  } catch (error) {
    // The answers don't wait for it: a submission carries the image itself.
    log('signature not uploaded:', orderId, error)
  }
}

/** Of the order's own items, also when another order is on the screen by then. */
export async function uploadWaiting(
  orderId: string,
  items: readonly ChecklistItem[],
  save: () => Promise<unknown>,
): Promise<Uploads> {
  const done: Uploads = { uploaded: 0, refused: 0 }
  let files: Promise<unknown> | undefined
  const listed = () => (files ??= readFiles(orderId))
  for (const item of items) {
    for (const photo of item.photos.filter(isWaitingPhoto)) {
      // One after the other: together they would be too much for a weak network.
      await uploadPhoto(orderId, item, photo, done, listed, save)
    }
    if (isWaitingSignature(item)) await uploadSignature(orderId, item, done, listed)
  }
  return done
}
