/*
 * Lists, writes, submits and deletes the records of a shift handover. Reads pass through view,
 * which adds the names of people and department to a copy of the record. Each change to an
 * existing record first passes draft, which demands the right to manage and refuses what is
 * already submitted. Submitting is therefore final here: no route leads back to a draft. Text from
 * the request goes through content, so a new record and a changed one meet the same demands.
 */
import { Hono } from 'hono'
import { addHandover, handovers, written, type Handover } from '../data/handovers'
import type { Company } from '../data/records'
import { contains, find, need, paged, readBody, Refusal, type Ask, type Env } from '../http'

/**
 * The names are looked up on each read and aren't stored, so a renamed person appears under the
 * new name in old records too. If a person or department is no longer found, the name is undefined
 * and drops out of the JSON.
 */
function view({ people, departments }: Company, handover: Handover) {
  const leader = people.find((one) => one.user_id === handover.leader_id)
  const author = people.find((one) => one.user_id === handover.created_by)
  return {
    ...handover,
    leader_username: leader?.username,
    leader_name: leader?.name,
    created_by_username: author?.username,
    created_by_name: author?.name,
    department_name: departments.find((one) => one.department_id === handover.department_id)?.name,
  }
}
type View = ReturnType<typeof view>

const one = (ask: Ask) => find(handovers(ask.var.company), 'handover_id', ask.req.param('id')!, '交接班记录')

/**
 * Checks the right first, then that the record exists, then its state. It returns the stored
 * record and not a copy, so what the callers assign to it is kept.
 */
function draft(ask: Ask): Handover {
  need(ask, 'shift_handover:manage')
  const handover = one(ask)
  if (handover.status !== 'draft') throw new Refusal(409, 'handover.submitted', '已提交的交接班记录不可修改')
  return handover
}

/**
 * The checks run on what written returns and not on the raw body. A refusal happens before
 * anything is stored or changed.
 */
async function content(ask: Ask) {
  const sent = written(await readBody(ask))
  if (!sent.handover_date) throw new Refusal(422, 'handover.date_required', '请选择交接日期')
  if (!sent.main_content) throw new Refusal(422, 'handover.content_required', '请填写交接内容')
  return sent
}

export const shiftHandovers = () =>
  new Hono<Env>()
    .use(async (ask, next) => {
      // Runs ahead of all routes below. Those that change something ask again for the right to
      // manage.
      need(ask, 'shift_handover:view', 'shift_handover:manage')
      await next()
    })
    .get('/', (ask) => {
      const { keyword, start_date, end_date, shift_type, status } = ask.req.query()
      // Dates are compared as text, so both sides need the same form with the year first. Both
      // ends of the period are included, and a filter left empty lets each row through.
      const isWanted = (row: View) =>
        (!start_date || row.handover_date >= start_date) &&
        (!end_date || row.handover_date <= end_date) &&
        (!shift_type || row.shift_type === shift_type) &&
        (!status || row.status === status) &&
        contains(
          keyword,
          row.handover_id,
          row.main_content,
          row.abnormal_description,
          row.leader_name,
          row.created_by_name,
          ...row.pending_items.map(({ item }) => item),
        )
      // The views are made before the filter because the keyword also searches the names of leader
      // and author, which view adds.
      const rows = handovers(ask.var.company).map((row) => view(ask.var.company, row))
      const sorted = rows.filter(isWanted).sort((a, b) => b.handover_date.localeCompare(a.handover_date))
      return ask.json(paged(ask, sorted))
    })
    .get('/:id', (ask) => ask.json(view(ask.var.company, one(ask))))
    .post('/', async (ask) => {
      need(ask, 'shift_handover:manage')
      const { company, person } = ask.var
      return ask.json(view(company, addHandover(company, person, await content(ask))), 201)
    })
    .put('/:id', async (ask) => {
      // The draft is checked before the body is read, so a submitted record is refused whatever
      // the request holds.
      const handover = draft(ask)
      // Changes the stored record in place; its properties that the new content doesn't name keep
      // their values.
      return ask.json(view(ask.var.company, Object.assign(handover, await content(ask))))
    })
    .delete('/:id', (ask) => {
      const all = handovers(ask.var.company)
      // The draft is found before splice runs, so a refusal leaves the list untouched. This needs
      // handovers to return the stored list itself: in a copy the removal would be lost.
      all.splice(all.indexOf(draft(ask)), 1)
      return ask.json({ success: true })
    })
    .post('/:id/submit', (ask) =>
      ask.json(view(ask.var.company, Object.assign(draft(ask), { status: 'submitted' }))),
    )
