import { Hono } from 'hono'
import { quotations as quotationsOf } from '../data/quotations'
import { find, type Env } from '../http'

export const quotations = () =>
  new Hono<Env>().get('/:id', (ask) =>
    ask.json({ data: find(quotationsOf(ask.var.company), 'id', ask.req.param('id'), '报价单') }),
  )
