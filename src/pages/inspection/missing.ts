/** The way to what is missing: a tap on the grey button, or on the count, names it and leads there. */
import { nextTick, shallowRef, triggerRef, type Ref } from 'vue'
import { translate as t } from '@/utils/i18n'
import { showSizedToast } from '@/utils/text/sized-toast'
import { categoryOf, groupedChecklist } from './checklist/categories'
import { missingIn, type Missing } from './checklist/completeness'
import type { ChecklistItem } from './checklist/item'
import type { ChecklistMode } from './checklist/mode'
import { isBatchWorkOrderDone } from './group/child'
import type { InspectionCore } from './screen'

export interface ShownList {
  view: Ref<ChecklistMode>
  folded: Ref<Record<string, boolean>>
}

export function useWayToMissing(
  { items, current, group, open }: Pick<InspectionCore, 'items' | 'current' | 'group' | 'open'>,
  { view, folded }: ShownList,
  obstacle: Readonly<Ref<string>>,
) {
  /** Its card comes into view, each time that this is triggered. */
  const sought = shallowRef<ChecklistItem | null>(null)
  const siteSought = shallowRef(0)

  const asShown = () =>
    view.value === 'list' ? items.value : groupedChecklist(items.value).flatMap((category) => category.items)

  /** The next one behind that of the last tap: what can't be answered yet is passed over. */
  async function leadToItem(missing: Missing[]): Promise<void> {
    const order = asShown()
    const last = order.indexOf(sought.value!)
    const { item, reason } = missing.find((each) => order.indexOf(each.item) > last) ?? missing[0]!
    const title = missing.length > 1 ? `${reason} …(+${missing.length - 1})` : reason
    // At the top, where it covers neither the item nor the field that a keyboard has pushed up.
    showSizedToast({ title, position: 'top', duration: 2500 })
    if (view.value === 'parts') view.value = 'grouped'
    folded.value = { ...folded.value, [categoryOf(item)]: false }
    await nextTick()
    sought.value = item
    triggerRef(sought)
  }

  /** True when something keeps a single order from being submitted. */
  function leadToObstacle(): boolean {
    const missing = missingIn(asShown())
    if (missing.length) void leadToItem(missing)
    // Its name stands above the button.
    else if (obstacle.value) siteSought.value++
    else return false
    return true
  }

  /** An order of a group is done when each of its items is. */
  async function leadThroughGroup(): Promise<void> {
    const at = group.children.findIndex((child) => child.id === current.value?.id)
    const own = missingIn(asShown(), { optional: true })
    const isOpen = (child: (typeof group.children)[number]) => !isBatchWorkOrderDone(child)
    if (own.length && group.children[at] && isOpen(group.children[at])) return leadToItem(own)
    const others = [...group.children.slice(at + 1), ...group.children.slice(0, Math.max(at, 0))]
    const next = others.find(isOpen)
    if (!next) return void showSizedToast(t('inspection.allCompleted'))
    await open(next.id)
    const missing = missingIn(asShown(), { optional: true })
    if (current.value?.id === next.id && missing.length) await leadToItem(missing)
  }

  return {
    sought,
    siteSought,
    leadToObstacle,
    leadThroughGroup,
    /** Also to what may stay open. */
    lead(): void {
      if (group.children.length) return void leadThroughGroup()
      if (leadToObstacle()) return
      const left = missingIn(asShown(), { optional: true })
      if (left.length) void leadToItem(left)
      else showSizedToast(t('inspection.allCompleted'))
    },
  }
}
