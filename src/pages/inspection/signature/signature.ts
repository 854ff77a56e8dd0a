/** Signing an item with a finger. */
import { shallowRef, type ShallowRef } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { photoUrl } from '@/records/files'
import { translate as t } from '@/utils/i18n'
import { showSizedToast } from '@/utils/text/sized-toast'
import type { ChecklistItem } from '../checklist/item'
import type { InspectionCore } from '../screen'
import type { Inspection } from '../order'
import { getItemPhotos, syncInspectionItemPhotoState } from '../checklist/photo'
import { uploadSoon } from '../photos/photos'

/**
 * The item is held together with its inspection, so a signature confirmed later is saved where the
 * pad was opened, even if `current` has moved on.
 */
export interface Signing {
  item: ChecklistItem
  inspection: Inspection
}

export function useSignature({ current }: Pick<InspectionCore, 'current'>) {
  const signing: ShallowRef<Signing | null> = shallowRef(null)
  return {
    signing,

    openSignaturePad(item: ChecklistItem): void {
      // Without a current inspection the pad doesn't open.
      if (current.value) signing.value = { item, inspection: current.value }
    },
    closeSignaturePad(): void {
      signing.value = null
    },

    /** False keeps the pad with its strokes: the phone could not store the signature. */
    async confirmSignature(image: string): Promise<boolean> {
      // With no pad open there is nothing to store, and true means that nothing is left to retry.
      if (!signing.value) return true
      const { item, inspection } = signing.value
      Object.assign(item, {
        signature_url: image,
        signature_remote_url: '',
        result_value: t('inspection.signed'),
        completed: true,
      })
      // `signing` isn't cleared on either outcome: closing the pad is left to the caller, through
      // closeSignaturePad.
      if (!(await inspection.save())) return false
      showSizedToast({ title: t('inspection.signatureSuccess'), icon: 'success' })
      // Not awaited, so true speaks for the phone's storage and not for the upload.
      void uploadSoon(inspection)
      return true
    },

    async clearSignature(item: ChecklistItem): Promise<void> {
      const asked = { title: t('inspection.confirmClear'), message: t('inspection.confirmClearContent') }
      if ((await confirm(asked)) === false) return
      // Some servers list the image among the item's photos.
      const signatures = [item.signature_url, item.signature_remote_url]
      // This has to come before the assignment below: it recognises the signature by the two
      // addresses that the assignment empties.
      const photos = getItemPhotos(item).filter((photo) => !signatures.includes(photoUrl(photo)))
      // Empty, not absent: only then a stored draft gives it up.
      const cleared = { signature_url: '', signature_remote_url: '', result_value: '', completed: false }
      Object.assign(item, { ...cleared, photos })
      // Runs last, so that it sees the photos without the signature.
      syncInspectionItemPhotoState(item)
    },
  }
}
