/** What the cards of the three lists say. */
import type { ApprovalRecord } from '@/types'
import { labelled, translate } from '@/utils/i18n'
import { formatTime } from '@/utils/text/format'
import { listApproval } from '@/vocabulary/approval-status'
import { businessType } from '@/vocabulary/business-types'
import { serverText } from '@/vocabulary/server-texts'
import type { Tag } from '@/vocabulary/vocabulary'
import type { Tab } from './lists'

/**
 * Texts here are already translated and ready to draw.
 */
interface CardData {
  title: string
  tags: Tag[]
  /** A line each; what comes second stands at its end. */
  lines: [text: string, end?: string][]
}

const time = (value: unknown) => formatTime(value, 'monthMinute')
const said = (key: string, text: string) => labelled(translate(key), text)

/**
 * The texts are keys, which `myAction` translates on a copy, so that this table stays as it is.
 */
const myActions: Record<string, Tag> = {
  approved: { text: 'approval.iApproved', tone: 'success' },
  rejected: { text: 'approval.iRejected', tone: 'danger' },
}

/**
 * What the reader did comes before how the approval stands. `hasOwn` keeps a word such as
 * 'toString' from finding something inherited. A missing action becomes 'undefined', matches
 * nothing and falls back to the status.
 */
function myAction({ my_action, status }: ApprovalRecord): Tag {
  const own = Object.hasOwn(myActions, String(my_action)) && myActions[String(my_action)]
  return own ? { ...own, text: translate(own.text) } : listApproval.tag(status)
}

/**
 * An empty name falls through to the id, and an empty id to the word for unknown.
 */
const applicant = (row: ApprovalRecord): [string, string] => [
  said(
    'approval.applicant',
    String(row.created_by_name || row.created_by || '') || translate('common.unknown'),
  ),
  time(row.created_at),
]

/**
 * The title falls back to the business id, then to ''.
 */
export function cardOf(tab: Tab, row: ApprovalRecord): CardData {
  const title = serverText(row.business_title) || row.business_id || ''
  const type = businessType.tag(row.business_type)
  const kind: Tag = { text: type.text || '-', tone: 'brand' }
  switch (tab) {
    // Missing step numbers count as 1, so a row without them reads 1/1.
    case 'pending':
      return {
        title,
        tags: [{ text: translate('approval.pendingTab'), tone: 'warning' }, kind],
        lines: [applicant(row), [said('approval.step', `${row.current_step ?? 1}/${row.total_steps ?? 1}`)]],
      }
    // The reader's own action is the tag, and the state of the approval gets a line, as the two
    // can differ. The time of the action has a line only when it is known.
    case 'approved':
      return {
        title,
        tags: [myAction(row), kind],
        lines: [
          applicant(row),
          [said('approval.finalStatus', listApproval.tag(row.status).text)],
          ...(row.my_approval_time
            ? [[said('approval.approvedAt', time(row.my_approval_time))] as [string]]
            : []),
        ],
      }
    // The applicant is left out here, and the completion line appears only once there is such a
    // time.
    case 'submitted':
      return {
        title,
        tags: [listApproval.tag(row.status), kind],
        lines: [
          [said('approval.submitTime', time(row.created_at))],
          ...(row.completed_at ? [[said('approval.completeTime', time(row.completed_at))] as [string]] : []),
        ],
      }
  }
}
