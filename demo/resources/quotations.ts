/** Quotations, and the reports on inspections that they often come from. */
import { Hono } from 'hono'
import { aggregateReports as reportsOf } from '../data/aggregate-reports'
import { quotations as quotationsOf } from '../data/quotations'
import { find, type Env } from '../http'

export const quotations = () =>
  new Hono<Env>().get('/:id', (ask) =>
    ask.json({ data: find(quotationsOf(ask.var.company), 'id', ask.req.param('id'), '报价单') }),
  )

export const aggregateReports = () =>
  new Hono<Env>().get('/:id', (ask) =>
    ask.json({ data: find(reportsOf(ask.var.company), 'report_id', ask.req.param('id'), '汇总报告') }),
  )
