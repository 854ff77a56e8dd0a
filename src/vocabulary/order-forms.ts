/** Choices of the forms of a work order, in the order in which they are offered. */
import { vocabulary } from './vocabulary'

/** `other` needs a remark. */
export const closeReason = vocabulary({
  completed: { key: 'workorderDetail.closeReasons.completed' },
  no_personnel: { key: 'workorderDetail.closeReasons.noPersonnel' },
  no_spare_parts: { key: 'workorderDetail.closeReasons.noSpareParts' },
  plan_changed: { key: 'workorderDetail.closeReasons.planChanged' },
  equipment_unavailable: { key: 'workorderDetail.closeReasons.equipmentUnavailable' },
  duplicate: { key: 'workorderDetail.closeReasons.duplicate' },
  other: { key: 'workorderDetail.closeReasons.other' },
})

export const costType = vocabulary({
  labor: { key: 'tasks.costTypeLabor' },
  outsource: { key: 'tasks.costTypeOutsource' },
  other: { key: 'tasks.costTypeOther' },
})

export const noteType = vocabulary({
  general: { key: 'workorderDetail.noteTypes.general' },
  progress: { key: 'workorderDetail.noteTypes.progress' },
  solution: { key: 'workorderDetail.noteTypes.solution' },
  issue: { key: 'workorderDetail.noteTypes.problem' },
})

/** Badges of listed notes; a general note has none. */
export const noteBadge = vocabulary({
  progress: { key: 'workorderDetail.progressNote' },
  solution: { key: 'workorderDetail.noteTypes.solution' },
  issue: { key: 'workorderDetail.noteTypes.problem' },
  inspection: { key: 'workorderDetail.inspectionNote' },
  completion: { key: 'workorderDetail.completionNote' },
})

/** What an inspection can be created as. */
export const newInspectionType = vocabulary({
  PREVENTIVE: { key: 'inspectionCreate.typePreventive' },
  INSPECTION: { key: 'inspectionCreate.typeInspection' },
  PATROL: { key: 'inspectionCreate.typePatrol' },
  MANDATORY_INSPECTION: { key: 'inspectionCreate.typeMandatoryInspection' },
})
