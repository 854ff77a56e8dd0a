/** What the user's training records come to. */

export interface TrainingRecord {
  status?: string
  expiry_date?: string | null
}

const soon = 2_592_000_000

/** A record counts once by its status, and once more by its date. */
export function countTraining(records: readonly TrainingRecord[], now = Date.now()) {
  const counts = { assigned: 0, in_progress: 0, expiring: 0, expired: 0 }
  for (const { status = '', expiry_date: expiry } of records) {
    if (status === 'assigned') counts.assigned++
    else if (status === 'in_progress' || status === 'failed') counts.in_progress++

    if (status === 'expired') counts.expired++
    else if (expiry && status !== 'completed' && status !== 'archived') {
      const time = new Date(expiry).getTime()
      if (time < now) counts.expired++
      else if (time <= now + soon) counts.expiring++
    }
  }
  return { ...counts, pending: counts.assigned + counts.in_progress }
}
