/** Opens a favourite in its place. */
import {
  faBook,
  faClipboard,
  faFilePdf,
  faLink,
  faStar,
  faWrench,
  type IconDefinition,
} from '@fortawesome/free-solid-svg-icons'
import { namesPdf } from '@/components/sop-viewer/documents'
import { openFile } from '@/composables/documents/open-file'
import type { OverlayHost } from '@/composables/overlay-host'
import type { Sop, SopItem } from '@/composables/documents/sop'
import { toast } from '@/platform/messages/toast'
import { findEquipmentCalled } from '@/records/find-equipment'
import type { Equipment, FavoriteType } from '@/types'
import { path } from '@/utils/server/address'
import { getKnowledge } from '@/utils/api'
import type { FavoriteEntry } from '@/utils/server/endpoints/workbench'
import { failureText } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { addressFields, firstOf, firstText } from '@/utils/server/replies'

/**
 * Also the list of known types: isKnown asks for its keys. As a Record it must name each
 * FavoriteType, or it doesn't compile.
 */
const icons: Record<FavoriteType, IconDefinition> = {
  work_order: faClipboard,
  work_order_group: faLink,
  equipment: faWrench,
  knowledge: faBook,
  pdf_document: faFilePdf,
}
/**
 * hasOwn looks at own keys only, so a type called 'toString' is not taken for a known one, as it
 * would be with the in operator.
 */
const isKnown = (type: string): type is FavoriteType => Object.hasOwn(icons, type)

/**
 * A type that isn't known still gets an entry: a star, and the type itself as its text.
 */
export const favoriteKind = (type: string): { icon: IconDefinition; text: string } =>
  isKnown(type)
    ? { icon: icons[type], text: t(`workbench.favorite.targetTypes.${type}`) }
    : { icon: faStar, text: type }

const text = (key: string) => t(`workbench.favorite.${key}`)

/** A component may be known as one only by the favourite. */
function withParent(found: Equipment, favorite: Record<string, unknown>): Equipment {
  // What the equipment record says goes before the favourite. For is_component only null or
  // undefined falls through, so a 0 in the record stays 0 even if the favourite says 1.
  const parent = firstText(found, ['parent_equipment_id']) || firstText(favorite, ['parent_equipment_id'])
  return {
    ...found,
    is_component: (found.is_component ?? favorite.is_component ?? 0) as Equipment['is_component'],
    parent_equipment_id: parent,
  }
}

/** An article as the viewer reads documents. */
export function articleItem(article: unknown, { target_id = '', target_title }: FavoriteEntry): SopItem {
  const files = firstOf(article, ['attachments', 'files'], 'filled')
  // Anything but an array counts as no attachments, and empty entries are dropped, so the search
  // below meets only real files.
  const attachments = Array.isArray(files) ? files.filter(Boolean) : []
  // A file may be a bare address or an object that holds one in one of several fields.
  const addressOf = (file: unknown) => (typeof file === 'string' ? file : firstText(file, addressFields))
  // The first file with a PDF in its address or its name is taken. The name matters where the
  // address doesn't tell the type.
  const pdf = attachments.find(
    (file) =>
      namesPdf(addressOf(file)) ||
      namesPdf(firstText(file, ['name', 'filename', 'original_filename', 'file_name'])),
  )
  const source = firstText(article, ['source_url', 'url'])
  // The favourite fills the gaps of the article: without a title of its own it shows the
  // favourite's, then the id, then '-'. For the PDF, a field made for it goes first, then the
  // source address if it names a PDF, and last the attachment found above.
  return {
    source_type: 'knowledge',
    source_id: firstText(article, ['knowledge_id', 'id']) || target_id,
    source_title: firstText(article, ['title']) || target_title || target_id || '-',
    source_subtitle: firstText(article, ['summary', 'category', 'category_name']),
    knowledge_content: firstText(article, ['content', 'knowledge_content', 'description', 'summary']),
    attachments,
    pdf_download_url:
      firstText(article, ['pdf_download_url', 'pdf_url', 'download_url', 'source_pdf_url']) ||
      (namesPdf(source) ? source : '') ||
      addressOf(pdf),
    source_url: source,
    is_mandatory: true,
  }
}

/**
 * Builds the function that opens a favourite: it picks the way by target_type, and the helpers
 * hand over to the overlay host, the document viewer or the file opener.
 */
export function useFavorites(host: OverlayHost, sop: Sop) {
  const openEquipment = ({ target_id, target_title, target_metadata }: FavoriteEntry) =>
    host.seekEquipment(async () => {
      const metadata = target_metadata ?? {}
      // Further names to find the equipment by, besides target_id: the id in the metadata, the
      // favourite's title and the name in the metadata.
      const names = [firstText(metadata, ['equipment_id']), target_title, firstText(metadata, ['name'])]
      const found = await findEquipmentCalled(target_id, ...names)
      // If nothing was found, that result is passed on as it is.
      return found && withParent(found, metadata)
    })

  const openArticle = (favorite: FavoriteEntry) =>
    sop.openWith(
      favorite.target_title || t('workorderDetail.sop.title'),
      async () => {
        // The id is present here: open returns early without one, and openArticle is called from
        // nowhere else.
        const article = await getKnowledge(favorite.target_id!)
        const item = articleItem(article, favorite)
        return { title: String(item.source_title), items: [item] }
      },
      (error) =>
        failureText(error, text('articleFailed'), {
          status: { 403: t('common.noPermission'), 404: text('articleGone') },
          server: false,
        }),
    )

  const openPdf = (id: string, name: string) =>
    openFile(path`/api/pdf-rag/documents/${id}/download`, {
      name,
      busy: t('common.loading'),
      failed: text('pdfFailed'),
      status: { 403: text('pdfForbidden'), 404: text('pdfGone') },
    })

  return async function open(favorite: FavoriteEntry): Promise<void> {
    // An id of blanks only counts as missing, and a number would become text.
    const id = String(favorite.target_id ?? '').trim()
    // Without an id nothing can be opened. Only a PDF document says so; the other types do
    // nothing.
    if (!id) {
      if (favorite.target_type === 'pdf_document') toast(text('pdfIncomplete'))
      return
    }
    const title = favorite.target_title ?? ''
    // Each way is a function, so nothing starts until one is picked.
    const ways: Record<FavoriteType, () => unknown> = {
      work_order: () =>
        host.showOrder({ ...favorite.target_metadata, work_order_id: id, title, isGroup: false }),
      // Order matters in this object: the plan name in the metadata replaces the title, whereas
      // the group id and isGroup come last and can't be overwritten by the metadata.
      work_order_group: () =>
        host.showOrder({
          hierarchy_plan_name: title,
          ...favorite.target_metadata,
          hierarchy_group_id: id,
          isGroup: true,
        }),
      equipment: () => openEquipment(favorite),
      knowledge: () => openArticle(favorite),
      pdf_document: () => openPdf(id, title),
    }
    // The check comes before the lookup, because target_type may hold a type that has no way here.
    // Awaiting it lets a failure reach the caller of open.
    if (isKnown(favorite.target_type)) await ways[favorite.target_type]()
    else toast(text('unsupported'))
  }
}
