/** Which entries of a tree a selector shows. Options stand parents first, as `flattenTree` gives them. */
import { anyHolds } from '@/utils/text/match'
import { withDescendants, type TreeOption } from '@/utils/text/options'

/** With a text: the entries that hold it, with all above and below them. Else what is unfolded. */
export function visibleOptions<R>(
  options: readonly TreeOption<R>[],
  text: string,
  unfolded: ReadonlySet<string>,
): TreeOption<R>[] {
  if (!text.trim()) {
    const shown = new Set<string>()
    return options.filter(({ value, parentId }) => {
      const isShown = !parentId || (shown.has(parentId) && unfolded.has(parentId))
      if (isShown) shown.add(value)
      return isShown
    })
  }
  const byId = new Map(options.map((option) => [option.value, option]))
  const fitting = new Set<string>()
  for (const option of options) {
    if (!anyHolds([option.label], text)) continue
    for (const id of withDescendants(options, option.value)) fitting.add(id)
    let above = byId.get(option.parentId)
    while (above && !fitting.has(above.value)) {
      fitting.add(above.value)
      above = byId.get(above.parentId)
    }
  }
  return options.filter(({ value }) => fitting.has(value))
}
