/** The user sets when an own shift begins and ends. */
import { shallowReactive, shallowRef } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { useBusyRows } from '@/composables/screen/busy'
import { merging } from '@/composables/writing/merging'
import { failureWords } from '@/composables/writing/failure-words'
import { useSureWrite } from '@/composables/writing/sure-write'
import { toast } from '@/platform/messages/toast'
import { labelled } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { requirePermission } from '@/utils/permissions'
import { path } from '@/utils/server/address'
import { formatTime, parseYmd, readTime, ymd } from '@/utils/text/format'
import { soon } from '@/utils/within'
import {
  clockOf,
  isLocked,
  readMonth,
  shiftDate,
  shiftName,
  shiftTimes,
  t,
  type Shifts,
  type ShiftSchedule,
} from './shifts'

const two = (number: number) => String(number).padStart(2, '0')
export const hours = Array.from({ length: 24 }, (_, hour) => two(hour))
/**
 * "00" to "55", the same steps that roundedTime yields.
 */
export const minutes = Array.from({ length: 12 }, (_, step) => two(step * 5))

/** To the nearest five minutes, within the same hour. */
export function roundedTime(time: string, otherwise = '08:00'): string {
  // What isn't written as HH:MM, such as "--:--", gives way to `otherwise`.
  const [hour, minute] = (/^\d\d:\d\d$/.test(time) ? time : otherwise).split(':')
  // Minute 58 would round to 60, which is no minute: the limit of 55 makes 07:58 into 07:55. 07:03
  // becomes 07:05.
  return `${hour}:${two(Math.min(55, Math.round(Number(minute) / 5) * 5))}`
}

/**
 * Both are HH:MM with two digits each: nightsOf compares them as text.
 */
interface Times {
  start: string
  end: string
}

/** The midnights within a shift. One that ends when it begins lasts a whole day, a longer one keeps its days. */
export function nightsOf({ start_datetime, end_datetime }: ShiftSchedule, { start, end }: Times): number {
  // Only the dates count here. A missing one gives NaN, which fails the comparison below and
  // leaves the decision to the clock times.
  const [first, last] = [start_datetime, end_datetime].map((time) => Date.parse(formatTime(time, 'date')))
  const nights = (last! - first!) / 86_400_000
  // Friday 18:00 to Monday 08:00 has three nights and keeps them when the end moves to 07:00. With
  // fewer than two the clock decides: 22:00 to 06:00 gives 1, 08:00 to 16:00 gives 0.
  return nights > 1 ? nights : Number(end <= start)
}

/** Null for a shift without a readable day. */
export function adjustedTimes(shift: ShiftSchedule, times: Times) {
  const date = parseYmd(shift.schedule_date || shiftDate(shift))
  if (!date) return null
  // Date carries a day past the end of the month over: one night after 2025-12-31 is 2026-01-01.
  // Counting days instead of hours keeps this right when the clocks change.
  const last = new Date(date.getFullYear(), date.getMonth(), date.getDate() + nightsOf(shift, times))
  return {
    start_datetime: `${ymd(date)}T${times.start}:00`,
    end_datetime: `${ymd(last)}T${times.end}:00`,
  }
}

export const tellLocked = () =>
  confirm({ title: t('adjustTitle'), message: t('publishedLocked'), cancel: false })

/**
 * The form writes into `start` and `end`, and submit() passes the whole object on as its Times.
 */
interface Adjustment extends Times {
  shift: ShiftSchedule
  /** As it was opened, and as it was sent from here. */
  before: Times[]
}

/** As the form has them first. */
function timesOf(shift: ShiftSchedule): Times {
  // An unreadable start becomes 08:00. An unreadable end takes the start, which nightsOf counts as
  // a whole day.
  const start = roundedTime(clockOf(shift.start_datetime))
  return { start, end: roundedTime(clockOf(shift.end_datetime), start) }
}

