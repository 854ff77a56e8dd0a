/** Photos that the server will never take keep a checklist from being submitted, and are named. */
import { translate } from '@/utils/i18n'
import { aboutItem, getInspectionItemName, type ChecklistItem } from './item'
import { getItemPhotos } from './photo'

export const itemsWithRefusedPhotos = (items: readonly ChecklistItem[]): string[] =>
  items.filter((item) => getItemPhotos(item).some((photo) => photo.refused)).map(getInspectionItemName)

/** Whoever saves or submits wants another try: why the server refused one may have been mended. */
export function tryRefusedPhotosAgain(items: readonly ChecklistItem[]): void {
  for (const photo of items.flatMap(getItemPhotos)) if (photo.refused) photo.refused = undefined
}

export const refusedPhotoText = (name: string): string =>
  aboutItem(name, translate('inspection.photoRefused'))
