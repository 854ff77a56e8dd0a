/** Health scores from 0 to 100. The popup judges more strictly than the cards of the equipment map. */
import type { Tone } from './tone'

export type Health = 'excellent' | 'good' | 'warning' | 'danger'

const judge = (score: unknown, [excellent, good, warning]: readonly [number, number, number]): Health => {
  const value = Number(score) || 0
  if (value >= excellent) return 'excellent'
  if (value >= good) return 'good'
  return value >= warning ? 'warning' : 'danger'
}

export const popupHealth = (score: unknown) => judge(score, [90, 75, 60])
export const cardHealth = (score: unknown) => judge(score, [80, 60, 40])

export const healthTones: Readonly<Record<Health, Tone>> = {
  excellent: 'success',
  good: 'info',
  warning: 'amber',
  danger: 'danger',
}
