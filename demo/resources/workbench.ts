/*
 * Serves one person's start page and bookmarks as a Hono router. Its handlers read the company and
 * the person from the request's context, so both must be set before a request gets here. Order
 * figures are counted afresh from the company's orders on each call. Favorites sit in one list per
 * company, which its people share: reads go through a filter by owner, while additions and
 * removals change the shared list.
 */
import { Hono } from 'hono'
import { randomUUID } from 'node:crypto'
import type { WorkOrder } from '@/types'
import { now } from '../data/clock'
import { isDone } from '../data/orders'
import { find, isRecord, readBody, Refusal, textOf, type Ask, type Env } from '../http'
import { orderView } from '../data/order-view'

const kinds = ['work_order', 'work_order_group', 'equipment', 'knowledge', 'pdf_document']

/**
 * The result is a new array, so a change to it would be lost; writers must change
 * `company.favorites` itself.
 */
const favoritesOf = (ask: Ask) =>
  ask.var.company.favorites.filter((one) => one.user_id === ask.var.person.user_id)

const favoriteOf = (ask: Ask, type: unknown, id: unknown) =>
  favoritesOf(ask).find((one) => one.target_type === type && one.target_id === id)

const isOpen = ({ status }: WorkOrder) => status === 'pending' || status === 'in-progress'
/**
 * Sorts a copy, latest first, and leaves the company's own order alone. Times are compared as
 * text, which needs them all in one sortable format.
 */
const newest = (orders: WorkOrder[], time: 'created_at' | 'completed_at') =>
  orders.toSorted((a, b) => textOf(b[time]).localeCompare(textOf(a[time])))
/** Nobody is late for a day that isn't set. */
const isLate = ({ scheduled_end: end }: WorkOrder, at: unknown) => Boolean(end) && textOf(end) < textOf(at)
/**
 * Keeps one decimal: 2 of 3 gives 666.67, rounded to 667, then 66.7. A whole of 0 gives 0 instead
 * of NaN.
 */
const percent = (part: number, whole: number) => (whole ? Math.round((part / whole) * 1000) / 10 : 0)

export const workbench = () =>
  new Hono<Env>()
    .get('/overview', (ask) => {
      const { company, person } = ask.var
      const mine = company.orders.filter((one) => one.assigned_to === person.user_id)
      const open = newest(mine.filter(isOpen), 'created_at').map((one) => ({
        ...orderView(company, one),
        is_overdue: isLate(one, now()),
      }))
      // A finished order is measured against its own completion time, not the present, so it
      // doesn't turn late afterwards.
      const done = newest(mine.filter(isDone), 'completed_at').map((one) => ({
        ...orderView(company, one),
        on_time: !isLate(one, one.completed_at),
      }))
      // `completion_rate` divides by open plus done, not by `total_assigned`: with 10 assigned, 3
      // open and 6 done it is 66.7, not 60.
      return ask.json({
        pending_work_orders: {
          items: open,
          total: open.length,
          overdue_count: open.filter((one) => one.is_overdue).length,
        },
        stats: {
          total_assigned: mine.length,
          total_pending: open.length,
          total_completed: done.length,
          completion_rate: percent(done.length, open.length + done.length),
          on_time_rate: percent(done.filter((one) => one.on_time).length, done.length),
        },
        recent_completed: { items: done.slice(0, 10) },
        favorites: { items: favoritesOf(ask) },
      })
    })
    .get('/favorites', (ask) => ask.json({ items: favoritesOf(ask) }))
    .get('/favorites/check', (ask) => {
      const found = favoriteOf(ask, ask.req.query('target_type'), ask.req.query('target_id'))
      return ask.json({ is_favorited: Boolean(found), favorite_id: found?.favorite_id ?? null })
    })
    .post('/favorites', async (ask) => {
      const { target_type, target_id, target_title, target_metadata } = await readBody(ask)
      if (!kinds.includes(textOf(target_type)) || !textOf(target_id)) {
        throw new Refusal(422, 'favorite.invalid_target', '无法收藏该内容')
      }
      // Adding the same target again returns the first favorite with status 200 and makes no
      // second one.
      const old = favoriteOf(ask, target_type, target_id)
      if (old) return ask.json(old)
      const favorite = {
        favorite_id: `FAV-${randomUUID().slice(0, 8)}`,
        user_id: ask.var.person.user_id,
        target_type: textOf(target_type),
        target_id: textOf(target_id),
        target_title: textOf(target_title),
        target_metadata: isRecord(target_metadata) ? target_metadata : {},
        created_at: now(),
      }
      ask.var.company.favorites.unshift(favorite)
      return ask.json(favorite, 201)
    })
    .delete('/favorites/:id', (ask) => {
      const { company } = ask.var
      // Looks among the caller's own favorites only, so the id of another person's favorite
      // removes nothing.
      const favorite = find(favoritesOf(ask), 'favorite_id', ask.req.param('id'), '收藏')
      company.favorites = company.favorites.filter((one) => one !== favorite)
      return ask.json({ success: true })
    })
