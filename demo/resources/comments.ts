/*
 * Lists and adds the remarks on a work order, kept in the company by work order id with each new
 * one at the end.
 */
import { Hono } from 'hono'
import { randomUUID } from 'node:crypto'
import { now } from '../data/clock'
import { readBody, Refusal, textOf, type Env } from '../http'
import { orderOf } from './work-orders'

export const comments = () =>
  new Hono<Env>()
    .get('/:id/comments', (ask) => ask.json(ask.var.company.comments.get(orderOf(ask).work_order_id) ?? []))
    .post('/:id/comments', async (ask) => {
      const { company, person } = ask.var
      const { work_order_id } = orderOf(ask)
      const { content, comment_type } = await readBody(ask)
      // Refused before anything is stored; a missing type, by contrast, becomes general.
      if (!textOf(content)) throw new Refusal(422, 'comment.required', '请填写备注内容')
      const comment = {
        comment_id: `CM-${randomUUID().slice(0, 8)}`,
        content: String(content),
        comment_type: textOf(comment_type) || 'general',
        user_name: person.display_name,
        created_at: now(),
      }
      // Stores a new array instead of extending the old one, and starts from an empty list for the
      // first remark.
      company.comments.set(work_order_id, [...(company.comments.get(work_order_id) ?? []), comment])
      return ask.json(comment, 201)
    })
