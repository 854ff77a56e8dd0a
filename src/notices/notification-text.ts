/**
 * The texts of a notification in the user's language. The server writes title and body in its own language and
 * sometimes adds catalogue keys; where it doesn't, key and parameters are worked out from the business type and
 * from what the free text says. What can't be resolved falls back to the server's text.
 */
import type { Notification, NotificationTextKeys } from '@/types'
import { getCurrentLocale, labelled, translate } from '@/utils/i18n'
import { firstText, isRecord } from '@/utils/server/replies'
import { asText } from '@/utils/text/as-text'
import { readJson } from '@/utils/read-json'
import { serverText } from '@/vocabulary/server-texts'
import { assignments, batchAssignments } from './subject'

type Fields = Record<string, unknown>
type Params = Record<string, unknown>

/** Nobody reads further, and a word of any length takes a browser minutes: to search it, and to lay it out. */
const most = 1000
/**
 * The cut counts UTF-16 units and adds the ellipsis, so 1200 characters come back as 1001. The
 * readers of free text below go through here first, which bounds what their patterns search.
 */
function text(value: unknown): string {
  const words = asText(value)
  return words.length > most ? `${words.slice(0, most)}…` : words
}
/**
 * Zero and false count as present, so a server's count of 0 is kept rather than worked out again.
 */
const absent = (value: unknown): boolean => value === undefined || value === null || value === ''

// ── What the free text says ───────────────────────────────────────────────────────────────────────────────────

const afterColon = (value: unknown): string => /[:：]([^]*)/.exec(text(value))?.[1]?.trim() ?? ''

const quoted = (value: unknown): string => /[「“"]([^」”"]+)[」”"]/.exec(text(value))?.[1]?.trim() ?? ''

/**
 * Ends at the first closing bracket, so "(a (b) c)" gives "a (b". ASCII and full-width brackets
 * may be mixed.
 */
const bracketed = (value: unknown): string => /[(（]([^)）]*)[)）]/.exec(text(value))?.[1]?.trim() ?? ''

/**
 * A labelled list wins and runs to the end of its line: "Work orders: A-1, A-2" gives "A-1, A-2"
 * whatever the codes look like. Without one, codes shaped like AB-123456-001 are gathered from the
 * whole text and joined.
 */
function workOrderCodes(value: unknown): string {
  const source = text(value)
  const named = /(?:工单|work orders?|作業指示)[^\S\n]*[:：][^\S\n]*(.*)/i.exec(source)?.[1]?.trim()
  // An empty label gives '' here, not undefined, so || is needed for the search by shape to
  // follow.
  return named || (source.match(/[A-Z]{2,}-\d{6}-\d{3,}/g) ?? []).join(', ')
}

/**
 * Undefined means that the unit was not found. Callers chain with ?? on that, so a 0 found in the
 * title is not replaced by a number from the body.
 */
function numberBefore(value: unknown, unit: RegExp): number | undefined {
  const found = unit.exec(text(value))?.[1]
  return found === undefined ? undefined : Number(found)
}
const childCount = (value: unknown) =>
  numberBefore(value, /(\d+)\s*(?:个子工单|sub-work orders?|件のサブ作業指示)/i)
const groupCount = (value: unknown) =>
  numberBefore(value, /(\d+)\s*(?:个组合工单|grouped work orders?|件の組合作業指示)/i)

/**
 * The lazy group stops at the earliest phrase, and what stands before it is the name: "Operator A
 * submitted an approval request" gives "Operator A". The Chinese phrases need white space before
 * them, the English ones a space, the Japanese ones nothing. Case counts.
 */
