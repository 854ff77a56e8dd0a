/** Shifts, handovers and training. */
import { vocabulary } from './vocabulary'
import { loose } from './word'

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

/** Items that most shifts hand over. They are stored as the text that was tapped, mostly the Chinese one. */
export const commonItem = vocabulary({
  equipmentInspection: { key: 'shiftHandover.commonPending.equipmentInspection', sent: ['设备点检'] },
  equipmentMaintenance: { key: 'shiftHandover.commonPending.equipmentMaintenance', sent: ['设备保养'] },
  equipmentRepair: { key: 'shiftHandover.commonPending.equipmentRepair', sent: ['设备维修'] },
  equipmentCleaning: { key: 'shiftHandover.commonPending.equipmentCleaning', sent: ['设备清洁'] },
  toolReturn: { key: 'shiftHandover.commonPending.toolReturn', sent: ['工具归还'] },
  safetyCheck: { key: 'shiftHandover.commonPending.safetyCheck', sent: ['安全检查'] },
  fireCheck: { key: 'shiftHandover.commonPending.fireCheck', sent: ['消防检查'] },
  envCleaning: { key: 'shiftHandover.commonPending.envCleaning', sent: ['环境清洁'] },
  materialReplenish: { key: 'shiftHandover.commonPending.materialReplenish', sent: ['物料补充'] },
  spareReplace: { key: 'shiftHandover.commonPending.spareReplace', sent: ['备件更换'] },
  abnormalFollowUp: { key: 'shiftHandover.commonPending.abnormalFollowUp', sent: ['异常跟进'] },
  reportSubmit: { key: 'shiftHandover.commonPending.reportSubmit', sent: ['报告提交'] },
  handoverConfirm: { key: 'shiftHandover.commonPending.handoverConfirm', sent: ['交接确认'] },
  trialRun: { key: 'shiftHandover.commonPending.trialRun', sent: ['试运行'] },
  qualityCheck: { key: 'shiftHandover.commonPending.qualityCheck', sent: ['质量检查'] },
  lubrication: { key: 'shiftHandover.commonPending.lubrication', sent: ['润滑加油'] },
  tempRecord: { key: 'shiftHandover.commonPending.tempRecord', sent: ['温度记录'] },
  pressureRecord: { key: 'shiftHandover.commonPending.pressureRecord', sent: ['压力记录'] },
  outputStats: { key: 'shiftHandover.commonPending.outputStats', sent: ['产量统计'] },
  energyRecord: { key: 'shiftHandover.commonPending.energyRecord', sent: ['能耗记录'] },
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
