/*
 * Shows people their shifts by month, and lets them read the history of a shift and move its
 * times. Both routes for a single shift fetch it through ownShift, which decides who may touch it.
 * A change passes permission, state, format and conflict checks in that order before adjustShift
 * writes it.
 */
import { Hono } from 'hono'
import { adjustShift, conflictOf, shifts, type Shift } from '../data/shifts'
import { find, need, readBody, Refusal, textOf, type Ask, type Env } from '../http'

/**
 * The history is left out here because it has a route of its own.
 */
const view = ({ history: _, ...shift }: Shift) => shift

function ownShift(ask: Ask): Shift {
  const shift = find(shifts(ask.var.company), 'schedule_id', ask.req.param('id')!, '班次')
  // Somebody else's shift is open only to those who may manage schedules.
  if (shift.user_id !== ask.var.person.user_id) need(ask, 'shift_schedule:manage')
  return shift
}

/**
 * Full minutes without a time zone. The fixed width also lets two times be compared as text.
 */
const localTime = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:00$/

export const shiftSchedules = () =>
  new Hono<Env>()
    .get('/my', (ask) => {
      need(ask, 'shift_schedule:my_view')
      // The hyphen added below makes "2025-03" match "2025-03-14" as a whole month.
      const month = textOf(ask.req.query('year_month'))
      const { company, person } = ask.var
      const own = shifts(company).filter(
        (one) => one.user_id === person.user_id && one.schedule_date.startsWith(`${month}-`),
      )
      return ask.json({ items: own.map(view), total: own.length })
    })
    .get('/:id/history', (ask) => ask.json({ items: ownShift(ask).history }))
    .put('/:id', async (ask) => {
      need(ask, 'shift_schedule:self_adjust_time')
      const shift = ownShift(ask)
      // Once published, even one's own shift needs the manage permission.
      if (shift.status === 'published') need(ask, 'shift_schedule:manage')
      const body = await readBody(ask)
      const times = {
        start_datetime: textOf(body.start_datetime),
        end_datetime: textOf(body.end_datetime),
      }
      // An end equal to the start is refused. A night shift from 22:00 to 06:00 passes, as its end
      // carries the next day's date.
      if (
        !Object.values(times).every((time) => localTime.test(time)) ||
        times.end_datetime <= times.start_datetime
      ) {
        throw new Refusal(422, 'shift.invalid_time', '班次时间不正确')
      }
      // The conflict is looked for before anything is written, so a refused change leaves the
      // shift as it was.
      const other = conflictOf(shifts(ask.var.company), shift, times)
      if (other) throw new Refusal(409, 'shift.conflict', `与${other.template_name}时间冲突`)
      adjustShift(shift, ask.var.person, times)
      return ask.json(view(shift))
    })
