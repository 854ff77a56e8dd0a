/*
 * Serves a person's notices and notification preferences, and single alerts of equipment. The
 * list, the unread count and read-all share one filter, so the same query covers the same notices
 * in each. Notices are marked as read in place, in the company's own array. Preferences are kept
 * in a map of the world by user id, so they hold whichever company is chosen.
 */
import { Hono } from 'hono'
import { departmentFor, type Person } from '../data/people'
import { sensorAlerts } from '../data/sensor-alerts'
import { find, isRecord, need, notFound, paged, readBody, type Ask, type Env } from '../http'
import type { World } from '../world'
import type { Company } from '../data/records'

const standardPreferences = {
  channels: { in_app: true, websocket: true, email: false, wechat: false, push: true },
  categories: { approval: true, work_order: true, dispatch: true, alert: true, system: true },
  quiet_hours_start: null,
  quiet_hours_end: null,
}

const noticesOf = (company: Company, person: Person) =>
  company.notices.filter((one) => one.user_id === person.user_id)

/**
 * Without exclude_category, excluded is undefined and drops no notice that has a category. If both
 * parameters name the same category, nothing is left.
 */
function asked(ask: Ask) {
  const { category, exclude_category: excluded } = ask.req.query()
  return noticesOf(ask.var.company, ask.var.person).filter(
    (one) => (!category || one.category === category) && one.category !== excluded,
  )
}

export const notifications = (world: World) =>
  new Hono<Env>()
    .get('/', (ask) => ask.json(paged(ask, asked(ask))))
    .get('/unread-count', (ask) => ask.json({ count: asked(ask).filter((one) => !one.is_read).length }))
    .get('/preferences', (ask) =>
      ask.json(world.preferences.get(ask.var.person.user_id) ?? standardPreferences),
    )
    .put('/preferences', async (ask) => {
      const wanted = await readBody(ask)
      const old = world.preferences.get(ask.var.person.user_id) ?? standardPreferences
      // The body counts only if channels and categories are both records; otherwise the old
      // preferences are stored again and returned without an error. The merge is shallow: channels
      // sent as { email: true } replaces the whole old object, and its other four switches are
      // gone.
      const kept = { ...old, ...(isRecord(wanted.channels) && isRecord(wanted.categories) ? wanted : {}) }
      world.preferences.set(ask.var.person.user_id, kept)
      return ask.json(kept)
    })
    // A link may have been meant for somebody else, who then learns no more than the name.
    .get('/landing/:id', (ask) => {
      const id = ask.req.param('id')
      const companies = [...world.companies.values()]
      // The search covers every company, because the link may concern another one than the request
      // has chosen.
      const notice = companies.flatMap((one) => one.notices).find((one) => one.id === id)
      if (!notice) throw notFound('通知')
      const { target_user } = notice
      return ask.json(target_user === ask.var.person.username ? notice : { notification_id: id, target_user })
    })
    .put('/read-all', (ask) => {
      // The query filters apply here too: with category=alert only alerts are marked and other
      // notices stay unread.
      asked(ask).forEach((one) => (one.is_read = true))
      return ask.json({ success: true })
    })
    .put('/:id/read', (ask) => {
      // Looking among the person's own notices keeps one user from marking those of another.
      const notice = find(noticesOf(ask.var.company, ask.var.person), 'id', ask.req.param('id'), '通知')
      notice.is_read = true
      return ask.json({ success: true })
    })

/** Technicians see the alerts of the equipment that their department looks after. */
export const alerts = () =>
  new Hono<Env>().get('/:id', (ask) => {
    const { company, person } = ask.var
    const alert = find(sensorAlerts(company), 'alert_id', ask.req.param('id'), '报警')
    const equipment = find(company.equipment, 'equipment_id', alert.equipment_id, '设备')
    // The department comes from the equipment, not from the alert. Someone of that department
    // needs no permission; anyone else needs equipment:update.
    if (departmentFor(company.departments, equipment).department_id !== person.department_id) {
      need(ask, 'equipment:update')
    }
    return ask.json(alert)
  })
