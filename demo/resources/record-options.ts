/** Equipment and orders, short, for forms that relate to one. */
import { Hono } from 'hono'
import type { Env } from '../http'

/**
 * Both lists name their fields one by one, so a new field of a record stays out until it is added
 * here. They come whole, in stored order, without paging.
 */
export const recordOptions = () =>
  new Hono<Env>()
    .get('/equipment/options', (ask) =>
      ask.json({
        items: ask.var.company.equipment.map(({ equipment_id, name }) => ({ equipment_id, name })),
      }),
    )
    .get('/work-orders/options', (ask) =>
      ask.json({
        items: ask.var.company.orders.map(({ work_order_id, title, equipment_id }) => ({
          work_order_id,
          title,
          equipment_id,
        })),
      }),
    )
