/** What the drawer says of a work order or a group. */
import type { Locale, MaterialRecord, WorkOrder } from '@/types'
import { localizedEquipmentName } from '@/records/localized-record'
import { firstOf, firstText } from '@/utils/server/replies'
import { drawerStatus, isDraftCompleted } from '@/vocabulary/order-status'
import { drawerPriority, priorityWord } from '@/vocabulary/priority'
import type { Tag } from '@/vocabulary/vocabulary'

/** The buttons' own words, shorter than those of the catalogue. */
export const actionWords: Readonly<Record<Locale, Record<'inspect' | 'detail' | 'list', string>>> = {
  en: { inspect: 'Inspect', detail: 'Detail', list: 'List' },
  ja: { inspect: '点検', detail: '詳細', list: '一覧' },
  'zh-CN': { inspect: '点检', detail: '详情', list: '列表' },
}

export const statusTag = (order: WorkOrder): Tag =>
  isDraftCompleted(order) ? drawerStatus.named('draft-completed') : drawerStatus.tag(order.status)

export const priorityTag = ({ priority }: WorkOrder): Tag => ({
  text: priorityWord.tag(priority).text || '-',
  tone: drawerPriority.tag(priority).tone,
})

export const orderTitle = (order: WorkOrder): string =>
  order.title || localizedEquipmentName(order) || order.work_order_id || ''

export const orderCode = (order: WorkOrder): string =>
  String(firstOf(order, ['work_order_code', 'work_order_no', 'work_order_id'], 'filled') ?? '-')

export const oneLine = (text: unknown): string =>
  String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim() || '-'

/** How far the checklist of an order is filled in. */
export function checklist(order: WorkOrder): { done: number; total: number } {
  const items = order.inspection_items
  const total = firstOf(order, ['total_items', 'totalItems', 'total_steps'], 'filled')
  const done = firstOf(
    order,
    ['completed_items', 'completedItems', 'completed_steps', 'checked_count'],
    'filled',
  )
  return { done: Number(done) || 0, total: Number(total ?? (Array.isArray(items) ? items.length : 0)) || 0 }
}

/** "B-1200 | Door belt": number and name, or one of them. `part` knows what the record leaves out. */
export function materialTitle(record: MaterialRecord, part?: Record<string, unknown>): string {
  const code =
    record.part_code ||
    firstText(part, ['part_number', 'spare_part_id', 'part_no', 'part_code']) ||
    firstText(record, ['spare_part_id'])
  const name = record.part_name || firstText(part, ['name', 'part_name'])
  const same = code.trim().toLowerCase() === name.trim().toLowerCase()
  return (same ? code : [code, name].filter(Boolean).join(' | ')) || '-'
}
