/** The tabs that the records are sorted into, by their status or by the days that are left. */
import { isExpiringSoon, type TrainingRecord } from '@/records/training'

/**
 * A record may be in several tabs: an assigned one that soon expires is under both.
 */
const belongs = {
  all: () => true,
  assigned: ({ status }) => status === 'assigned',
  // A failed record stays with those in progress.
  in_progress: ({ status }) => status === 'in_progress' || status === 'failed',
  expiring: (record) => isExpiringSoon(record),
  completed: ({ status }) => status === 'completed',
  archived: ({ status }) => status === 'archived',
} satisfies Record<string, (record: TrainingRecord) => boolean>

export type TrainingTab = keyof typeof belongs
/**
 * The order of the keys above is the order of the tabs.
 */
export const trainingTabs = Object.keys(belongs) as TrainingTab[]

export const trainingFilteredRecords = (records: readonly TrainingRecord[], tab: TrainingTab) =>
  records.filter((record) => (belongs[tab] as (record: TrainingRecord) => boolean)(record))

/**
 * An unknown name, such as 'expired', gives 'all', and so does none.
 */
export function normalizeTrainingTab(wanted = ''): TrainingTab {
  const tab = wanted === 'pending' ? 'assigned' : wanted.trim()
  return trainingTabs.find((one) => one === tab) ?? 'all'
}
