/** Which work order types count as an inspection; each screen draws the line elsewhere. */
import { asText } from '@/utils/text/as-text'
import { isOneOf } from './word'

/** The drawer's start button reads "inspect". */
export const isDrawerInspection = (type: unknown) =>
  isOneOf(type, ['inspection', '点检', '定期点检', '巡检', '定期检查', '设备点检', '日常点检', '周期点检'], {
    trim: true,
    anyCase: true,
  }) || asText(type).includes('点检')

/** Starting such an order from a drawer puts it in progress. */
export const isStartInspection = (type: unknown) =>
  isOneOf(type, [
    'inspection',
    '点检',
    'INSPECTION',
    '定期点检',
    '巡检',
    '定期检查',
    '设备点检',
    '日常点检',
    '周期点检',
  ])

/** A group with such an order is inspected as a batch. */
export const isGroupInspection = (type: unknown) =>
  isOneOf(
    type,
    [
      'inspection',
      'preventive',
      'patrol',
      'mandatory_inspection',
      '定期检查',
      '定期検査',
      '预防性维护',
      '巡检',
      '强制检验',
      '工具维护',
      '点检',
    ],
    { trim: true, anyCase: true },
  ) || asText(type).includes('点检')

const detailWords = [
  '定期检查',
  '预防性维护',
  '巡检',
  '校准',
  '点检',
  'inspection',
  'preventive',
  'patrol',
  'calibration',
]

/** The detail screen offers the inspection. */
export const isDetailInspection = (type: unknown) => {
  const text = asText(type).toLowerCase()
  return detailWords.some((part) => text.includes(part))
}

/** Types that the task center's filter marks with a document icon. */
export const markedTypes: readonly string[] = ['定期检查', '巡检', '预防性维护', '强制检验', '工具维护']