const operatorPhrase = new RegExp(
  '^(.*?)(?:' +
    '\\s+(?:提交了审批申请|已审批通过|拒绝了您的审批申请|退回了您的审批申请|重新提交了审批申请|撤回了审批申请' +
    '|已将审批退回给申请人|将审批退回到您的审批步骤)' +
    '| (?:submitted an approval request|has approved|approved your approval request|rejected your approval request' +
    '|returned your approval request|resubmitted the approval request|withdrew the approval request' +
    '|returned this approval to the submitter|returned the approval to your step' +
    '|が承認申請を提出しました|が承認しました|が承認申請を却下しました|が承認申請を差し戻しました' +
    '|が承認申請を再提出しました|が承認申請を取り下げました' +
    '|がこの承認を申請者へ差し戻しました|が承認をあなたの承認ステップに差し戻しました))',
)
/**
 * Only the first line is searched, so a phrase inside a comment or reason further down can't turn
 * the text before it into a name.
 */
const operatorName = (body: unknown): string =>
  operatorPhrase.exec(text(body).split('\n')[0] ?? '')?.[1]?.trim() ?? ''

/**
 * The remark is what follows the phrase and its punctuation: "A has approved. Fine by me" gives
 * "Fine by me". An empty remark from the first pattern lets the second one try, hence || between
 * them.
 */
const commentsOf = (body: unknown): string =>
  /(?:已审批通过|has approved|が承認しました)[。.!?\s]*(.*)$/i.exec(text(body))?.[1]?.trim() ||
  /(?:approved your approval request|承認しました)[。.!?\s]*(.*)$/i.exec(text(body))?.[1]?.trim() ||
  ''

/** All its lines. The codes of the orders may follow. */
const labelledReason =
  /(?:原因|reason|理由)[^\S\n]*[:：][^\S\n]*([^]*?)(?=\n[^\S\n]*(?:工单|work orders?|作業指示)[^\S\n]*[:：]|$)/i
/** A refusal is followed by its reason, with a word between them or without. */
const refusalReason =
  /(?:拒绝了您的审批申请|rejected your approval request|が承認申請を却下しました)[。.!?\s]+([^]*)$/i
/**
 * A labelled reason goes before the text after a refusal. "Reason: worn belt\nWork orders: A-1"
 * gives "worn belt", as the label of the codes ends it. A label with nothing behind it still
 * counts as found and gives ''.
 */
const reasonOf = (body: unknown): string => {
  const said = text(body)
  const found = labelledReason.exec(said) ?? refusalReason.exec(said)
  return found?.[1]?.trim() ?? ''
}

// ── What the record says ──────────────────────────────────────────────────────────────────────────────────────

const recordIds = ['record_id', 'recordId', 'approval_id', 'approvalId']

/**
 * Only approval types fall back to the id of their record; for other types a missing title stays
 * empty.
 */
const businessTitle = (n: Fields): string =>
  firstText(n, ['business_title', 'businessTitle', 'source_title', 'sourceTitle']) ||
  (text(n.business_type).startsWith('approval') ? firstText(n, recordIds) : '')

/**
 * The title is tried before the ids, and for an approval it already includes the record id. An
 * approval with record R-1 and business id B-1, but no number or title, is therefore called R-1.
 */
const approvalNo = (n: Fields): string =>
  firstText(n, ['approval_no', 'approvalNo', 'business_no', 'businessNo']) ||
  businessTitle(n) ||
  firstText(n, ['business_id', 'businessId', ...recordIds])

const businessId = (n: Fields): string => firstText(n, ['business_id', 'businessId'])

/**
 * Kept as a string because two patterns share it: one finds a labelled line anywhere in a body,
 * the other strips the label only at the very start of a note.
 */
const noteLabel = '(?:派单备注|备注|dispatch note|note|派遣メモ|備考)\\s*[:：]\\s*'
const labelledNote = new RegExp(`${noteLabel}.*`, 'i')
const leadingLabel = new RegExp(`^${noteLabel}`, 'i')

/** A dispatch note as shown: the label in the current language and the note without the server's own label. */
export function formatDispatchNote(value: unknown): string {
  // Numbers and objects give '', which makes dispatchNote go on to its next field.
  if (typeof value !== 'string') return ''
  // The outer brackets must go before the label, which is matched only at the start: "[Note: call
  // first]" becomes "Note: call first", then "call first".
  const note = value
    .trim()
    .replace(/^\[\s*/, '')
    .replace(/\s*\]$/, '')
    .replace(leadingLabel, '')
    .trim()
  // An empty note stays empty instead of becoming a label with nothing after it.
  return note && labelled(translate('dispatchMgmt.dispatchNote'), note)
}

