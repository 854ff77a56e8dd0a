/** The approval that the screen shows, and what is read beside it. Each part has its own state. */
import { computed, type ComputedRef } from 'vue'
import { noReceipts } from '@/components/purchase-request/purchase'
import { recordIdOf } from '@/composables/approvals/approvals'
import { useLoad, type Load } from '@/composables/reading/load'
import type {
  AggregateReport,
  ApprovalRecord,
  ApprovalStep,
  PurchaseRequest,
  Quotation,
  Receipts,
} from '@/types'
import {
  getAggregateReport,
  getApproval,
  getApprovalByBusiness,
  getApprovalHistory,
  getPurchaseRequest,
  getPurchaseRequestReceipts,
  getQuotation,
} from '@/utils/api'
import { writeLog } from '@/utils/log'
import { orNull, statusOf } from '@/utils/server/failure'
import { isStoredUser } from '@/utils/session/current-user'
import { approvalStatus } from '@/vocabulary/approval-status'
import { loose } from '@/vocabulary/word'
import { readGroupOrders, type GroupOrder } from './group'

const warn = (what: string) => (error: unknown) => writeLog('warn', 'pages/approval-detail', what, error)

/** With who asked for it, who may change it. */
const isAway = (record: ApprovalRecord | null) =>
  approvalStatus.is(record?.status, 'returned_to_submitter', 'cancelled')

export function useRecord(id: string) {
  /** Null: there is no such approval. */
  const load = useLoad<ApprovalRecord | null>(async () => (id ? orNull(getApproval(id)) : null), {
    failed: (error) => writeLog('error', 'pages/approval-detail', '[Approval]', error),
  })
  const record = computed(() => load.value.value ?? null)
  const type = computed(() => loose(record.value?.business_type ?? ''))
  const business = () => record.value?.business_id ?? ''

  const beside = <T>(ask: (of: string) => Promise<T>, what: string): Load<T> =>
    useLoad(() => ask(business()), { about: business, failed: warn(what) })
  const history = beside<ApprovalStep[]>(
    async (of) => (await orNull(getApprovalHistory(record.value!.business_type!, of))) ?? [],
    '[History]',
  )
  const orders: Load<GroupOrder[]> = beside(
    () => readGroupOrders(record.value!, orders.value.value),
    '[Group]',
  )
  const purchase = beside<PurchaseRequest | null>((of) => orNull(getPurchaseRequest(of)), '[Purchase]')
  const receipts = beside<Receipts>(async (of) => {
    try {
      return await getPurchaseRequestReceipts(of)
    } catch (error) {
      // Not everybody who decides may see the store.
      if (statusOf(error) === 403) return noReceipts
      throw error
    }
  }, '[Receipts]')
  const quotation = beside<Quotation | null>(getQuotation, '[Quotation]')
  const report = beside<AggregateReport | null>(getAggregateReport, '[Report]')

  const newest = beside<string>(
    async (of) => recordIdOf(await orNull(getApprovalByBusiness(record.value!.business_type!, of))),
    '[Newest]',
  )
  /** Whoever has withdrawn it may hand it in again. Each approval of an equipment is about something else. */
  const mayBeFollowed = ({ status, created_by }: ApprovalRecord) =>
    approvalStatus.is(status, 'cancelled') && isStoredUser(created_by) && type.value !== 'equipment'

  /** What an approval of its kind shows. A report is first read when somebody wants to see it. */
  const parts: ComputedRef<Load<unknown>[]> = computed(() => {
    const ofType: Record<string, Load<never>[]> = {
      purchase_request: [purchase, receipts],
      work_order_group: [orders],
      quotation: [quotation],
      aggregate_report: report.value.value ? [report] : [],
    } as never
    if (!record.value?.business_type || !record.value.business_id) return []
    return [
      history,
      ...(mayBeFollowed(record.value) ? [newest] : []),
      ...(Object.hasOwn(ofType, type.value) ? ofType[type.value]! : []),
    ]
  })
  /** Also while nobody has told. */
  const isFollowed = computed(() => {
    if (!parts.value.includes(newest)) return false
    const found = newest.value.value
    return found === undefined ? !newest.failed.value : found !== '' && found !== recordIdOf(record.value)
  })
  async function all(how: 'load' | 'renew'): Promise<void> {
    const wasAway = isAway(record.value)
    if (!(await load[how]())) return
    // Handed in again, it may cost something else.
    if (wasAway && !isAway(record.value)) for (const priced of [purchase, quotation]) priced.clear()
    await Promise.all(parts.value.map((part) => part[how]()))
  }

  return {
    id,
    load,
    record,
    type,
    history,
    orders,
    purchase,
    receipts,
    quotation,
    report,
    isFollowed,
    failed: computed(() => load.failed.value || parts.value.some((part) => part.failed.value)),
    read: () => all('load'),
    renew: () => all('renew'),
  }
}
export type ShownRecord = ReturnType<typeof useRecord>
