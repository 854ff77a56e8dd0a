/** Who works when, some months back and ahead. What begins within some days is published. */
import { dateIn, daysAgo, now } from './clock'
import { perCompany, type Company } from './records'
import type { Person } from './people'

/**
 * Entries stand newest first in a shift's history. The summaries are set only where times were
 * changed.
 */
export interface ShiftChange {
  log_id: string
  action: string
  operator_name: string | null
  operated_at: string
  before_summary?: string
  after_summary?: string
  comment?: string
}

export interface Shift {
  schedule_id: string
  user_id: string
  schedule_date: string
  /** The plant's own clock, without a zone. */
  start_datetime: string
  end_datetime: string
  template_name: string
  template_category: string
  template_color?: string
  status: string
  is_overtime: boolean
  is_holiday: boolean
  cert_status: { missing: string[]; expiring: string[] }
  remark: string
  history: ShiftChange[]
}

const monthsAround = 3
const publishedAhead = 3

/**
 * Name, category, start, end and colour, in the order in which `createShift` takes them apart.
 */
const templates = {
  early: ['早班', 'day', '08:00', '16:00', '#1890ff'],
  late: ['中班', 'evening', '16:00', '00:00', '#52c41a'],
  night: ['夜班', 'night', '22:00', '06:00', undefined],
  extra: ['抢修加班', 'overtime', '18:00', '21:00', undefined],
} as const
type Template = keyof typeof templates

/**
 * One turn lasts eight days. The free day after the night keeps it from running into the early
 * shift with which the turn begins again.
 */
const rota: (Template | null)[] = ['early', 'early', 'late', 'late', null, null, 'night', null]

/** What each month has on the same day, so that one finds it again. */
const special: Record<number, Partial<Shift>> = {
  10: { remark: '下午有吊装作业，请提前到岗。' },
  12: { cert_status: { missing: ['special_equipment', 'electrical'], expiring: ['safety'] } },
  15: { status: 'swapped', remark: '与张强换班' },
  18: { cert_status: { missing: [], expiring: ['safety'] } },
  20: { status: 'leave' },
  24: { is_holiday: true },
}

const addDays = (date: string, days: number) =>
  new Date(Date.parse(date) + days * 86_400_000).toISOString().slice(0, 10)
/**
 * An end that isn't later than the start belongs to the next day: 16:00 to 00:00 and 22:00 to
 * 06:00 both cross midnight. Times of equal width compare correctly as text.
 */
export const timesOf = (date: string, start: string, end: string) => ({
  start_datetime: `${date}T${start}:00`,
  end_datetime: `${end <= start ? addDays(date, 1) : date}T${end}:00`,
})
export const summary = ({ start_datetime, end_datetime }: Pick<Shift, 'start_datetime' | 'end_datetime'>) =>
  `${start_datetime.slice(5, 16).replace('T', ' ')} – ${end_datetime.slice(5, 16).replace('T', ' ')}`

/**
 * The order of the checks matters: the month's last day and the first come before the special
 * days, and the rota fills only what is left.
 */
function shiftsOn(date: string, turn: number): Template[] {
  const day = Number(date.slice(8))
  // The night over the month's end, and the sleep behind it.
  if (addDays(date, 1).endsWith('-01')) return ['night']
  if (day === 1) return []
  // The early shift ends at 16:00 and the extra one starts at 18:00, so the two don't overlap.
  if (day === 10) return ['early', 'extra']
  if (day in special) return ['early']
  // Nobody comes from a night shift into an early one.
  const next = rota[turn % rota.length]
  // Special days have an early shift, so a night that falls on the day before, such as the 9th or
  // the 14th, is dropped.
  return next && !(next === 'night' && day + 1 in special) ? [next] : []
}

function createShift(person: Person, planner: string, date: string, template: Template): Shift {
  const [template_name, template_category, start, end, template_color] = templates[template]
  const isPublished = date <= dateIn(publishedAhead)
  // The category is part of the id because the 10th has two shifts for the same person.
  const id = `SS-${person.user_id.slice(2)}-${date.replaceAll('-', '')}-${template_category}`
  const history: ShiftChange[] = [
    { log_id: `${id}-1`, action: 'create', operator_name: planner, operated_at: daysAgo(75) },
  ]
  if (isPublished) {
    history.unshift({ log_id: `${id}-2`, action: 'publish', operator_name: null, operated_at: daysAgo(2) })
  }
  // The special fields come after the defaults to override them: on the 15th "swapped" replaces
  // "published" or "scheduled". Overtime doesn't take them, so the remark of the 10th stands on
  // the early shift alone.
  return {
    schedule_id: id,
    user_id: person.user_id,
    schedule_date: date,
    ...timesOf(date, start, end),
    template_name,
    template_category,
    template_color,
    status: isPublished ? 'published' : 'scheduled',
    is_overtime: template === 'extra',
    is_holiday: false,
    cert_status: { missing: [], expiring: [] },
    remark: '',
    ...(template !== 'extra' && special[Number(date.slice(8))]),
    history,
  }
}

/**
 * Made once per company and kept, so `adjustShift` can change the shifts in place.
 */
export const shifts = perCompany(({ people }: Company): Shift[] => {
  const today = new Date()
  const first = Date.UTC(today.getUTCFullYear(), today.getUTCMonth() - monthsAround, 1)
  // The end is exclusive, which gives seven whole months. `Date.UTC` carries months beyond
  // December into the next year, and in UTC each day has the 86,400,000 ms that the loop adds.
  const end = Date.UTC(today.getUTCFullYear(), today.getUTCMonth() + monthsAround + 1, 1)
  const planner = people.find((one) => one.permissions.includes('shift_schedule:manage'))!.name!
  const made: Shift[] = []
  for (let time = first; time < end; time += 86_400_000) {
    const date = new Date(time).toISOString().slice(0, 10)
    people.forEach((person, index) => {
      // Days are counted from 1970, so the rota runs on across months. Each person is three days
      // ahead of the one before, which puts eight people in a row at eight different places of the
      // turn.
      const turn = Math.floor(time / 86_400_000) + index * 3
      made.push(...shiftsOn(date, turn).map((template) => createShift(person, planner, date, template)))
    })
  }
  return made
})

/** Whoever is on leave isn't at work. */
export const conflictOf = (all: readonly Shift[], shift: Shift, times: ReturnType<typeof timesOf>) =>
  all.find(
    (one) =>
      one !== shift &&
      one.user_id === shift.user_id &&
      one.status !== 'leave' &&
      one.start_datetime < times.end_datetime &&
      times.start_datetime < one.end_datetime,
  )

export function adjustShift(shift: Shift, person: Person, times: ReturnType<typeof timesOf>) {
  // Has to be taken before the new times are assigned, or both summaries would be the same.
  const before_summary = summary(shift)
  // Only start and end change; the schedule date and the template stay as they were.
  Object.assign(shift, times)
  shift.history.unshift({
    log_id: `${shift.schedule_id}-${shift.history.length + 1}`,
    action: 'update',
    operator_name: person.name ?? person.username,
    operated_at: now(),
    before_summary,
    after_summary: summary(shift),
  })
}
