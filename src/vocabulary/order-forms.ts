/** Choices of the forms of a work order, in the order in which they are offered. */
import type { Labels } from './label'

/** `other` needs a remark. */
export const closeReasons = [
  { value: 'completed', key: 'workorderDetail.closeReasons.completed' },
  { value: 'no_personnel', key: 'workorderDetail.closeReasons.noPersonnel' },
  { value: 'no_spare_parts', key: 'workorderDetail.closeReasons.noSpareParts' },
  { value: 'plan_changed', key: 'workorderDetail.closeReasons.planChanged' },
  { value: 'equipment_unavailable', key: 'workorderDetail.closeReasons.equipmentUnavailable' },
  { value: 'duplicate', key: 'workorderDetail.closeReasons.duplicate' },
  { value: 'other', key: 'workorderDetail.closeReasons.other' },
] as const

export const costTypes = [
  { value: 'labor', key: 'tasks.costTypeLabor' },
  { value: 'outsource', key: 'tasks.costTypeOutsource' },
  { value: 'other', key: 'tasks.costTypeOther' },
] as const

export const noteTypes = [
  { value: 'general', key: 'workorderDetail.noteTypes.general' },
  { value: 'progress', key: 'workorderDetail.noteTypes.progress' },
  { value: 'solution', key: 'workorderDetail.noteTypes.solution' },
  { value: 'issue', key: 'workorderDetail.noteTypes.problem' },
] as const

/** Badges of listed notes; a general note has none. */
export const noteBadges: Labels = {
  progress: { key: 'workorderDetail.progressNote' },
  solution: { key: 'workorderDetail.noteTypes.solution' },
  issue: { key: 'workorderDetail.noteTypes.problem' },
  inspection: { key: 'workorderDetail.inspectionNote' },
  completion: { key: 'workorderDetail.completionNote' },
}

/** What an inspection can be created as. */
export const newInspectionTypes = [
  { value: 'PREVENTIVE', key: 'inspectionCreate.typePreventive' },
  { value: 'INSPECTION', key: 'inspectionCreate.typeInspection' },
  { value: 'PATROL', key: 'inspectionCreate.typePatrol' },
  { value: 'MANDATORY_INSPECTION', key: 'inspectionCreate.typeMandatoryInspection' },
] as const
