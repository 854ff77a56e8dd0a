/** What a list is narrowed down to: a period, and a choice such as the customer. */
import { ymd } from '@/utils/text/format'

export interface Period {
  /** YYYY-MM-DD or ''. */
  from: string
  to: string
  /** '' is every one. */
  choice: string
  /** What the choice is called, also when the list of choices is missing. */
  name: string
}

export const emptyPeriod = (): Period => ({ from: '', to: '', choice: '', name: '' })

export function thisMonth(): Period {
  const now = new Date()
  const [year, month] = [now.getFullYear(), now.getMonth()]
  return { ...emptyPeriod(), from: ymd(new Date(year, month, 1)), to: ymd(new Date(year, month + 1, 0)) }
}

export const isNarrowed = ({ from, to, choice }: Period): boolean => Boolean(from || to || choice)

export const isBackwards = ({ from, to }: Period): boolean => Boolean(from && to && from > to)

/** "Harbour Ltd. · 2026-03-01 ~ 2026-03-31"; '' when nothing is narrowed down. */
export function periodText({ from, to, choice, name }: Period): string {
  const days = (from || to) && `${from || '…'} ~ ${to || '…'}`
  return [name || choice, days].filter(Boolean).join(' · ')
}
