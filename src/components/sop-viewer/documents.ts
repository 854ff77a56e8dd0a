/** What the viewer reads from a document as the server matched it, and how it opens one. */
import { openFile } from '@/composables/documents/open-file'
import type { SopItem } from '@/composables/documents/sop'
import { system } from '@/platform/device/system'
import { toast } from '@/platform/messages/toast'
import { translate } from '@/utils/i18n'
import { readableText } from '@/utils/text/readable-text'
import { addressFields, firstText } from '@/utils/server/replies'
import { isOwnServer, resolveFileUrl } from '@/utils/session/server-address'
import { serverText } from '@/vocabulary/server-texts'

/** Something that can be opened. */
export interface Source {
  /** Absolute, '' when there is none. */
  url: string
  /**
   * Together with the host this decides in `open` whether the app shows it itself.
   */
  isPdf: boolean
}

export interface Attachment extends Source {
  name: string
}

interface SopDocument {
  isPdf: boolean
  title: string
  subtitle: string
  content: string
  mandatory: boolean
  source: Source
  attachments: Attachment[]
}

/**
 * The order is the preference: an id stands as the title only when nothing before it has a text.
 */
const titleFields = ['source_title', 'knowledge_title', 'title', 'name', 'source_name', 'source_id']
const sourceFields = ['pdf_download_url', 'pdf_url', 'source_url', 'source_link', 'url']
const nameFields = ['name', 'filename', 'original_filename']

const text = (key: string) => translate(`workorderDetail.sop.${key}`)
/**
 * The extension has to end the name or stand before a query or fragment: "a.PDF?v=1" passes,
 * "a.pdf.zip" doesn't.
 */
export const namesPdf = (name: string) => /\.pdf($|[?#])/i.test(name)

/**
 * An entry is either a bare address or a record with one. `position` counts from 0 among the
 * entries that are left after empty ones were dropped, so the first unnamed one gets the number 1.
 */
function readAttachment(entry: unknown, position: number): Attachment {
  const url = resolveFileUrl(typeof entry === 'string' ? entry : firstText(entry, addressFields))
  const name = firstText(entry, nameFields)
  // One hint is enough, since an address such as "f/plan" may say nothing about the type.
  const isPdf = [name, firstText(entry, ['file_name']), url].some(namesPdf)
  return { url, isPdf, name: name || `${text('attachmentItem')}${position + 1}` }
}

/**
 * Missing fields don't fail: the title becomes "-", and an empty address is left for `openSource`
 * to deal with.
 */
export function readDocument(item: SopItem): SopDocument {
  const kind = firstText(item, ['source_type'])
  // This is about the document's declared type, and needs exactly 'pdf'. `source.isPdf` below asks
  // what the address leads to, and also accepts other capitals, a PDF address field or a name
  // ending in ".pdf".
  const isPdf = kind === 'pdf'
  const url = resolveFileUrl(firstText(item, sourceFields))
  // The first field that holds an array wins, even an empty one; the lists aren't merged.
  const files = [item.attachments, item.files, item.file_list].find(Array.isArray) ?? []
  // An article, or a document without a type, shows its full text or else the preview. Other types
  // show summary and preview text together, one below the other: "First" and "Second" become two
  // lines.
  const texts = ['', 'knowledge'].includes(kind)
    ? [firstText(item, ['knowledge_content', 'knowledge_content_preview'])]
    : [firstText(item, ['pdf_summary']), firstText(item, ['pdf_preview_text'])]
  return {
    isPdf,
    title: firstText(item, titleFields) || '-',
    subtitle: serverText(firstText(item, ['source_subtitle', 'knowledge_category'])),
    content: readableText(texts.filter(Boolean).join('\n')),
    mandatory: Boolean(item.is_mandatory),
    source: {
      url,
      isPdf:
        kind.toLowerCase() === 'pdf' ||
        Boolean(firstText(item, ['pdf_download_url', 'pdf_url'])) ||
        namesPdf(url),
    },
    attachments: files.filter(Boolean).map(readAttachment),
  }
}

/** The server's own PDF files need the session; everything else opens outside the app, which tells it nothing. */
async function open({ url, isPdf }: Source, title: string): Promise<void> {
  if (isPdf && isOwnServer(url)) {
    await openFile(url, { title, busy: translate('common.loading'), failed: text('openFailed') })
  } else {
    system.openOutside(url)
  }
}

export async function openAttachment(attachment: Attachment): Promise<void> {
  // The address is '' when the entry had none, and then there is only a message.
  if (attachment.url) await open(attachment, attachment.name)
  else toast(text('attachmentUnavailable'))
}

/** The document itself, else its first attachment. */
export async function openSource({ source, title, attachments }: SopDocument): Promise<void> {
  // Only the first attachment is tried. If it has no address, `openAttachment` says so, and later
  // ones aren't looked at.
  if (source.url) await open(source, title)
  else if (attachments[0]) await openAttachment(attachments[0])
  else toast(text('sourceUnavailable'))
}
