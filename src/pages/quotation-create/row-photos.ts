/** Photos of the rows of a quotation: all rows of a group have the same. */
import type { Phase } from '@/components/quotation/photos'
import { useFormPhotos } from '@/composables/writing/form-photos'
import { toast } from '@/platform/messages/toast'
import { uploadImage } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { getItemGroupKey, type QuotationEditorRow, type RowGroup } from './rows'

/**
 * The order doesn't matter, as `change` handles one phase at a time.
 */
const phases: Phase[] = ['before', 'after']

/** `keep` stores the form: a phone whose camera needs room closes apps. */
export function useRowPhotos(rows: () => QuotationEditorRow[], keep: () => unknown) {
  // Sets both phases of the wanted rows to what `next` makes of them. To leave a phase alone,
  // `next` hands back the list it was given.
  const change = (
    wanted: (row: QuotationEditorRow) => boolean,
    next: (photos: string[], phase: Phase) => string[],
  ) => {
    for (const row of rows().filter(wanted)) for (const phase of phases) row[phase] = next(row[phase], phase)
  }
  const photos = useFormPhotos({
    photos: () => rows().flatMap(({ before, after }) => [...before, ...after]),
    upload: uploadImage,
    // An uploaded file lies in several rows when its group has several, so its address is
    // exchanged wherever it occurs, not just in one row.
    replace: (file, address) =>
      change(
        () => true,
        (all) => (all.includes(file) ? all.map((one) => (one === file ? address : one)) : all),
      ),
  })

  async function sendAndTell(): Promise<void> {
    const missing = await photos.send()
    if (missing) toast(missing)
    else toast(translate('quotationCreateMobile.photoUploadSuccess'), { icon: 'success' })
  }

  // Compares keys rather than looking into `group.rows`, so a row that joined the group after
  // `group` was reckoned is reached too.
  const isIn = (group: RowGroup) => (row: QuotationEditorRow) => getItemGroupKey(row) === group.key
  return {
    ...photos,
    sendAndTell,
    /** Every row of the group gets them. */
    add(group: RowGroup, phase: Phase, files: readonly string[]): void {
      change(isIn(group), (all, of) => (of === phase ? [...all, ...files] : all))
      // Storing is started before the upload, and neither is waited for: the photos show at once.
      void keep()
      void sendAndTell()
    },
    remove: (group: RowGroup, phase: Phase, photo: string): void =>
      change(isIn(group), (all, of) => (of === phase ? all.filter((one) => one !== photo) : all)),
  }
}
