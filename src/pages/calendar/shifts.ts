/** The user's own shifts, month by month. */
import { computed, shallowRef } from 'vue'
import { known } from '@/composables/reading/known'
import type { Load } from '@/composables/reading/load'
import { apiRequest } from '@/utils/api'
import { enumerated, translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { can } from '@/utils/permissions'
import { query } from '@/utils/server/address'
import { statusOf } from '@/utils/server/failure'
import { readList } from '@/utils/server/replies'
import { asText } from '@/utils/text/as-text'
import { formatTime } from '@/utils/text/format'
import { groupInOrder } from '@/utils/text/group-in-order'
import { serverText } from '@/vocabulary/server-texts'
import { shiftCategory, shiftCertificate, shiftStatus } from '@/vocabulary/workforce'
import { firstDate, writtenDate } from './days'

export interface ShiftSchedule {
  schedule_id?: string
  schedule_date?: string
  start_datetime?: string
  startDateTime?: string
  end_datetime?: string
  created_at?: string
  createdAt?: string
  template_name?: string
  template_color?: string
  template_category?: string
  status?: string
  is_overtime?: boolean
  is_holiday?: boolean
  cert_status?: { missing?: string[]; expiring?: string[] } | null
  remark?: string
}

export const t = (key: string, values?: Record<string, string | number>) =>
  translate(`shiftSchedule.mobile.${key}`, values)

export const shiftDate = (shift: ShiftSchedule): string =>
  firstDate([
    shift.schedule_date,
    shift.start_datetime,
    shift.startDateTime,
    shift.created_at,
    shift.createdAt,
  ])

export const shiftName = (shift: ShiftSchedule): string =>
  serverText(shift.template_name) || t('unnamedShift')

export function shiftColour({ status, template_color, template_category }: ShiftSchedule): string {
  if (status === 'leave' || status === 'swapped') return `var(--tone-${shiftStatus.named(status).tone})`
  return template_color || `var(--tone-${shiftCategory.tag(template_category).tone})`
}

/** HH:mm as written, unless a zone stands behind it: then it is the phone's own time. */
export function clockOf(value: unknown): string {
  const text = asText(value, true)
  const [, written] = /[T\s](\d\d:\d\d)/.exec(text) ?? []
  if (written && !/(Z|[+-]\d\d:?\d\d)$/i.test(text)) return written
  return formatTime(text && new Date(text), 'clock', { empty: '--:--', unreadable: '--:--' })
}

export function shiftTimes({ start_datetime: start, end_datetime: end }: ShiftSchedule): string {
  if (!start) return '-'
  if (!end) return clockOf(start)
  const isSameDay = writtenDate(start) === writtenDate(end)
  return `${clockOf(start)} - ${isSameDay ? clockOf(end) : t('nextDay', { time: clockOf(end) })}`
}

/** What is published is the plan for everybody. */
export const isLocked = (shift: ShiftSchedule): boolean =>
  shiftStatus.is(shift.status, 'published') && !can('shift_schedule:manage')

/** The certificates that a shift asks for: what is missing goes before what runs out. */
export function certificateNotice({ cert_status }: ShiftSchedule) {
  const missing = readList<string>(cert_status?.missing)
  const key = missing.length ? 'certMissing' : 'certExpiring'
  const codes = missing.length ? missing : readList<string>(cert_status?.expiring)
  if (!codes.length) return null
  const names = enumerated(codes.map((code) => shiftCertificate.tag(code).text))
  return {
    tone: key === 'certMissing' ? ('danger' as const) : ('warning' as const),
    title: t(key, { n: codes.length }),
    message: t(`${key}Detail`, { names }),
  }
}

/** By their days, each in the order of the day. A night over the month's end may come with both months. */
export function shiftsByDay(shifts: readonly ShiftSchedule[]): Map<string, ShiftSchedule[]> {
  const all = [...new Map(shifts.map((shift) => [shift.schedule_id ?? shift, shift])).values()]
  const start = (shift: ShiftSchedule) => shift.start_datetime ?? ''
  all.sort((one, other) => (start(one) < start(other) ? -1 : Number(start(one) > start(other))))
  return new Map(groupInOrder(all, shiftDate).map(({ key, rows }) => [key, rows]))
}

export const readMonth = async (month: string): Promise<ShiftSchedule[]> =>
  readList(await apiRequest(`/api/v1/shift-schedules/my${query({ year_month: month })}`))

const monthOf = (month: string): Load<ShiftSchedule[]> =>
  known(`shifts ${month}`, () =>
    readMonth(month).catch((error: unknown) => {
      if (statusOf(error) === 403) return []
      writeLog('error', 'pages/calendar', '[Calendar] shifts not loaded:', error)
      throw error
    }),
  )

const isYoung = 60_000

/** `wanted` names the months that are in sight, the shown one first. */
export function useShifts(wanted: () => string[]) {
  const months = shallowRef(new Map<string, Load<ShiftSchedule[]>>())
  const inSight = () => {
    months.value = new Map(wanted().map((month) => [month, monthOf(month)]))
    return [...months.value.values()]
  }

  const days = computed(() =>
    shiftsByDay([...months.value.values()].flatMap(({ value }) => value.value ?? [])),
  )

  return {
    on: (date: string): ShiftSchedule[] => days.value.get(date) ?? [],
    stateOn(date: string) {
      const month = months.value.get(date.slice(0, 7))
      return {
        refused: false,
        isTooOld: false,
        known: month?.value.value !== undefined,
        failed: month?.failed.value ?? false,
        error: month?.error.value,
        older: month?.older.value ?? ('' as const),
      }
    },
    failed: computed(() => [...months.value.values()].some(({ failed }) => failed.value)),
    async load(): Promise<void> {
      await Promise.all(inSight().map((month, at) => (at ? month.read(isYoung) : month.load())))
    },
    async renew(): Promise<void> {
      await Promise.all(inSight().map((month) => month.renew()))
    },
    /** What the server has confirmed shows at once. */
    change(id: string, change: Partial<ShiftSchedule>): void {
      for (const { value, set } of months.value.values()) {
        if (!value.value?.some((shift) => shift.schedule_id === id)) continue
        set(value.value.map((shift) => (shift.schedule_id === id ? { ...shift, ...change } : shift)))
      }
    },
  }
}
export type Shifts = ReturnType<typeof useShifts>
