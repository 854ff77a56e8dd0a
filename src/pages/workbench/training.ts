/** What the user's training records come to. */
import { isExpired, isExpiringSoon, type TrainingRecord } from '@/records/training'

/** A record counts once by its status, and once more by its date. */
export function countTraining(records: readonly TrainingRecord[], now = Date.now()) {
  const count = (counts: (record: TrainingRecord) => boolean) => records.filter(counts).length
  const assigned = count(({ status }) => status === 'assigned')
  const in_progress = count(({ status }) => status === 'in_progress' || status === 'failed')
  return {
    assigned,
    in_progress,
    pending: assigned + in_progress,
    expiring: count((record) => isExpiringSoon(record, now)),
    expired: count((record) => isExpired(record, now)),
  }
}
