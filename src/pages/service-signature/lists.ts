/** What waits for a signature, and what was signed. */
import { ref } from 'vue'
import { useOptions } from '@/composables/reading/options'
import { usePagedList } from '@/composables/reading/paged-list'
import { getPendingSignatures, getSignatures, getUserOptions } from '@/utils/api'
import { getStoredUserId, storedUser } from '@/utils/session/current-user'
import type {
  PendingSignatureGroup,
  ServiceDay,
  ServiceSignatureRecord,
} from '@/utils/server/endpoints/signatures'
import { emptyPeriod, type Period } from '@/components/period-sheet/period'
import { daysAgoYmd, todayYmd } from '@/utils/text/format'
import { readFullPage } from '@/utils/server/replies'
import { buildOptions } from '@/utils/text/options'
import { reason } from './texts'

export const useTechnicians = () =>
  useOptions(async () =>
    buildOptions(
      await getUserOptions(),
      ['user_id', 'id', 'value'],
      ['name', 'full_name', 'username', 'label', 'user_id'],
    ),
  )

export const usePendingGroups = () =>
  usePagedList<PendingSignatureGroup>({
    // A group is told apart by its customer, its day and its technician together, joined with
    // commas as in "C1,2026-03-05,T2". Any two of them may be the same in several groups.
    id: ({ customer_id, service_date, technician_id }) => [customer_id, service_date, technician_id].join(),
    // All groups come in one reply, so there is never a second page to ask for.
    load: async () => ({ rows: await getPendingSignatures(), more: false }),
  })

/**
 * The role comes from stored data of unchecked shape: null and undefined become an empty text, and
 * "Technician" matches as well as "technician".
 */
const isTechnician = (role: unknown) => String(role ?? '').toLowerCase() === 'technician'

/** Technicians see what they signed themselves. */
function seesOwnOnly(): boolean {
  // The role may stand in `role` or as a code among `roles`, and one match is enough. The cast
  // checks nothing at run time, hence the test for an array and the `?.` on its entries.
  const { role, roles } = (storedUser() ?? {}) as { role?: string; roles?: { code?: string }[] }
  return isTechnician(role) || (Array.isArray(roles) && roles.some((one) => isTechnician(one?.code)))
}

export const lastMonth = (): Period => ({ ...emptyPeriod(), from: daysAgoYmd(30), to: todayYmd() })

/** `ownOnly`: the screen was opened for one technician. */
export function useSigned(ownOnly: boolean) {
  const period = ref(lastMonth())
  const list = usePagedList<ServiceSignatureRecord>({
    id: ({ signature_id }) => signature_id,
    about: () => JSON.stringify(period.value),
    load: async (page) => {
      // Worked out for each page that is loaded, so it follows the user who is stored at that
      // moment.
      const technician_id = ownOnly || seesOwnOnly() ? (getStoredUserId() ?? '') : ''
      const { from: date_from, to: date_to, choice: customer_id } = period.value
      const wanted = { page, page_size: 50, date_from, date_to, customer_id, technician_id }
      return readFullPage(await getSignatures(wanted), wanted)
    },
    failed: (error) => reason(error, 'loadFailed'),
  })
  return {
    period,
    list,
    /** What was just signed is looked for here, however old the work is, and though the phone's date may be behind. */
    include({ service_date: day, customer_id }: ServiceDay): void {
      // Days written as YYYY-MM-DD compare as text in the order of the calendar. The period only
      // ever grows: with 2026-02-03 to 2026-03-05, a day of 2026-01-20 moves `from` there and
      // leaves `to`. An empty `from` or `to` stays empty. A filter for another customer is
      // dropped, since it would hide the new signature.
      const { from, to, choice, name } = period.value
      const customer = choice === customer_id ? { choice, name } : { choice: '', name: '' }
      period.value = { from: day < from ? day : from, to: to && day > to ? day : to, ...customer }
    },
  }
}
