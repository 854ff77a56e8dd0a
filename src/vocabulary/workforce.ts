/** Shifts, handovers and training. */
import { vocabulary } from './vocabulary'
import { loose } from './word'

/**
 * Fixed tables that pair the words of shift, handover and training records with a translation key,
 * a tone or both. Each is built once, when the module loads, by `vocabulary`, and holds no state
 * of its own. The options differ by table: a `fallback` names one of the table's own words, while
 * `others` is given where an unlisted word should not pass for a listed one. This first table is
 * the one that passes `loose` as its `form`, which turns ' Published ' into 'published'; its words
 * therefore have to stay in lower case and without blanks around them.
 */
export const shiftStatus = vocabulary(
  {
    scheduled: { key: 'shiftSchedule.mobile.statusScheduled', tone: 'neutral' },
    published: { key: 'shiftSchedule.mobile.statusPublished', tone: 'success' },
    swapped: { key: 'shiftSchedule.mobile.statusSwapped', tone: 'magenta' },
    leave: { key: 'shiftSchedule.mobile.statusLeave', tone: 'warning' },
  },
  { form: loose, fallback: 'scheduled' },
)

/** Colours of shifts whose template brings none. */
export const shiftCategory = vocabulary(
  {
    day: { tone: 'info' },
    evening: { tone: 'success' },
    night: { tone: 'purple' },
    overtime: { tone: 'warning' },
    rest: { tone: 'rest' },
  },
  { others: 'info' },
)

/**
 * These words name what was done to a shift, not the state it is in, so they differ from those of
 * `shiftStatus`: `swap` here, `swapped` there. The tones agree for swaps and leave, but `publish`
 * is purple where `published` is success. No `fallback` is set, so no action is named here to
 * stand for an unlisted one.
 */
export const shiftAction = vocabulary({
  create: { key: 'shiftSchedule.mobile.actionCreate', tone: 'success' },
  update: { key: 'shiftSchedule.mobile.actionUpdate', tone: 'info' },
  delete: { key: 'shiftSchedule.mobile.actionDelete', tone: 'danger' },
  swap: { key: 'shiftSchedule.mobile.actionSwap', tone: 'magenta' },
  leave: { key: 'shiftSchedule.mobile.actionLeave', tone: 'warning' },
  publish: { key: 'shiftSchedule.mobile.actionPublish', tone: 'purple' },
  unpublish: { key: 'shiftSchedule.mobile.actionUnpublish', tone: 'neutral' },
})

/** Certificates that a shift asks for. */
export const shiftCertificate = vocabulary({
  safety: { key: 'shiftSchedule.mobile.certTypeSafety' },
  electrical: { key: 'shiftSchedule.mobile.certTypeElectrical' },
  special_equipment: { key: 'shiftSchedule.mobile.certTypeSpecialEquipment' },
  professional: { key: 'shiftSchedule.mobile.certTypeProfessional' },
  other: { key: 'shiftSchedule.mobile.certTypeOther' },
})

/**
 * The words are not those of `shiftCategory`: only `night` is in both, with the same tone.
 * 'stopped' is no word of this table, so an unlisted shift isn't declared to be one of the three,
 * unlike the two tables below, which name a word to fall back on.
 */
export const handoverShift = vocabulary(
  {
    morning: { key: 'shiftHandover.shiftMorning', tone: 'amber' },
    afternoon: { key: 'shiftHandover.shiftAfternoon', tone: 'info' },
    night: { key: 'shiftHandover.shiftNight', tone: 'purple' },
  },
  { others: 'stopped' },
)
/** Anything but a submitted handover reads as a draft. */
export const handoverStatus = vocabulary(
  {
    draft: { key: 'shiftHandover.statusDraft', tone: 'quiet' },
    submitted: { key: 'shiftHandover.statusSubmitted', tone: 'submitted' },
  },
  { fallback: 'draft' },
)
/** Anything but a finished item reads as pending. */
export const handoverItem = vocabulary(
  {
    pending: { key: 'shiftHandover.statusPending', tone: 'info' },
    done: { key: 'shiftHandover.statusDone', tone: 'success' },
  },
  { fallback: 'pending' },
)

/**
 * Gathers every argument after the name into `sent`: `common('toolReturn', 'Tool Return', '工具返却')`
 * gives the key 'shiftHandover.commonPending.toolReturn' and a list of those two texts. The
 * Chinese text is the property name in the table, so it isn't repeated in the list. Items already
 * stored keep the wording they were saved with: a new wording belongs beside the old one, not in
 * its place.
 */
const common = (name: string, ...sent: string[]) => ({ key: `shiftHandover.commonPending.${name}`, sent })
/** Items that most shifts hand over. They are stored as the text that was tapped, in the language of whoever did. */
export const commonItem = vocabulary({
  设备点检: common('equipmentInspection', 'Equipment Inspection', '設備点検'),
  设备保养: common('equipmentMaintenance', 'Equipment Maintenance', '設備メンテナンス'),
  设备维修: common('equipmentRepair', 'Equipment Repair', '設備修理'),
  设备清洁: common('equipmentCleaning', 'Equipment Cleaning', '設備清掃'),
  工具归还: common('toolReturn', 'Tool Return', '工具返却'),
  安全检查: common('safetyCheck', 'Safety Check', '安全確認'),
  消防检查: common('fireCheck', 'Fire Safety Check', '防火点検'),
  环境清洁: common('envCleaning', 'Environment Cleaning', '環境清掃'),
  物料补充: common('materialReplenish', 'Material Replenish', '資材補充'),
  备件更换: common('spareReplace', 'Spare Parts Replace', '予備品交換'),
  异常跟进: common('abnormalFollowUp', 'Abnormal Follow-up', '異常のフォロー'),
  报告提交: common('reportSubmit', 'Report Submit', '報告書提出'),
  交接确认: common('handoverConfirm', 'Handover Confirm', '引き継ぎ確認'),
  试运行: common('trialRun', 'Trial Run', '試運転'),
  质量检查: common('qualityCheck', 'Quality Check', '品質確認'),
  润滑加油: common('lubrication', 'Lubrication', '注油'),
  温度记录: common('tempRecord', 'Temperature Record', '温度記録'),
  压力记录: common('pressureRecord', 'Pressure Record', '圧力記録'),
  产量统计: common('outputStats', 'Output Statistics', '生産量集計'),
  能耗记录: common('energyRecord', 'Energy Record', 'エネルギー使用量記録'),
})

/** Training records, exactly as sent; `expired` also by date. */
export const trainingStatus = vocabulary(
  {
    expired: { key: 'training.recStatus.expired', tone: 'critical' },
    assigned: { key: 'training.recStatus.assigned', tone: 'info' },
    in_progress: { key: 'training.recStatus.inProgress', tone: 'warning' },
    failed: { key: 'training.recStatus.failed', tone: 'critical' },
    completed: { key: 'training.recStatus.completed', tone: 'success' },
    archived: { key: 'training.recStatus.archived', tone: 'neutral' },
  },
  { others: 'unknown' },
)
