/** Which photos of an item are on the server, which still wait, and the addresses that go out with a checklist. */
import { isLocal } from '@/platform/device/files'
import { displayUrl } from '@/composables/writing/photos'
import { photoUrl } from '@/records/files'
import type { ChecklistItem, ItemPhoto } from './item'

export const mostPhotos = 3

type Photo = ItemPhoto | string

/** Tells a photo from others, also when it has been sent meanwhile: the file that it came from, else its address. */
export const originOf = (photo: ItemPhoto): string => photo.local_url || photoUrl(photo)

export const getItemPhotos = (item: Partial<ChecklistItem>): ItemPhoto[] =>
  Array.isArray(item.photos) ? item.photos.filter(Boolean) : []

/** From the file on this phone while it has one: in a cellar the server's address shows nothing. */
export const shownPhoto = (photo: ItemPhoto): string =>
  displayUrl(originOf(photo)) || displayUrl(photoUrl(photo))

export const getDisplayPhotoUrls = (item: Partial<ChecklistItem>): string[] =>
  getItemPhotos(item).map(shownPhoto).filter(Boolean)

export function isUploadedInspectionPhoto(photo: Photo | null | undefined): boolean {
  const address = photoUrl(photo)
  if (!address || isLocal(address)) return false
  if (typeof photo === 'string') return true
  const { uploading, upload_failed, local_url } = photo as ItemPhoto
  return !uploading && !upload_failed && address !== local_url
}

/** It waits for its upload. */
export function isLocalInspectionPhoto(photo: Photo | null | undefined): boolean {
  if (!photo || isUploadedInspectionPhoto(photo)) return false
  return isLocal(typeof photo === 'string' ? photo : originOf(photo))
}

/** A refused one waits for somebody to replace it, not for the network. */
export const isWaitingPhoto = (photo: ItemPhoto): boolean => isLocalInspectionPhoto(photo) && !photo.refused

const isSignatureImage = (address: string) => /^data:image\//i.test(address)
/** A file on this device is worth nothing to anybody else. */
export const isServerSyncableSignature = (signature: unknown): boolean =>
  isSignatureImage(photoUrl(signature)) || isUploadedInspectionPhoto(photoUrl(signature))

export const isWaitingSignature = (item: Partial<ChecklistItem>): boolean =>
  Boolean(item.signature_url && isLocal(item.signature_url) && !item.signature_remote_url)

/** Whether anything on the items still has to be uploaded. */
export const hasPendingInspectionPhotos = (items: readonly Partial<ChecklistItem>[]): boolean =>
  items.some((item) => getItemPhotos(item).some(isWaitingPhoto) || isWaitingSignature(item))

/** Whether the phone holds pictures that the server doesn't have, for whatever reason. */
export const hasLocalPictures = (items: readonly Partial<ChecklistItem>[]): boolean =>
  items.some((item) => getItemPhotos(item).some(isLocalInspectionPhoto) || isWaitingSignature(item))

function tidy(photo: Photo): ItemPhoto {
  if (typeof photo === 'string') {
    const waits = isLocal(photo) && { local_url: photo, offline: true, pending_upload: true }
    return { url: photo, file_url: photo, ...waits }
  }
  const url = photoUrl(photo)
  const local = photo.local_url || (isLocal(url) ? url : '')
  return { ...photo, url, file_url: photo.file_url || url, ...(local && { local_url: local }) }
}

const sentForm = (photo: ItemPhoto) => ({
  url: photoUrl(photo),
  name: photo.name || '',
  size: photo.size || null,
  uploaded_at: photo.uploaded_at || photo.uploadedAt || null,
})

export const getUploadedItemPhotos = (item: Partial<ChecklistItem>): ItemPhoto[] =>
  getItemPhotos(item).filter(isUploadedInspectionPhoto)

/** Brings the fields that follow from an item's photos up to date. To be called after every change of them. */
export function syncInspectionItemPhotoState(item: ChecklistItem): ItemPhoto[] {
  item.photos = getItemPhotos(item).map(tidy)
  const uploaded = getUploadedItemPhotos(item)
  item.photo_urls = uploaded.map(photoUrl)
  item.photo = item.photo_urls[0] ?? ''
  item.photos_json = uploaded.map(sentForm)
  return item.photos
}

/** Every address of the item that others can open, each once. */
export function getInspectionItemPhotoUrls(item: ChecklistItem, signature?: string): string[] {
  const others = [item.photo, item.signature_url].filter((address) => isUploadedInspectionPhoto(address))
  return [...new Set([...getUploadedItemPhotos(item).map(photoUrl), ...others, signature])].filter(
    (address): address is string => Boolean(address),
  )
}

export const sentPhotos = (item: ChecklistItem) => getUploadedItemPhotos(item).map(sentForm)
