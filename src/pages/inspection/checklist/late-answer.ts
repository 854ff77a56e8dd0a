import { photoUrl } from '@/records/files'
import type { LateAnswer } from '@/types'
import { labelled, translate } from '@/utils/i18n'
import { formatTime } from '@/utils/text/format'
import { verdict } from '@/vocabulary/inspection-words'
import { getCheckType } from './check-type'
import { leftOut } from './entering'
import { partOf, standing } from './entries'
import { getInspectionItemName, type ChecklistItem } from './item'
import { translateOption } from './labels'

/**
 * "Emergency stop: Abnormal · doesn't cut the power · Photos: 1 · 2026-12-20 16:25", in the user's words; none when all of
 * it got in.
 */
export function lateAnswer(item: ChecklistItem, submitted: ChecklistItem | undefined): LateAnswer[] {
  const late = leftOut(item, submitted)
  const { value, verdict: tapped, remark, ...pictures } = late
  const photos = Object.values(pictures).map(photoUrl)
  const isJudged = tapped ?? (getCheckType(item) === 'numeric' && value)
  const words = [
    value !== undefined && [translateOption(value), item.unit].filter(Boolean).join(' '),
    isJudged && verdict.tag(item.verdict).text,
    remark,
    photos.length && translate('profile.photos', { count: photos.length }),
  ].filter(Boolean)
  if (!words.length) return []
  // It may become a note days later.
  const times = standing(item._entries ?? {}).map(([key, { at }]) => (partOf(key) in late ? at : 0))
  const at = Math.max(...times)
  // A draft without entries tells no times: they count from 1.
  if (at > 1e9) words.push(formatTime(at, 'minute'))
  return [{ text: labelled(getInspectionItemName(item), words.join(' · ')), photos }]
}
