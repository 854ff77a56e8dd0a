/** Photos that the server will never take keep a checklist from being submitted, and are named. */
import { translate } from '@/utils/i18n'
import { getInspectionItemName, type ChecklistItem } from '../checklist/item'

export const itemsWithRefusedPhotos = (items: readonly ChecklistItem[]): string[] =>
  items.filter((item) => item.photos.some((photo) => photo.refused)).map(getInspectionItemName)

export const refusedPhotoText = (name: string): string => `「${name}」${translate('inspection.photoRefused')}`
