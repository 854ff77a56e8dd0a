/*
 * Shows checklists, keeps drafts of the answers and completes orders, singly or by group. Drafts
 * are held in the company by work order id, and answers are matched to the items by item_id.
 * Completing a single order judges the answers in the request, while completing a group judges the
 * saved drafts. In both cases openPoints gathers what is missing, and complete then marks the
 * order and books its labour.
 */
import { Hono } from 'hono'
import type { WorkOrder } from '@/types'
import { checklistOf, writtenAnswers } from '../data/checklist'
import type { CheckItem } from '../data/checklist-items'
import { now } from '../data/clock'
import { handedIn } from '../data/inspection-findings'
import { laborLine } from '../data/order-records'
import { isDone } from '../data/orders'
import { isRecord, need, notFound, readBody, Refusal, textOf, type Ask, type Body, type Env } from '../http'
import { mayBegin } from '../data/order-view'
import { orderOf } from './work-orders'

/**
 * Whatever is not an array becomes an empty list, and entries that are not records are dropped, so
 * the code after it can read fields without checking each entry.
 */
const listOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])

/** A word that somebody has signed is no signature. */
const isImage = (address: unknown) => /^(data:image\/|https?:\/\/|\/media\/)/.test(textOf(address))

function isAnswered(item: CheckItem, answer: Body): boolean {
  // Not applicable needs a remark of at least five characters. This stands before the type checks
  // so that signature and photo items can be ruled out too. An empty remark still hides the notes,
  // because ?? passes over null and undefined only.
  if (answer.verdict === 'na') return textOf(answer.remark ?? answer.notes).length >= 5
  if (item.check_type === 'signature') return isImage(answer.signature_url)
  if (item.check_type === 'photo') return listOf(answer.photos).length > 0
  // One filled field of the four is enough.
  return ['result', 'result_value', 'value', 'verdict'].some((field) => textOf(answer[field]) !== '')
}

/**
 * Returns the first problem found, or null. An unanswered required item is reported as such before
 * its photo is looked at.
 */
function problemOf(item: CheckItem, answer: Body): string | null {
  if (item.required && !isAnswered(item, answer)) {
    // A signature that was given but is no image address gets its own message; one that was not
    // given counts as not done.
    const isMarker = item.check_type === 'signature' && answer.signature_url
    return isMarker ? `${item.title}缺少签名图片` : `${item.title}未完成`
  }
  // A photo is due when the item always wants one or the verdict is replace, even on items that
  // are not required. The setting never overrides the verdict: with never and replace, nothing is
  // missing.
  const photoDue = item.photo_required_when === 'always' || answer.verdict === 'replace'
  const isMissing = photoDue && item.photo_required_when !== 'never' && !listOf(answer.photos).length
  return isMissing ? `${item.title}缺少照片` : null
}

/** What keeps the order from being completed with these answers. */
function problems(order: WorkOrder, answers: unknown): string[] {
  const items = checklistOf(order)
  const given = listOf(answers)
  // If an item is answered twice, the last answer wins.
  const byId = new Map(given.map((one) => [textOf(one.item_id), one]))
  // With no items to check against, a single entry of any content is enough.
  if (!items.length) return given.length ? [] : ['检查表未填写']
  // An item without an answer is judged as an empty one, so it counts as a problem only if it is
  // required or needs a photo. Answers to unknown items are ignored.
  return items.flatMap((item) => problemOf(item, byId.get(item.item_id) ?? {}) ?? [])
}

/** The draft as the app sent it, else what had been written before the server started. */
function draftOf(ask: Ask, order: WorkOrder): Body {
  const { drafts } = ask.var.company
  const draft = drafts.get(order.work_order_id)
  if (isRecord(draft)) return draft
  // A done order gets no prewritten answers, though a draft stored for it is still returned above.
  const checklist = isDone(order) ? [] : writtenAnswers(order)
  return checklist.length ? { checklist, savedAt: order.started_at ?? order.created_at } : {}
}

/** The checklist of a completed order holds what was handed in. */
export function checklistView(ask: Ask, order: WorkOrder): Body[] {
  const items = checklistOf(order)
  if (!isDone(order)) return items.map((item) => ({ ...item }))
  const answers = handedIn(ask.var.company, order)
  // Without a checklist of its own the order keeps that of the app.
  if (!items.length) return answers
  const byId = new Map(answers.map((one) => [textOf(one.item_id), one]))
  // Fields of the answer replace fields of the same name in the item. An item without an answer
  // spreads undefined, which adds nothing.
  return items.map((item) => ({ ...item, ...byId.get(item.item_id) }))
}

/**
 * An order that may not begin yields just that one message, whatever its answers.
 */
