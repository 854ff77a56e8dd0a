/** The checklist by category, in the order in which a technician walks through it. */
import type { LocalizedText } from '@/types'
import { translate } from '@/utils/i18n'
import { isItemCompleted } from './completeness'
import type { ChecklistItem } from './item'
import { textIn } from './localized'

export interface ChecklistCategoryGroup {
  id: string
  name: string
  category_name_i18n: LocalizedText
  code: string
  /** Code and name. */
  displayName: string
  items: ChecklistItem[]
}

/** Items without a category. */
const none = 'default'

export const getInspectionCategoryName = (
  record: { category_name_i18n?: LocalizedText; category_name?: string } | null | undefined,
): string =>
  textIn(record?.category_name_i18n, record?.category_name) || translate('inspection.uncategorized')

const isWholeNumber = (key: string) => /^(0|[1-9]\d*)$/.test(key)

/** Categories without a code stand in the order of their numbers, then of their first items. */
function byNumber(one: ChecklistCategoryGroup, other: ChecklistCategoryGroup): number {
  // A key with a leading zero, such as "03", isn't a number here. Such keys count as Infinity and
  // so follow the numbered ones: 12, 3, b, a becomes 3, 12, b, a.
  const numbers = [one, other].map(({ id }) => (isWholeNumber(id) ? Number(id) : Infinity))
  // Infinity minus Infinity would be NaN, so equal keys are caught first.
  return numbers[0] === numbers[1] ? 0 : numbers[0]! - numbers[1]!
}

/** "A2" before "A10". */
function compareCodes(one: string, other: string): number {
  // The capturing group keeps the digits: "A10" becomes "A", "10" and "", and 2 is compared with
  // 10 as a number.
  const [left, right] = [one, other].map((code) => code.split(/(\d+)/))
  for (let index = 0; index < Math.max(left!.length, right!.length); index++) {
    const [a = '', b = ''] = [left![index], right![index]]
    const isNumber = /^\d+$/.test(a) && /^\d+$/.test(b)
    const order = isNumber ? Number(a) - Number(b) : a.localeCompare(b)
    if (order) return order
  }
  return 0
}

/**
 * An empty, null or 0 category falls to "default"; the number 3 and the text "3" share a group.
 */
export const categoryOf = (item: ChecklistItem): string => String(item.category_id || none)

export function groupedChecklist(items: readonly ChecklistItem[]): ChecklistCategoryGroup[] {
  const groups = new Map<string, ChecklistCategoryGroup>()
  for (const item of items) {
    const id = categoryOf(item)
    const group = groups.get(id)
    if (group) group.items.push(item)
    else {
      // Name and code come from the item that opens the group; those of later items are ignored.
      const name = getInspectionCategoryName(item)
      const code = item.category_code || ''
      const category_name_i18n = item.category_name_i18n ?? {}
      groups.set(id, {
        id,
        name,
        category_name_i18n,
        code,
        displayName: `${code} ${name}`.trim(),
        items: [item],
      })
    }
  }
  // Sorting is stable, so the second sort decides and the first remains for ties. Groups without a
  // code precede coded ones, except "default", which goes last.
  return [...groups.values()]
    .sort(byNumber)
    .sort((a, b) => Number(a.id === none) - Number(b.id === none) || compareCodes(a.code, b.code))
}

export const completedIn = (group: ChecklistCategoryGroup): number =>
  group.items.filter(isItemCompleted).length
