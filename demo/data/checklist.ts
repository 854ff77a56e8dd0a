/** Which checklist an order has, and what has been answered in it. */
import type { WorkOrder } from '@/types'
import type { Body } from './values'
import { checklists, type CheckItem } from './checklist-items'

/** The two letters of the whole equipment, '' for a part of one. */
export const equipmentCode = ({ equipment_name, equipment_type_name }: WorkOrder) =>
  equipment_name?.endsWith(` ${equipment_type_name}`) ? equipment_name.slice(0, 2) : ''

/** By what the equipment is and what is to be done with it. */
export function checklistOf(order: WorkOrder): CheckItem[] {
  const code = equipmentCode(order)
  if (!code) return checklists.part
  // Forklifts have none: the app brings its own.
  if (code === 'CC') return []
  if (order.type === '巡检') return checklists.patrol
  if (order.type === '强制检验') return checklists.yearly
  if (['QD', 'MG', 'AQ', 'LT'].includes(code)) return checklists.crane
  return code === 'DT' ? checklists.lift : checklists.machine
}

/** A drawing that stands for somebody's hand. */
const signature = `data:image/svg+xml;base64,${btoa(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 120" width="300" height="120"><path d="M20 80C60 10 80 110 110 60s40-40 60 0 40 20 110-30" fill="none" stroke="#000" stroke-width="4"/></svg>',
)}`
const photo = { url: '/media/equipment/plate.svg', name: 'photo.svg', size: null, uploaded_at: null }

const isSound = { verdict: 'normal' }
/** What has to be replaced is shown from near and from afar. */
const proof = ['plate', 'machine'].map((name) => ({ ...photo, url: `/media/equipment/${name}.svg` }))

/** An answer for the item. About one in twenty finds something: wear, or a part that has to be replaced. */
function answerTo(item: CheckItem, luck: number): Body {
  const { check_type, options = [], min_value = 0, max_value = min_value + 10, photo_required_when } = item
  const pictures = photo_required_when === 'always' && { photos: [photo] }
  const isWorn = luck % 20 === 7
  const isBroken = isWorn && luck % 3 === 0
  const value = min_value + ((max_value - min_value) * (1 + (luck % 8))) / 10
  const broken = { verdict: 'replace', remark: '已停用，待更换', photos: proof.slice(luck % 2) }
  const answers: Record<string, () => Body> = {
    select: () => {
      const flaw = options.find((one) => one === '需修复' || (isBroken && one === '异常'))
      if (!isWorn || !flaw) return { result_value: options[0]!, result: 'pass', ...isSound }
      return { result_value: flaw, result: 'fail', verdict: 'wear', ...(isBroken && broken) }
    },
    numeric: () =>
      isBroken
        ? { result_value: Number((max_value * 1.1).toFixed(2)), ...broken }
        : { result_value: Number(value.toFixed(2)), ...isSound },
    text: () =>
      isWorn
        ? { result_value: '密封圈老化，有渗油', verdict: 'wear', remark: '已擦净，下次更换' }
        : { result_value: '正常', ...isSound },
    photo: () => ({ photos: [photo] }),
    signature: () => ({ signature_url: signature, result_value: '已签名' }),
  }
  return { item_id: item.item_id, ...pictures, ...answers[check_type]!() }
}

/** What stands in the checklist of an order from before the server started. */
export function writtenAnswers(order: WorkOrder): Body[] {
  const items = checklistOf(order)
  const luck = Number(order.work_order_id.slice(-4))
  const count = order.draft_completed ? items.length : Number(order.completed_items ?? 0)
  return items.slice(0, count).map((item, index) => answerTo(item, luck + index * 3))
}

/** How far it has got: `share` of it, or all when it is done. */
export function progressOf(order: WorkOrder, share: number) {
  const total_items = checklistOf(order).length || 7
  const isFilled = Boolean(order.completed_at) || order.draft_completed
  return { total_items, completed_items: isFilled ? total_items : Math.floor(total_items * share) }
}