/**
 * The notification's own fields come first, then one nested record, then the labelled line in the
 * body. The first note that is not empty after formatting ends the search.
 */
function dispatchNote(n: Fields): string {
  const names = ['dispatch_note', 'dispatchNote', 'note', 'remark', 'comment', 'content']
  // The fields may hold JSON text. Only the first of the three that yields a record is searched;
  // the others are not consulted even if it has no note.
  const inner = [n.metadata, n.extra, n.payload].map(readJson).find(isRecord) ?? {}
  for (const source of [n, inner]) {
    for (const name of names) {
      const note = formatDispatchNote(source[name])
      if (note) return note
    }
  }
  return formatDispatchNote(labelledNote.exec(text(n.body))?.[0])
}

// ── Keys ──────────────────────────────────────────────────────────────────────────────────────────────────────

const returnKinds: [kind: string, phrases: string[]][] = [
  [
    'returned_to_submitter',
    [
      '退回申请人',
      '退回给申请人',
      '退回提交者',
      '请修改后重新提交',
      'returned to submitter',
      'return to submitter',
      'update it and resubmit',
      '申請者へ差し戻し',
      '修正後に再提出',
    ],
  ],
  [
    'returned_to_node',
    ['需要您重新审批', 're-approve', '再承認', '审批步骤', 'approval step', '承認ステップ'],
  ],
  ['returned_info', ['退回重审', 're-review', '前置审批节点']],
]

/**
 * The order of the table decides when several phrases occur: "update it and resubmit" beside
 * "approval step" gives returned_to_submitter. Matching is by exact case, and the line break keeps
 * a phrase from forming across title and body.
 */
export function classifyApprovalReturn(notification: Fields): string {
  const said = `${text(notification.title)}\n${text(notification.body)}`
  return returnKinds.find(([, phrases]) => phrases.some((phrase) => said.includes(phrase)))?.[0] ?? 'returned'
}

export function dispatchNotificationKey(notification: Fields, event: string): string {
  const said = `${text(notification.title)}\n${text(notification.body)}`
  const batch =
    businessId(notification).startsWith('BD-') ||
    ['组合派单', 'Batch dispatch', '一括派遣'].some((phrase) => said.includes(phrase))
  // For "created", a business id beginning with BD- gives notification.dispatch.batchCreated,
  // otherwise notification.dispatch.created.
  return `notification.dispatch.${batch ? `batch${event[0]?.toUpperCase()}${event.slice(1)}` : event}`
}

const approvalStems: Record<string, string> = {
  approval_submit: 'submitted',
  approval_approved: 'approved',
  approval_rejected: 'rejected',
  approval_resubmitted: 'resubmitted',
  approval_cancelled: 'cancelled',
}
const dispatchEvents = /^dispatch_(created|accepted|rejected|returned|cancelled|completed)$/

/** Whether a business type tells of an approval that was sent back, in any of its spellings. */
export function isApprovalReturn(businessType: unknown): boolean {
  const type = text(businessType).toLowerCase()
  return type.startsWith('approval_') && type.includes('return')
}

/**
 * Exact types are tested before the loose test for returns. Null means that no key can be worked
 * out, which leaves the server's text in use.
 */
function keyStem(notification: Fields): string | null {
  const type = text(notification.business_type)
  const event = dispatchEvents.exec(type)?.[1]
  if (event) return dispatchNotificationKey(notification, event)
  // A plain lookup would also find inherited members, so a type such as "constructor" would yield
  // a key. hasOwn admits only the names listed.
  if (Object.hasOwn(approvalStems, type)) return `notification.approval.${approvalStems[type]}`
  if (assignments.includes(type)) return 'notification.workOrder.assigned'
  if (batchAssignments.includes(type)) return 'notification.workOrder.batchAssigned'
  return isApprovalReturn(type) ? `notification.approval.${classifyApprovalReturn(notification)}` : null
}

