/** What a training record comes to, whatever screen shows it. */

export interface TrainingRecord {
  record_id?: string
  course_id?: string
  course_name?: string
  user_id?: string | number
  status?: string
  assigned_date?: string | null
  expiry_date?: string | null
  score?: unknown
  course_has_quiz?: boolean
}

/**
 * Thirty days in milliseconds: 30 × 86,400,000.
 */
const soon = 2_592_000_000
const isOver = (status = '') => ['completed', 'archived'].includes(status)

/** By its status, or because its last day has passed. */
export function isExpired({ status, expiry_date }: TrainingRecord, now = Date.now()): boolean {
  // A missing or unreadable date parses to NaN, and NaN < now is false, so such a record expires
  // by status alone.
  return status === 'expired' || (!isOver(status) && Date.parse(expiry_date ?? '') < now)
}

export function isExpiringSoon(record: TrainingRecord, now = Date.now()): boolean {
  const { status, expiry_date } = record
  // Both ends count: a date equal to now, or exactly `soon` ahead, passes.
  return !isExpired(record, now) && !isOver(status) && Date.parse(expiry_date ?? '') <= now + soon
}

export const canStudyRecord = (record: TrainingRecord, now?: number): boolean =>
  !isOver(record.status) && !isExpired(record, now)

/**
 * A completed record passes even when its date has gone by, since isExpired ignores the date then;
 * canStudyRecord refuses it.
 */
export const canExamRecord = (record: TrainingRecord, now?: number): boolean =>
  record.course_has_quiz === true && record.status !== 'archived' && !isExpired(record, now)
