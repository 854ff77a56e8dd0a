/** Taking and removing the photos of an item. A photo is on the phone before anybody tries to send it. */
import { confirm } from '@/composables/asking/confirm'
import { pickPhotos } from '@/composables/writing/photos'
import { sourceTexts } from '@/composables/asking/choose-source'
import { nameOf } from '@/platform/device/files'
import { system } from '@/platform/device/system'
import { translate as t } from '@/utils/i18n'
import { showSizedToast } from '@/utils/text/sized-toast'
import { enforceCompletionState } from '../checklist/completeness'
import type { ChecklistItem, ItemPhoto } from '../checklist/item'
import type { InspectionCore } from '../screen'
import type { Inspection } from '../order'
import { itemsWithRefusedPhotos, refusedPhotoText } from '../checklist/refused-photos'
import { getItemPhotos, mostPhotos, originOf, syncInspectionItemPhotoState } from '../checklist/photo'

const waiting = (file: string): ItemPhoto => ({
  url: file,
  file_url: file,
  local_url: file,
  name: nameOf(file),
  offline: true,
  pending_upload: true,
  upload_failed: false,
  uploadedAt: new Date().toISOString(),
})

/** Sends in the background what lies on the phone. Only a refusal is worth a word: the rest is tried again. */
export async function uploadSoon(inspection: Inspection): Promise<void> {
  if (!system.online()) return
  const { refused } = await inspection.upload()
  const names = itemsWithRefusedPhotos(inspection.state.items)
  if (refused && names.length) showSizedToast(names.map(refusedPhotoText).join('\n'))
}

export function useItemPhotos({ current }: Pick<InspectionCore, 'current'>) {
  return {
    async takePhoto(item: ChecklistItem): Promise<void> {
      const inspection = current.value
      const files = await pickPhotos({
        max: mostPhotos,
        have: getItemPhotos(item).length,
        source: { ask: sourceTexts('repair.photo') },
        failed: t('inspection.getImageFailed'),
        meanwhile: inspection?.waitForPhotos,
      })
      if (!files.length || !inspection) return
      // A colleague may have submitted the order in front of the camera.
      if (inspection.readOnly) return void showSizedToast(t('inspection.workOrderCompleted'))
      // Those of colleagues may have come meanwhile: all stay.
      item.photos = [...getItemPhotos(item), ...files.map(waiting)]
      item._show_photos = true
      syncInspectionItemPhotoState(item)
      enforceCompletionState(item)
      await inspection.save()
      await uploadSoon(inspection)
    },

    async removePhoto(item: ChecklistItem, index: number): Promise<void> {
      const photo = getItemPhotos(item)[index]
      const asked = {
        title: t('common.delete'),
        message: t('inspection.confirmDeletePhoto'),
        ok: t('common.delete'),
      }
      if (!photo || (await confirm({ ...asked, danger: true })) === false) return
      // Meanwhile it may have been sent, and is another record since.
      item.photos = item.photos.filter((each) => originOf(each) !== originOf(photo))
      syncInspectionItemPhotoState(item)
      enforceCompletionState(item)
    },
  }
}
