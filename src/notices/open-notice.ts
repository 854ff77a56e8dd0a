/** Where a tapped notice leads. A screen hands in what it opens itself; the rest opens on the screen that knows it. */
import { resolveRecordId } from '@/composables/approvals'
import * as pages from '@/platform/pages'
import { findGroup } from '@/records/orders'
import { setMainTabSource, switchToMainTab } from '@/utils/main-tab'
import { putOnce } from '@/utils/markers'
import { openGroupedWorkOrderTarget, openNotificationsWithTarget } from './hand-over'
import { dispatchView, subjectOf, type Notice, type Subjects } from './subject'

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

export const openApproval = async (id: string): Promise<void> => {
  if (id) await pages.push('approval-detail', { id })
}

const inCenter: Way<unknown> = (_, notice) => openNotificationsWithTarget(notice)

const elsewhere = (tab: string): Ways => ({
  group: (_, notice) => openGroupedWorkOrderTarget(notice),
  dispatch(view) {
    putOnce('dispatch_view_mode', view)
    setMainTabSource(tab)
    return pages.push('dispatch')
  },
  order: (id) => pages.push('workorder-detail', { id }),
  orders: () => switchToMainTab(pages.routePath('workorders')),
  approval: (id) => (id ? openApproval(id) : switchToMainTab(pages.routePath('approval'))),
  equipment: inCenter,
  certificates: inCenter,
  sensorAlert: inCenter,
  purchase: inCenter,
  stock: inCenter,
  training: inCenter,
  // A notice that says nothing of itself is no notification.
  other: (_, notice) => (notice.category || notice.business_type) && inCenter(_, notice),
})

/** A notice may name only what is to be approved: an order or a group is looked up, any other id used as it stands. */
async function approvalId({ record, business }: Subjects['approval']): Promise<string> {
  if (record || !/^(?:WO|HG)-/.test(business)) return record || business
  const order = business.startsWith('HG-')
    ? { hierarchy_group_id: business, isGroup: true }
    : { work_order_id: business, isGroup: false }
  return (await resolveRecordId(order, { own: false }).catch(() => '')) || business
}

/** The groups of a dispatch that nobody has accepted are in no list yet. */
const isUnlisted = async (group: string): Promise<boolean> =>
  group.startsWith('BD-') && (await findGroup(group).catch(() => undefined)) === null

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
