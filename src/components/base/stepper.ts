export interface StepperRules {
  min?: number
  max?: number
  step?: number
  /** What "+" makes of an empty field. */
  start?: number
}

/** 0.1 + 0.2 is 0.3 here. */
const tidy = (value: number): number => Number(value.toFixed(6))

function within(value: number, { min = 0, max = Infinity }: StepperRules): number {
  return tidy(Math.min(Math.max(value, min), max))
}

export function stepped(value: number | null, direction: 1 | -1, rules: StepperRules): number {
  const { step = 1, start = 1 } = rules
  if (value === null) return within(direction > 0 ? start : 0, rules)
  return within(value + direction * step, rules)
}
