/** What an order says of its equipment for whoever goes there: risks, protection, part pictures and the site check. */
import type { WorkOrder } from '@/types'
import { equipmentCode } from './checklist'
import { languageMap } from './names'

const helmet = {
  'zh-CN': ['安全帽', '防滑鞋'],
  en: ['Helmet', 'Non-slip shoes'],
  ja: ['ヘルメット', '滑り止め靴'],
}
const harness = {
  'zh-CN': ['安全帽', '安全带', '防滑鞋'],
  en: ['Helmet', 'Safety harness', 'Non-slip shoes'],
  ja: ['ヘルメット', '安全帯', '滑り止め靴'],
}

const crane = {
  risk_level: 'high',
  risk_categories: ['height', 'lifting', 'electrical'],
  required_ppe: harness['zh-CN'],
  required_ppe_i18n: harness,
  safety_notes: '上机前切断总电源并挂牌，作业下方设警戒区。',
  safety_notes_i18n: languageMap([
    '上机前切断总电源并挂牌，作业下方设警戒区。',
    'Switch off and tag the main power first. Close off the area below.',
    '作業前に主電源を切り、札を掛ける。下方は立入禁止にする。',
  ]),
  emergency_measures: '发现险情立即按下急停，撤离并拨打 8119。',
  emergency_measures_i18n: languageMap([
    '发现险情立即按下急停，撤离并拨打 8119。',
    'In danger press the emergency stop, leave and call 8119.',
    '危険時は非常停止を押し、退避して 8119 へ連絡する。',
  ]),
}
const lift = {
  risk_level: 'critical',
  risk_categories: 'electrical，confined_space',
  required_ppe: helmet['zh-CN'],
  required_ppe_i18n: helmet,
  safety_notes: '进入井道前按下底坑急停。',
}
const machine = { risk_level: 'medium', risk_categories: 'mechanical、pressure' }

const risks: Record<string, object> = {
  QD: crane,
  MG: crane,
  AQ: crane,
  LT: crane,
  DT: lift,
  CY: machine,
  KY: machine,
}

/** A position is wanted at the yearly inspection, and advised elsewhere. */
export const wantsPosition = (order: WorkOrder) => order.type === '强制检验'
/** Lifts look alike: their code tells them apart. */
export const wantsCode = (order: WorkOrder) => equipmentCode(order) === 'DT' && order.type !== '巡检'

const archiveKeys = new Map<string, string>()
/** People hand the link on, and it opens without a session: nobody can guess it. */
export function archiveAddress(orderId: string): string {
  const key = archiveKeys.get(orderId) ?? crypto.randomUUID()
  archiveKeys.set(orderId, key)
  return `/media/archives/${key}/${orderId}.pdf`
}

export function siteFacts(order: WorkOrder): Partial<WorkOrder> {
  const code = equipmentCode(order)
  if (!code) return {}
  return {
    ...risks[code],
    equipment_model_id: `MODEL-${code}`,
    equipment_model_code: String(order.equipment_model_name ?? ''),
    gps_required: wantsPosition(order),
    // Its type doesn't tell that it is an inspection.
    ...(wantsPosition(order) && { has_checklist: true }),
    ...(order.completed_at && { archive_pdf_url: archiveAddress(order.work_order_id) }),
  }
}
