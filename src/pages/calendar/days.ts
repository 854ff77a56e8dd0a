/** On which day something lies, and how that day is written. */
import { asText } from '@/utils/text/as-text'
import { getCurrentLocale, translate } from '@/utils/i18n'
import { buildMonthGrid } from '@/utils/text/month-grid'

/** The date that stands in the text, '' without one: no zone moves it to another day. */
export function writtenDate(value: unknown): string {
  const [, year, month, day] =
    /^(\d{4})(?:-(?=\d\d-\d\d)|[/.](?=\d{1,2}[/.]))(\d{1,2})[-/.](\d{1,2})/.exec(asText(value)) ?? []
  return year ? `${year}-${month!.padStart(2, '0')}-${day!.padStart(2, '0')}` : ''
}

export const firstDate = (values: readonly unknown[]): string => values.map(writtenDate).find(Boolean) ?? ''

/** "3月5日", in English "3/5". */
export function dayText(date: string): string {
  const [, month, day] = date.split('-').map(Number)
  if (!day) return '-'
  return getCurrentLocale().startsWith('en')
    ? `${month}/${day}`
    : `${month}${translate('tasks.monthSuffix')}${day}日`
}

/** YYYY-MM of all days that a month's six weeks show, and of the chosen one: the shown month first. */
export function monthsInSight(month: Date, chosen: string): string[] {
  const grid = buildMonthGrid(month, chosen, 0)
  const days = [grid.find(({ inMonth }) => inMonth)!, grid[0]!, grid.at(-1)!].map(({ date }) => date)
  return [...new Set([...days, chosen].map((date) => date.slice(0, 7)))]
}

/** The earliest of the days that a month's six weeks show, and the chosen one. */
export const firstInSight = (month: Date, chosen: string): string =>
  [buildMonthGrid(month, chosen, 0)[0]!.date, chosen].sort()[0]!
