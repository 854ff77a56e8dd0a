/** Shifts, handovers and training. */
import type { Labels } from './label'
import type { Tone } from './tone'
import { asText } from './word'

export const shiftStatusLabels: Labels = {
  scheduled: { key: 'shiftSchedule.mobile.statusScheduled', tone: 'neutral' },
  published: { key: 'shiftSchedule.mobile.statusPublished', tone: 'success' },
  swapped: { key: 'shiftSchedule.mobile.statusSwapped', tone: 'magenta' },
  leave: { key: 'shiftSchedule.mobile.statusLeave', tone: 'warning' },
}
/** An unknown word counts as scheduled. */
export function shiftStatus(raw: unknown): string {
  const status = asText(raw, true).toLowerCase()
  return Object.hasOwn(shiftStatusLabels, status) ? status : 'scheduled'
}

/** Colours of shifts whose template brings none. */
export const shiftCategoryTones: Readonly<Record<string, Tone>> = {
  day: 'info',
  evening: 'success',
  night: 'purple',
  overtime: 'warning',
  rest: 'rest',
}

export const shiftActionLabels: Labels = {
  create: { key: 'shiftSchedule.mobile.actionCreate', tone: 'success' },
  update: { key: 'shiftSchedule.mobile.actionUpdate', tone: 'info' },
  delete: { key: 'shiftSchedule.mobile.actionDelete', tone: 'danger' },
  swap: { key: 'shiftSchedule.mobile.actionSwap', tone: 'magenta' },
  leave: { key: 'shiftSchedule.mobile.actionLeave', tone: 'warning' },
  publish: { key: 'shiftSchedule.mobile.actionPublish', tone: 'purple' },
  unpublish: { key: 'shiftSchedule.mobile.actionUnpublish', tone: 'neutral' },
}

/** Certificates that a shift asks for. */
export const shiftCertificateLabels: Labels = {
  safety: { key: 'shiftSchedule.mobile.certTypeSafety' },
  electrical: { key: 'shiftSchedule.mobile.certTypeElectrical' },
  special_equipment: { key: 'shiftSchedule.mobile.certTypeSpecialEquipment' },
  professional: { key: 'shiftSchedule.mobile.certTypeProfessional' },
  other: { key: 'shiftSchedule.mobile.certTypeOther' },
}

export const handoverShiftLabels: Labels = {
  morning: { key: 'shiftHandover.shiftMorning', tone: 'amber' },
  afternoon: { key: 'shiftHandover.shiftAfternoon', tone: 'info' },
  night: { key: 'shiftHandover.shiftNight', tone: 'purple' },
  '*': { tone: 'stopped' },
}
/** Anything but a submitted handover reads as a draft. */
export const handoverStatusLabels: Labels = {
  submitted: { key: 'shiftHandover.statusSubmitted', tone: 'submitted' },
  draft: { key: 'shiftHandover.statusDraft', tone: 'quiet' },
}
/** Anything but a finished item reads as pending. */
export const handoverItemLabels: Labels = {
  pending: { key: 'shiftHandover.statusPending', tone: 'info' },
  done: { key: 'shiftHandover.statusDone', tone: 'success' },
}

/** Training records, exactly as sent; `expired` also by date. */
export const trainingLabels: Labels = {
  expired: { key: 'training.recStatus.expired', tone: 'critical' },
  assigned: { key: 'training.recStatus.assigned', tone: 'info' },
  in_progress: { key: 'training.recStatus.inProgress', tone: 'warning' },
  failed: { key: 'training.recStatus.failed', tone: 'critical' },
  completed: { key: 'training.recStatus.completed', tone: 'success' },
  archived: { key: 'training.recStatus.archived', tone: 'neutral' },
  '*': { tone: 'unknown' },
}
