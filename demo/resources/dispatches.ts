import { Hono } from 'hono'
import { dispatchesFrom } from '../data/dispatches'
import { need, type Env } from '../http'
import type { World } from '../world'

export const dispatches = (world: World) => {
  const incoming = new Map(
    [...world.companies.values()].map((company) => [
      company,
      [...world.companies.values()].filter((one) => one !== company).flatMap(dispatchesFrom),
    ]),
  )
  return new Hono<Env>().get('/dispatches/pending', (ask) => {
    need(ask, 'workorder:update')
    return ask.json({ items: incoming.get(ask.var.company) })
  })
}
