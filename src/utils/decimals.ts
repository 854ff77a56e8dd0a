/**
 * A computer makes 2.6999999999999997 of 4.1 - 1.4, and of 0.5 × 12.35 less than 6.175. What was reckoned goes through
 * here, once, before it is shown, compared, sent or stored: money with 2 decimals, a quantity with all that it has.
 */
export function rounded(value: number, decimals = 6): number {
  const unit = 10 ** decimals
  return Math.round(Number((value * unit).toFixed(5))) / unit
}
