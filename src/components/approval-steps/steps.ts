import type { ApprovalStep } from '@/types'
import { translate } from '@/utils/i18n'
import { cardStep } from '@/vocabulary/approval-status'
import { serverText } from '@/vocabulary/server-texts'
import type { Tag } from '@/vocabulary/vocabulary'

export interface StepLine {
  name: string
  tag: Tag
  person?: string
  time?: string
  comment?: string
  /** How several approvers decide together. */
  mode?: string
}

/** The steps on the cards of the task center. */
export function describeCardStep(step: ApprovalStep): StepLine {
  return {
    name: serverText(step.step_name) || translate('approval.stepN', { n: step.step_number }),
    person: step.approver_name || translate('approval.toBeAssigned'),
    tag: cardStep.tag(step.status),
  }
}