export function useAdjusting(shifts: Shifts) {
  const open = shallowRef<Adjustment | null>(null)
  const sending = useBusyRows()
  const write = useSureWrite<true>()
  const say = (text: string) => toast(text, { duration: 2500 })

  // Looks through the whole month of the shift. Undefined when the shift is no longer in it.
  const readShift = async ({ shift }: Adjustment, id: string) =>
    (await readMonth(shiftDate(shift).slice(0, 7))).find((one) => one.schedule_id === id)

  /** Asks before what somebody else has made of the shift since it was opened is replaced. */
  async function mayReplace(own: Adjustment, id: string): Promise<boolean> {
    // Taken before the first wait, so what is typed meanwhile doesn't mix into the comparison.
    const { shift, start, end, before } = own
    const now = await soon(readShift(own, id))
    const { fields, mayReplace: ask } = merging()
    // Half of each would be a shift that nobody has meant.
    const whole = (times: Times) => ({ times: `${times.start} ${times.end}` })
    // Without a current shift there is nothing to compare, and no field is handed over.
    if (now) {
      const name = labelled(shiftName(shift), shiftTimes(now))
      // Whoever confirms times as they were means them too.
      fields(whole(timesOf(now)), whole({ start, end }), [{ times: '' }, ...before.map(whole)], {
        times: name,
      })
    }
    if (!(await ask())) return false
    // Noted before the write: if its reply is lost and the user tries again with other times,
    // those found on the server count as their own and not as somebody else's.
    own.before = [...before, { start, end }]
    return true
  }

  async function send(own: Adjustment, id: string, times: NonNullable<ReturnType<typeof adjustedTimes>>) {
    const words = failureWords()
    if (!(await mayReplace(own, id))) return
    // Compares instants, not texts, because the server may write the same time in another zone. A
    // shift that wasn't found has no times and so never passes as adjusted.
    const isSame = (time: unknown, sent: string) => readTime(time)?.getTime() === readTime(sent)?.getTime()
    const isAdjusted = (now?: ShiftSchedule) =>
      isSame(now?.start_datetime, times.start_datetime) && isSame(now?.end_datetime, times.end_datetime)
    try {
      // The key holds the shift and its times, so other times make another write. The last
      // function looks whether the times have arrived although the reply hasn't; undefined means
      // they can't be confirmed.
      await write(
        JSON.stringify([id, times]),
        async () => {
          await MobileAuth.put(path`/api/v1/shift-schedules/${id}`, times)
          return true
        },
        async () => isAdjusted(await readShift(own, id)) || undefined,
      )
    } catch (error) {
      // The form stays open with its times, and the shown shifts stay as they were.
      writeLog('error', 'pages/calendar', '[Calendar] shift not adjusted:', error)
      const status = { 403: t('noAdjustPerm'), 409: t('conflict') }
      say(words(error, t('adjustFailed'), status))
      return
    }
    say(t('adjustSuccess'))
    // Another shift may be open by now.
    if (open.value === own) open.value = null
    // Also when the form was closed meanwhile: the shift has changed all the same.
    shifts.change(id, times)
  }

  // Asks about the open shift only: another one that is still being sent doesn't block this form.
  const isSending = () => sending.isBusy(open.value?.shift.schedule_id ?? '')

  return {
    open,
    isSending,
    isUnsaved(): boolean {
      if (!open.value || isSending()) return false
      const { shift, start, end } = open.value
      // Compared with the rounded times: a shift from 08:02, shown as 08:00, isn't unsaved just by
      // being opened.
      const opened = timesOf(shift)
      return start !== opened.start || end !== opened.end
    },
    start(shift: ShiftSchedule): void {
      if (!requirePermission('shift_schedule:self_adjust_time', 'shiftSchedule.mobile.noAdjustPerm')) return
      if (isLocked(shift)) {
        void tellLocked()
        return
      }
      const times = timesOf(shift)
      // Only the form's own fields are reactive, the shift inside stays a plain object. `before`
      // begins with the rounded times, so 08:02 on the server still matches the 08:00 shown.
      open.value = shallowReactive({ shift, ...times, before: [times] })
    },
    close(): void {
      // Doesn't stop a write under way: its message still comes.
      open.value = null
    },
    async submit(): Promise<void> {
      const own = open.value
      if (!own) return
      // Worked out before anything is awaited, so later typing doesn't change what is sent.
      const times = adjustedTimes(own.shift, own)
      const id = own.shift.schedule_id
      if (id && times) await sending.run(id, () => send(own, id, times))
      else say(t('adjustFailed'))
    },
  }
}
