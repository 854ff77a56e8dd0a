import { parseYmd, todayYmd, ymd } from './format'

interface DayCell {
  /** YYYY-MM-DD */
  date: string
  day: number
  /** Days of the neighbouring months are muted, but can be chosen. */
  inMonth: boolean
  isToday: boolean
  isSelected: boolean
}

/** 0 Sunday, 1 Monday */
export type WeekStart = 0 | 1

/** Six weeks, from the one that holds the month's first day. Without a readable date today is selected. */
export function buildMonthGrid(month: Date, selected: string, weekStart: WeekStart): DayCell[] {
  const today = todayYmd()
  const marked = readDate(selected) || today
  const [year, index] = [month.getFullYear(), month.getMonth()]
  const lead = (new Date(year, index, 1).getDay() - weekStart + 7) % 7
  return Array.from({ length: 42 }, (_, at) => {
    const day = new Date(year, index, 1 - lead + at)
    const date = ymd(day)
    return {
      date,
      day: day.getDate(),
      inMonth: day.getMonth() === index,
      isToday: date === today,
      isSelected: date === marked,
    }
  })
}

/** The date at the start of a text, '' when there is none. */
export function readDate(text: string): string {
  const day = parseYmd(text.slice(0, 10))
  return day ? ymd(day) : ''
}

/** The first day of the date's month; of the current one without a readable date. */
export function monthOf(text: string): Date {
  const day = parseYmd(text.slice(0, 10)) ?? new Date()
  return new Date(day.getFullYear(), day.getMonth(), 1)
}

export const addMonths = (month: Date, by: number): Date =>
  new Date(month.getFullYear(), month.getMonth() + by, 1)

/** "2026年03月", or "2026-03" in languages without a word behind the year. */
export function monthTitle(month: Date, yearSuffix: string, monthSuffix: string): string {
  const number = String(month.getMonth() + 1).padStart(2, '0')
  const year = month.getFullYear()
  return yearSuffix ? `${year}${yearSuffix}${number}${monthSuffix}` : `${year}-${number}`
}

/** Seven labels from one text: parted by commas, else cut into equal pieces. */
export function splitWeekLabels(text: string): string[] {
  if (text.includes(',')) return text.split(',')
  const size = Math.floor(text.length / 7)
  return Array.from({ length: 7 }, (_, at) => text.slice(at * size, (at + 1) * size))
}
