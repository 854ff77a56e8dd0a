/** Where a tapped notice leads. A screen hands in what it opens itself; the rest opens on the screen that knows it. */
import { resolveRecordId } from '@/composables/approvals/approvals'
import { mayReplaceAll } from '@/composables/asking/unsaved'
import { failure, isFailure } from '@/platform/failures'
import * as pages from '@/platform/screens/pages'
import { findGroup } from '@/records/orders'
import { isRefusal, kindOf, statusOf } from '@/utils/server/failure'
import { setMainTabSource, switchToMainTab } from '@/utils/main-tab'
import { putOnce } from '@/utils/navigation/markers'
import { openGroupedWorkOrderTarget, openNotificationsWithTarget } from './hand-over'
import { lookUp } from './look-up'
import { dispatchView, isPlaceless, subjectOf, type Notice, type Subjects } from './subject'

type Way<Named> = (named: Named, notice: Notice) => unknown
export type Ways = { [Kind in Exclude<keyof Subjects, 'approval'>]: Way<Subjects[Kind]> } & {
  /** By the id of its record; '' when the notice names none. */
  approval: Way<string>
}

export interface NoticeHost {
  /** The path of the main tab that stays lit. */
  tab: string
  /** What this screen opens in its own way. */
  here?: Partial<Ways>
  /** Business types count to the letter. */
  exact?: boolean
}

export const openApprovalById = async (id: string): Promise<void> => {
  if (id) await pages.push('approval-detail', { id })
}

const inCenter: Way<unknown> = (_, notice) => openNotificationsWithTarget(notice)

/** A main tab takes the place of all screens, and of the forms on them. */
const openTab = async (name: 'workorders' | 'approval') =>
  (await mayReplaceAll()) && switchToMainTab(pages.routePath(name))

const elsewhere = (tab: string): Ways => ({
  group: async (_, notice) => (await mayReplaceAll()) && openGroupedWorkOrderTarget(notice),
  dispatch(view) {
    putOnce('dispatch_view_mode', view)
    setMainTabSource(tab)
    return pages.push('dispatch')
  },
  order: (id) => pages.push('workorder-detail', { id }),
  orders: () => openTab('workorders'),
  approval: (id) => (id ? openApprovalById(id) : openTab('approval')),
  equipment: inCenter,
  certificates: inCenter,
  sensorAlert: inCenter,
  purchase: inCenter,
  stock: inCenter,
  training: inCenter,
  other: (_, notice) => !isPlaceless(notice) && inCenter(_, notice),
})

/** A notice may name only what is to be approved: an order or a group is looked up, any other id used as it stands. */
async function approvalId({ record, business }: Subjects['approval']): Promise<string> {
  if (record || !/^(?:WO|HG)-/.test(business)) return record || business
  const order = business.startsWith('HG-')
    ? { hierarchy_group_id: business, isGroup: true }
    : { work_order_id: business, isGroup: false }
  const found = await lookUp(resolveRecordId(order, { own: false })).catch((error: unknown) => {
    if (isRefusal(statusOf(error))) return ''
    throw isFailure(error) ? error : failure(kindOf(error) ?? 'failed', error)
  })
  return found || business
}

/** The groups of a dispatch that nobody has accepted are in no list yet. */
async function isUnlisted(group: string): Promise<boolean> {
  if (!group.startsWith('BD-')) return false
  const found = await lookUp(findGroup(group)).catch((error: unknown) => {
    if (isFailure(error, 'cancelled')) throw error
  })
  return found === null
}

export async function openNotice(notice: Notice, { tab, here = {}, exact }: NoticeHost): Promise<void> {
  const subject = subjectOf(notice, { exact })
  const ways = { ...elsewhere(tab), ...here }
  if (subject.kind === 'approval') {
    await ways.approval(await approvalId(subject.named), notice)
  } else if (subject.kind === 'group' && here.group && (await isUnlisted(subject.named.hierarchy_group_id))) {
    await ways.dispatch(dispatchView(notice), notice)
  } else {
    await (ways[subject.kind] as Way<unknown>)(subject.named, notice)
  }
}