// ── Parameters ────────────────────────────────────────────────────────────────────────────────────────────────

/** The server begins the titles of approvals with a Chinese word; it is shown in the user's language. */
export const localizeApprovalTitlePrefix = <T>(title: T): T | string =>
  typeof title === 'string' ? serverText(title) : title

export function normalizeNotificationParams(key: unknown, params: unknown): Params {
  const given = readJson(params)
  // A copy, so that filling in parameters later doesn't change the object the notification holds.
  // Anything that isn't a record starts as an empty one.
  const result: Params = isRecord(given) ? { ...given } : {}
  for (const name of ['title', 'wo_title']) {
    if (result[name]) result[name] = localizeApprovalTitlePrefix(result[name])
  }
  // A bare count is read as the orders of a single group: count 3 gives group_count 1 and
  // child_count 3. Numbers that were sent separately stay.
  if (text(key).startsWith('notification.workOrder.batchAssigned.') && !absent(result.count)) {
    if (absent(result.group_count)) result.group_count = 1
    if (absent(result.child_count)) result.child_count = result.count
  }
  return result
}

/** Sets a parameter that is still missing; an empty value only when `even` says so. */
function fill(params: Params, name: string, value: unknown, even: 'empty' | 'filled' = 'filled'): void {
  // A value once set is not replaced. The server's parameters therefore win, and among several
  // fills of one name the order of the calls is the order of preference.
  if (absent(params[name]) && (even === 'empty' || !absent(value))) params[name] = value
}

/**
 * The server's keys win over the derived ones, separately for title and body. The title's
 * parameters are completed first, because the body borrows wo_title, count and group_count from
 * them.
 */
export function deriveNotificationKeys(n: Fields): Required<NotificationTextKeys> {
  const stem = keyStem(n)
  const titleKey = text(n.title_key) || (stem && `${stem}.title`) || null
  const bodyKey = text(n.body_key) || (stem && `${stem}.body`) || null
  const title = normalizeNotificationParams(titleKey, n.title_params)
  const body = normalizeNotificationParams(bodyKey, n.body_params)

  const named = afterColon(n.title)
  fill(title, 'title', localizeApprovalTitlePrefix(named || businessTitle(n) || approvalNo(n)))
  if (titleKey?.startsWith('notification.approval.')) {
    fill(title, 'approval_no', localizeApprovalTitlePrefix(approvalNo(n)), 'empty')
  }
  if (titleKey === 'notification.approval.approved.title') {
    fill(title, 'status', translate('notification.approval.approved.status'))
  }
  const orderTitle = localizeApprovalTitlePrefix(quoted(n.body) || named)
  fill(title, 'wo_title', orderTitle)
  if (titleKey?.startsWith('notification.dispatch.')) {
    fill(title, 'id', workOrderCodes(n.title) || workOrderCodes(n.body) || businessId(n), 'empty')
    // Takes effect only if neither a quoted name in the body nor the text after the title's colon
    // was found above.
    fill(title, 'wo_title', localizeApprovalTitlePrefix(businessTitle(n)), 'empty')
    if (/\.batch(?:Created|Completed)\.title$/.test(titleKey)) {
      fill(title, 'count', childCount(n.title) ?? childCount(n.body))
    }
  }
  if (titleKey === 'notification.workOrder.batchAssigned.title') {
    fill(title, 'group_count', groupCount(n.title) ?? groupCount(n.body) ?? 1)
  }

  fill(body, 'name', operatorName(n.body), 'empty')
  // Must follow the fill of name, so that a name sent by the server is used here too. An empty
  // name leaves operator_name unset.
  fill(body, 'operator_name', body.name)
  if (bodyKey === 'notification.approval.approved.body') fill(body, 'comments', commentsOf(n.body))
  fill(body, 'reason', reasonOf(n.body), 'empty')
  fill(body, 'id', workOrderCodes(n.body) || businessId(n), 'empty')
  fill(body, 'wo_title', title.wo_title || orderTitle, 'empty')
  if (
    bodyKey === 'notification.dispatch.created.body' ||
    bodyKey === 'notification.dispatch.batchCreated.body'
  ) {
    fill(body, 'note', dispatchNote(n))
    fill(body, 'count', title.count ?? childCount(n.body))
  }
  if (bodyKey === 'notification.workOrder.batchAssigned.body') {
    fill(body, 'codes', bracketed(n.body))
    fill(body, 'child_count', childCount(n.body))
    // With || a 0 counts as unknown here and ends as 1, unlike the ?? used for the title.
    fill(body, 'group_count', title.group_count || groupCount(n.body) || groupCount(n.title) || 1)
    // Customer, equipment and order keep this sequence, and a missing one is left out together
    // with its label, so no stray comma appears. With none of the three, a general wording takes
    // the place of the list.
    const head = [
      ['customer', body.customer_name],
      ['equipment', body.equipment_name],
      ['workOrder', body.wo_title],
    ].flatMap(([name, value]) =>
      absent(value) ? [] : [labelled(translate(`notification.assigned.${text(name)}`), text(value))],
    )
    const comma = { en: ', ', ja: '、', 'zh-CN': '，' }[getCurrentLocale()]
    fill(body, 'head', head.join(comma) || translate('notification.assigned.group'))
  }

  const orNull = (params: Params) => (Object.keys(params).length ? params : null)
  return { title_key: titleKey, body_key: bodyKey, title_params: orNull(title), body_params: orNull(body) }
}