function openPoints(ask: Ask, order: WorkOrder, answers: unknown): string[] {
  return mayBegin(ask.var.company, order) ? problems(order, answers) : ['工单尚未通过审批']
}

/**
 * Checks nothing itself: callers must first rule out done orders, or the labour would be booked
 * twice. Hours that are missing, zero or not a number fall back to those on the order, then to
 * 0.5.
 */
function complete(ask: Ask, order: WorkOrder, hours: unknown) {
  const { costs } = ask.var.company
  Object.assign(order, {
    status: 'completed',
    is_completed: true,
    draft_completed: false,
    completed_at: now(),
    actual_hours: Number(hours) || order.actual_hours || 0.5,
    total_items: checklistOf(order).length || order.total_items,
    completed_items: checklistOf(order).length || order.total_items,
  })
  // Built after the update above, so the labour line is made from an order that already has its
  // final hours. It goes in front of the existing lines.
  costs.set(order.work_order_id, [laborLine(order), ...(costs.get(order.work_order_id) ?? [])])
}

export const checklists = () =>
  new Hono<Env>()
    .get('/:id/checklist', (ask) => ask.json({ items: checklistView(ask, orderOf(ask)) }))
    .get('/:id/checklist/draft', (ask) => ask.json(draftOf(ask, orderOf(ask))))
    .post('/:id/checklist/draft', async (ask) => {
      need(ask, 'mobile:inspection:execute')
      const order = orderOf(ask)
      if (isDone(order)) throw new Refusal(409, 'checklist.completed', '点检已提交，不能再修改')
      const draft = await readBody(ask)
      ask.var.company.drafts.set(order.work_order_id, draft)
      // Worked out anew on each save, so taking an answer away turns it false again. The draft is
      // kept either way.
      order.draft_completed = !problems(order, draft.checklist).length
      return ask.json({ success: true })
    })
    .put('/:id/checklist/complete', async (ask) => {
      need(ask, 'mobile:inspection:execute')
      const order = orderOf(ask)
      if (isDone(order)) throw new Refusal(409, 'checklist.completed', '点检已提交')
      const { checklist, actual_hours } = await readBody(ask)
      const errors = openPoints(ask, order, checklist)
      if (errors.length) throw new Refusal(422, { message: errors.join('；'), errors }, errors.join('；'))
      // The answers handed in replace the draft, so the draft route returns them from now on.
      ask.var.company.drafts.set(order.work_order_id, { checklist, savedAt: now() })
      complete(ask, order, actual_hours)
      return ask.json({ success: true, work_order_id: order.work_order_id, completed_at: order.completed_at })
    })
    .put('/group/:group/checklist/complete', async (ask) => {
      need(ask, 'mobile:inspection:execute')
      const { work_orders, validate_only } = await readBody(ask)
      const children = ask.var.company.orders.filter(
        (one) => one.hierarchy_group_id === ask.req.param('group'),
      )
      if (!children.length) throw notFound('组合工单')
      const results = listOf(work_orders).map((entry) => {
        const order = children.find((one) => one.work_order_id === entry.work_order_id)
        // Skipping an order needs a reason of at least five characters, the same measure as for a
        // single item.
        const skips = entry.na_skip === true && textOf(entry.na_reason).length >= 5
        // A done order has no errors, so sending the group again succeeds. For the rest the saved
        // draft counts, not answers inside the entry.
        const errors = !order
          ? ['工单不属于该组合']
          : isDone(order) || skips
            ? []
            : openPoints(ask, order, draftOf(ask, order).checklist)
        return { work_order_id: entry.work_order_id, success: !errors.length, errors, order, entry }
      })
      // Every entry has been judged by now and nothing written, so a trial run can stop here.
      // Otherwise the orders that passed are completed even if others failed.
      if (validate_only !== true) {
        results.forEach(({ success, order, entry }) => {
          // The second isDone test is needed: a done order counts as a success, and an order
          // listed twice was judged twice before its first completion.
          if (!success || !order || isDone(order)) return
          // Where nobody got to, it holds what was entered before, if anything.
          const { checklist } = draftOf(ask, order)
          ask.var.company.drafts.set(order.work_order_id, { checklist: listOf(checklist), savedAt: now() })
          complete(ask, order, entry.actual_hours)
        })
      }
      const succeeded = results.filter((one) => one.success).length
      // With three entries and one failing, succeeded is 2, total 3 and success false. An empty
      // list is no success either.
      return ask.json({
        success: succeeded === results.length && results.length > 0,
        succeeded,
        total: results.length,
        results: results.map(({ work_order_id, success, errors }) => ({ work_order_id, success, errors })),
      })
    })
