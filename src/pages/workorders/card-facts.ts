/** What the cards of the task center say beyond what every list says of an order. */
import { faTag, faWrench } from '@fortawesome/free-solid-svg-icons'
import { orderCard, type CardFact, type OrderCardData } from '@/components/order-cards/cards'
import type { HierarchyGroup, WorkOrder } from '@/types'
import { localizedEquipmentName } from '@/records/localized-record'
import { firstChild } from '@/records/orders'
import { firstText } from '@/utils/server/replies'
import { cardStatus } from '@/vocabulary/order-status'

const equipmentOf = (order: WorkOrder): string =>
  localizedEquipmentName(order) || firstText(order, ['equipmentName'])

/** The equipment, unless it is the title already, and its model, unless it is the equipment's name. */
export function equipmentFacts(order: WorkOrder): CardFact[] {
  const name = equipmentOf(order)
  const title = String(order.title ?? '').trim()
  const model = firstText(order, ['equipment_model_name'])
  if (!name || !title || name === title) return [{ text: model, icon: faTag }]
  return [
    { text: name, icon: faWrench },
    { text: model === name ? '' : model, icon: faTag },
  ]
}

export function taskCard(order: WorkOrder): OrderCardData {
  const card = orderCard(order, cardStatus.tag(order.status))
  return { ...card, meta: [...(card.meta ?? []), ...equipmentFacts(order)] }
}

/** A fact that the group doesn't tell is that of its first order. */
export const groupFact = (group: HierarchyGroup, field: 'customer_name' | 'type' | 'priority'): string =>
  String(group[field] || firstChild(group)?.[field] || '')

export const childName = (order: WorkOrder): string =>
  equipmentOf(order) || firstText(order, ['title', 'work_order_id']) || '-'
