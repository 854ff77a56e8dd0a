import { photoUrl } from '@/records/files'
import type { LateAnswer } from '@/types'
import { labelled, translate } from '@/utils/i18n'
import { verdict } from '@/vocabulary/inspection-words'
import { getCheckType } from './check-type'
import { leftOut } from './entering'
import { getInspectionItemName, type ChecklistItem } from './item'
import { translateOption } from './labels'

/** "Emergency stop: Abnormal · doesn't cut the power · Photos: 1", in the user's words; none when all of it got in. */
export function lateAnswer(item: ChecklistItem, submitted: ChecklistItem | undefined): LateAnswer[] {
  const { value, verdict: tapped, remark, ...pictures } = leftOut(item, submitted)
  const photos = Object.values(pictures).map(photoUrl)
  const isJudged = tapped ?? (getCheckType(item) === 'numeric' && value)
  const words = [
    value !== undefined && [translateOption(value), item.unit].filter(Boolean).join(' '),
    isJudged && verdict.tag(item.verdict).text,
    remark,
    photos.length && translate('profile.photos', { count: photos.length }),
  ].filter(Boolean)
  return words.length ? [{ text: labelled(getInspectionItemName(item), words.join(' · ')), photos }] : []
}
