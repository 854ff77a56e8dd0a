/*
 * Supplies the gallery with sample words in the current language and with a list of customers.
 * `say` asks for the language at each call and not when the module loads, so `main.ts` sets the
 * locale before it mounts anything. `satisfies` demands a text in every language for each sample,
 * yet keeps the exact keys that `say` accepts.
 */
import type { Locale } from '@/types'
import { getCurrentLocale } from '@/utils/i18n'

/** Sample records as they really come, with the longest words each language has for them. */
const samples = {
  order: {
    'zh-CN': '1号桥式起重机季度点检',
    en: 'Quarterly inspection of overhead bridge crane no. 1',
    ja: '1号天井クレーン四半期点検',
  },
  longOrder: {
    'zh-CN': '货梯门机异响，关门不到位，三楼关门时有金属摩擦声，需反复按关门键才能运行',
    en: 'Freight lift door operator makes grinding noises, door does not close fully on the third floor',
    ja: '荷物用エレベーターのドア開閉装置から異音がし、3階でドアが完全に閉まらない',
  },
  equipment: {
    'zh-CN': 'QD-1 桥式起重机',
    en: 'QD-1 Overhead travelling crane',
    ja: 'QD-1 天井走行クレーン',
  },
  place: { 'zh-CN': '二号厂房 / 东侧井道', en: 'Workshop 2 / Eastern hoistway', ja: '第2工場 / 東側昇降路' },
  all: { 'zh-CN': '全部状态', en: 'All states', ja: 'すべての状態' },
  clear: { 'zh-CN': '清除', en: 'Clear', ja: '解除' },
  pending: { 'zh-CN': '待处理', en: 'Pending', ja: '未対応' },
  running: { 'zh-CN': '进行中', en: 'In progress', ja: '進行中' },
  done: { 'zh-CN': '已完成', en: 'Completed', ja: '完了' },
  urgent: { 'zh-CN': '紧急', en: 'Urgent', ja: '緊急' },
  cancelled: { 'zh-CN': '已取消', en: 'Cancelled', ja: 'キャンセル済み' },
  submit: { 'zh-CN': '提交点检', en: 'Submit inspection', ja: '点検を提出する' },
  save: { 'zh-CN': '保存', en: 'Save draft', ja: '下書き保存' },
  delete: { 'zh-CN': '删除设备', en: 'Delete equipment', ja: '設備を削除する' },
  customer: { 'zh-CN': '所属客户', en: 'Customer', ja: '所属顧客' },
  choose: { 'zh-CN': '请选择', en: 'Please select', ja: '選択してください' },
  name: { 'zh-CN': '设备名称', en: 'Equipment name', ja: '設備名称' },
  enter: {
    'zh-CN': '请输入设备名称',
    en: 'Please enter the equipment name',
    ja: '設備名称を入力してください',
  },
  tooShort: { 'zh-CN': '名称不能为空', en: 'The name must not be empty', ja: '名称を入力してください' },
  gap: { 'zh-CN': '制动器间隙', en: 'Brake clearance', ja: 'ブレーキ隙間' },
  remark: { 'zh-CN': '备注', en: 'Remarks', ja: '備考' },
  start: { 'zh-CN': '开始日期', en: 'Start date', ja: '開始日' },
  end: { 'zh-CN': '结束日期', en: 'End date', ja: '終了日' },
  sound: { 'zh-CN': '新通知提示音', en: 'Sound for new notifications', ja: '新着通知の通知音' },
  offline: {
    'zh-CN': '网络已断开，已保存在本机',
    en: 'No network. Saved on this device, sent later.',
    ja: 'オフラインです。この端末に保存しました',
  },
  sure: {
    'zh-CN': '设备「QD-1 桥式起重机」及其全部子机构将被删除，且无法恢复。',
    en: 'The equipment “QD-1 Overhead travelling crane” and all of its components will be deleted. This can’t be undone.',
    ja: '設備「QD-1 天井走行クレーン」とすべての部品が削除されます。元に戻すことはできません。',
  },
  reason: {
    'zh-CN': '请输入退回原因',
    en: 'Please give the reason for returning it',
    ja: '差し戻し理由を入力してください',
  },
} satisfies Record<string, Record<Locale, string>>

/**
 * A misspelt key or a missing language fails the type check, so there is no fallback at run time.
 * What comes back is a plain string: one that is kept in a constant won't follow a later change of
 * language.
 */
export const say = (sample: keyof typeof samples): string => samples[sample][getCurrentLocale()]

/**
 * The three names take turns, and the number behind them keeps the labels apart: index 0 gives
 * `C-1` with the first name and no hint, index 1 gives `C-2` with the second name and the hint
 * `C-2`, index 3 starts again with the first name as `C-4`. The labels mix languages whatever the
 * locale is.
 */
export const customers = Array.from({ length: 14 }, (_, index) => ({
  value: `C-${index + 1}`,
  label:
    ['华东制造一厂', 'Northern Harbour Logistics and Warehousing Ltd.', '株式会社東海重工業 名古屋製作所'][
      index % 3
    ]! + ` ${index + 1}`,
  hint: index % 2 ? `C-${index + 1}` : undefined,
}))
