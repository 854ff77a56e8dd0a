/** When an item demands a photo, and where its card offers to take one. */
import { translate } from '@/utils/i18n'
import { getItemPhotos } from './photo'
import { getCheckType } from './check-type'
import type { ChecklistItem } from './item'

type Item = Partial<ChecklistItem>

const passOptions = ['正常', '合格', '是', 'OK', 'Pass', 'Normal']
const failOptions = ['异常', '異常', '不合格', '否', 'NG', 'Fail', 'Abnormal']

/** A choice between good and bad and nothing else. */
export function isBoolSelect(item: Item): boolean {
  const { options } = item
  if (getCheckType(item) !== 'select' || !Array.isArray(options) || options.length !== 2) return false
  const has = (words: string[]) => options.some((option) => words.includes(String(option)))
  return has(passOptions) && has(failOptions)
}

export const hasPhoto = (item: Item): boolean => getItemPhotos(item).length > 0

const ruleOf = (item: Item) => item.photo_required_when || 'on_replace'

export const itemPhotoRequired = (item: Item): boolean =>
  ruleOf(item) === 'always' || (ruleOf(item) === 'on_replace' && item.verdict === 'replace')

/** Built-in items have no rule and offer photos only when one is due. */
export const shouldShowPhotoToggle = (item: Item): boolean =>
  getCheckType(item) !== 'photo' &&
  ((item.photo_required_when || 'never') !== 'never' || hasPhoto(item) || itemPhotoRequired(item))

export const shouldShowItemPhotos = (item: Item): boolean =>
  shouldShowPhotoToggle(item) && (Boolean(item._show_photos) || hasPhoto(item) || itemPhotoRequired(item))

export const missesPhoto = (item: Item): boolean => itemPhotoRequired(item) && !hasPhoto(item)

/** What the card says of a photo that is due. */
export const photoNotice = (item: Item): string => {
  if (!missesPhoto(item)) return ''
  return translate(
    ruleOf(item) === 'always' ? 'inspection.alwaysPhotoRequired' : 'inspection.replacePhotoRequired',
  )
}