/** A copy of the notification that carries its text keys. */
export function withNotificationKeys<T>(notification: T): T & NotificationTextKeys {
  // What isn't a record is handed back as it came, without keys.
  if (!isRecord(notification)) return notification as T & NotificationTextKeys
  return { ...notification, ...deriveNotificationKeys(notification) }
}

/** The text of a key, or the fallback when the key or one of its parameters does not resolve. */
export function resolveNotificationText(key: unknown, params: unknown, fallback: unknown = ''): string {
  const other = text(fallback)
  if (typeof key !== 'string' || !key) return other
  const told = text(translate(key, normalizeNotificationParams(key, params)))
  // A result equal to the key, or to its last part, such as "title" for "notification.x.title",
  // counts as not translated.
  if (told === key || told === key.split('.').at(-1)) return other
  // "(3 sub-work orders)" says nothing without its number, and neither does a sentence.
  const found = told.replace(/\s*[(（][^()（）]*\{\w*count\}[^()（）]*[)）]/g, '')
  // "Assigned ({child_count} orders)" has already lost its bracket and may stay. "{count} orders
  // assigned" gives way to the fallback, but only if there is one.
  if (other && /\{\w*count\}/.test(found)) return other
  // The steps build on each other: 'Order "{wo_title}" : {id}' loses its placeholders with their
  // quotes, then the double space, then the space before the colon, and at last the colon, leaving
  // "Order".
  const clean = found
    .replace(/["“”']?\{[A-Za-z_]+\}["“”']?/g, '')
    .replace(/\(\s*\)|（\s*）/g, '')
    .replace(/[^\S\n]{2,}/g, ' ')
    .replace(/\s+([,.:;!?])/g, '$1')
    .replace(/[:：]\s*$/, '')
    .trim()
  // Names with digits, such as {item2}, are not removed above but are caught here and lead to the
  // fallback.
  return !clean || /\{\w+\}/.test(clean) ? other : clean
}

/** Title and body as every place shows them. */
export function notificationTexts(n: NotificationTextKeys & Pick<Notification, 'title' | 'body'>): {
  title: string
  body: string
} {
  return {
    title: resolveNotificationText(n.title_key, n.title_params, n.title),
    body: resolveNotificationText(n.body_key, n.body_params, n.body),
  }
}
