/** "Not reachable" belongs to the order: it is drawn over the items, and changes none of their entries. */
import { partOf } from './entries'
import { itemKeys, type ChecklistItem } from './item'

export interface Mark {
  /** In ms: the mark that was set, or taken away, last counts. */
  at: number
  /** '' when it was taken away. */
  reason: string
  /** The answers that it was set in spite of. */
  knew: string[]
}

/** Whoever writes a remark, or taps "all normal", need not have got there. */
function answersIn(items: readonly Partial<ChecklistItem>[]): string[] {
  const keys = itemKeys(items)
  return items.flatMap(({ _entries = {} }, index) =>
    Object.entries(_entries)
      .filter(([key, { gone, auto }]) => !gone && !auto && partOf(key) !== 'remark')
      .map(([key, { at }]) => [keys[index], key, at].join(' ')),
  )
}

export const markOf = (
  reason: string,
  items: readonly Partial<ChecklistItem>[],
  before: Mark | undefined,
): Mark => ({ at: Math.max(Date.now(), (before?.at ?? 0) + 1), reason, knew: reason ? answersIn(items) : [] })

/** '' when somebody has got there after all. */
export const reasonOf = (mark: Mark | undefined, items: readonly Partial<ChecklistItem>[]): string =>
  mark?.reason && answersIn(items).every((answer) => mark.knew.includes(answer)) ? mark.reason : ''
