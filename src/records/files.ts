/** Files that belong to a record, in whatever form the server names them. */
import type { Attachment } from '@/types'
import { addressFields, attachmentLists, firstText, readList } from '@/utils/server/replies'
import { resolveFileUrl } from '@/utils/session/server-address'

/** The address of a photo, which may be a text or a record; '' without one. */
export const photoUrl = (entry: unknown): string =>
  (typeof entry === 'string' ? entry : firstText(entry, addressFields)).trim()

export interface OrderFile extends Attachment {
  id: string
  filename: string
  url: string
}

const nameFields = [
  'filename',
  'file_name',
  'name',
  'original_name',
  'url',
  'file_url',
  'download_url',
  'path',
]

function readFiles(reply: unknown): OrderFile[] {
  return readList<Attachment>(reply, attachmentLists)
    .filter(Boolean)
    .map((entry) => ({
      ...entry,
      id: firstText(entry, ['id', 'file_id', 'fileId', 'attachment_id', 'fileID']),
      filename: firstText(entry, nameFields),
      url: resolveFileUrl(photoUrl(entry) || firstText(entry, ['thumbnail_url', 'thumb_url'])),
    }))
    .filter(({ url, filename }) => url || filename)
}

/** Each file once: the first one that names it counts. */
export function mergeFiles(...lists: unknown[]): OrderFile[] {
  const files = new Map<string, OrderFile>()
  for (const file of lists.flatMap(readFiles)) {
    const key = file.id || file.url || file.filename
    if (!files.has(key)) files.set(key, file)
  }
  return [...files.values()]
}

/** By its type, else by the ending of its name; a name without one leaves it to the address. */
export const isImage = (file: OrderFile): boolean =>
  /^(?:image\b|(?:jpe?g|png|gif|webp|bmp)$)/i.test(
    firstText(file, ['content_type', 'mime_type', 'file_type']),
  ) || /\.(?:jpe?g|png|gif|webp|bmp)(?:$|[?#])/i.test(/\.\w+$/.test(file.filename) ? file.filename : file.url)
