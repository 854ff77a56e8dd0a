/*
 * Turns a step of an approval into a line for the step list, either as a planned step headed by
 * its name or as a history entry headed by whoever made it.
 */
import type { StepLine } from '@/components/approval-steps/steps'
import type { ApprovalStep } from '@/types'
import { translate as t } from '@/utils/i18n'
import { formatTime } from '@/utils/text/format'
import { recordStep } from '@/vocabulary/approval-status'
import { serverText } from '@/vocabulary/server-texts'

/**
 * `||` lets an empty text fall through like a missing one: name, then id, then '-'.
 */
export const describeStep = (step: ApprovalStep): StepLine => ({
  name: serverText(step.step_name) || t('workorderDetail.stepN', { n: step.step_number }),
  person: step.approver_name || step.approver_id || '-',
  // While it waits, its tag says so.
  time: step.approved_at ? formatTime(step.approved_at, 'minute') : '',
  comment: step.comments,
  tag: recordStep.tag(step.status),
})

/** An entry of the history goes by who made it. */
export const describeEntry = (step: ApprovalStep): StepLine => ({
  name: step.approver_name || t('common.system'),
  time: formatTime(step.approved_at || step.created_at, 'minute'),
  comment: step.comments,
  tag: recordStep.tag(step.status),
})
