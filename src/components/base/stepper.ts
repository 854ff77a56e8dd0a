/*
 * Works out the next value for "+" and "-", rounded and kept within the limits.
 */
import { rounded } from '@/utils/decimals'

interface StepperRules {
  min?: number
  max?: number
  step?: number
  /** What "+" makes of an empty field. */
  start?: number
}

function within(value: number, { min = 0, max = Infinity }: StepperRules): number {
  return rounded(Math.min(Math.max(value, min), max))
}

export function stepped(value: number | null, direction: 1 | -1, rules: StepperRules): number {
  const { step = 1, start = 1 } = rules
  // "-" on an empty field gives 0, or `min` where that is higher.
  if (value === null) return within(direction > 0 ? start : 0, rules)
  return within(value + direction * step, rules)
}
