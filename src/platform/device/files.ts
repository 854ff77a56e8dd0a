/** Files on this device, under addresses that survive a restart. */
import type { LocalFile } from '@/types'
import { asFailure, failure, isFailure } from '../failures'
import { add, asDataUrl, blobOf, nameOf, remove } from '../storage/file-addresses'
import { push, whenTopCloses } from '../screens/pages'
import { preview } from '../screens/picture-view'

export {
  asDataUrl,
  blobOf,
  isLocal,
  nameOf,
  markSent,
  remove,
  removeSent,
  removeUnused,
  url,
} from '../storage/file-addresses'

export function read(file: string, as: 'bytes'): Promise<Uint8Array<ArrayBuffer>>
export function read(file: string, as: 'base64'): Promise<string>
export async function read(file: string, as: 'bytes' | 'base64'): Promise<Uint8Array | string> {
  const data = await blobOf(file)
  if (as === 'bytes') return new Uint8Array(await data.arrayBuffer())
  const text = await asDataUrl(data)
  return text.slice(text.indexOf(',') + 1)
}

interface Lifetime {
  keep?: boolean
  until?: AbortSignal
}

/**
 * A kept file survives a restart; the others go with the screen that was on top when they were made, or when `until` is
 * aborted.
 */
export async function create(
  data: Blob,
  name: string,
  { keep = false, until }: Lifetime = {},
): Promise<LocalFile> {
  let file: LocalFile = ''
  let isClosed = false
  const end = () => {
    isClosed = true
    void remove(file)
  }
  if (until) until.addEventListener('abort', end)
  else if (!keep) whenTopCloses(end)
  file = await add(data, name, keep)
  if (isClosed) void remove(file)
  return file
}

/** Shows a document, with a way to share it. */
export async function open(file: string, title?: string): Promise<void> {
  const data = await blobOf(file)
  const name = nameOf(file)
  if (data.type === 'application/pdf' || /\.pdf$/i.test(name)) {
    await push('pdf-preview', { filePath: file, title })
  } else if (data.type.startsWith('image/') || /\.(jpe?g|png|gif|webp|bmp|svg)$/i.test(name)) {
    preview([file])
  } else {
    // A new window would be refused: the tap that asked for it is too long ago.
    await saveAs(data, name)
  }
}

/** Hands the file to another app under the given name; false when the user backed out. */
export async function openElsewhere(file: string, name: string): Promise<boolean> {
  const data = await blobOf(file)
  return share(data, name).catch((error: unknown) => {
    if (hasOneWindow() || !isFailure(error, 'unsupported', 'unavailable')) throw error
    return saveAs(data, name)
  })
}

/**
 * Puts a picture into the album; browsers have only the folder of downloads. False when its user chose in a share sheet
 * what becomes of it.
 */
export async function saveImage(file: string, name: string): Promise<boolean> {
  await saveAs(await blobOf(file), name)
  return !hasOneWindow()
}

/** An iPhone's home screen starts the app in its only window: a download would take it, and nothing leads back. */
const hasOneWindow = () => 'standalone' in navigator && navigator.standalone === true

async function share(data: Blob, name: string): Promise<boolean> {
  const files = [new File([data], name, { type: data.type })]
  if (!navigator.canShare?.({ files })) throw failure('unsupported')
  try {
    await navigator.share({ files })
    return true
  } catch (error) {
    const problem = asFailure(error)
    if (problem.kind === 'cancelled') return false
    // Nobody has refused anything: the tap is too long ago for a share sheet.
    throw problem.kind === 'denied' ? failure('unavailable', error) : problem
  }
}

async function saveAs(data: Blob, name: string): Promise<boolean> {
  if (hasOneWindow()) return share(data, name)
  const link = document.createElement('a')
  link.href = URL.createObjectURL(data)
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
  return true
}
