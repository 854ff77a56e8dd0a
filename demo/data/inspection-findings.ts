/** What the inspections of a company found amiss, part by part. Reports count it, and quotations offer to mend it. */
import type { Equipment, WorkOrder } from '@/types'
import { isRecord, type Body } from './values'
import { checklistOf, writtenAnswers } from './checklist'
import type { CheckItem } from './checklist-items'
import type { Company } from './records'

/** The checklist of a finished order as it was handed in, be it before the server started. */
export function handedIn({ drafts }: Company, order: WorkOrder): Body[] {
  const draft = drafts.get(order.work_order_id)
  return isRecord(draft) && Array.isArray(draft.checklist)
    ? draft.checklist.filter(isRecord)
    : writtenAnswers(order)
}

/** Which part of the equipment a category of checks is about; structure and surroundings are about all of it. */
const componentAt: Record<string, number> = { B: 0, B2: 1, B10: 0, C: 0, D: -1 }

function placeOf({ equipment }: Company, order: WorkOrder, item?: CheckItem) {
  const target = equipment.find((one) => one.equipment_id === order.equipment_id)
  let root: Equipment | undefined = target
  while (root?.parent_equipment_id) {
    const above = root.parent_equipment_id
    root = equipment.find((one) => one.equipment_id === above)
  }
  const parts = equipment.filter((one) => target && one.parent_equipment_id === target.equipment_id)
  const at = componentAt[item?.category_code ?? '']
  const component = target !== root ? target : at === undefined ? undefined : parts.at(at)
  return {
    equipment_id: order.equipment_id,
    equipment_name: order.equipment_name,
    equipment_group_id: root?.equipment_id ?? null,
    equipment_group_name: root?.name ?? null,
    component_equipment_id: component?.equipment_id ?? null,
    component_equipment_name: component?.name ?? null,
  }
}

/** Everything that is worn or has to be replaced, with photos where somebody took some. */
export const findingsIn = (company: Company, orders: readonly WorkOrder[]) =>
  orders.flatMap((order) => {
    const items = new Map(checklistOf(order).map((one) => [one.item_id, one]))
    return handedIn(company, order)
      .filter(({ verdict }) => verdict === 'wear' || verdict === 'replace')
      .map((answer) => {
        const item = items.get(String(answer.item_id))
        return {
          result_id: `${order.work_order_id}:${String(answer.item_id)}`,
          verdict: String(answer.verdict),
          work_order_id: order.work_order_id,
          source_work_order_title: order.title,
          item_id: String(answer.item_id),
          item_code: String(answer.item_id),
          item_title: item?.title ?? String(answer.title ?? ''),
          item_title_i18n: item?.title_i18n ?? null,
          category_code: item?.category_code ?? null,
          category_name: item?.category_name ?? null,
          value: String(answer.result_value ?? answer.value ?? ''),
          remark: String(answer.remark ?? ''),
          photos: Array.isArray(answer.photos) ? answer.photos.filter(isRecord) : [],
          ...placeOf(company, order, item),
        }
      })
  })

export type Finding = ReturnType<typeof findingsIn>[number]
