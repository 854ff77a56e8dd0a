/** What lines of goods come to, as long as their quantities and prices are being typed. */
import { typedNumber } from '@/utils/text/typed-number'

interface TypedLine {
  quantity: string
  unit_price: string
}

/** NaN, shown as "-", while something in it can't be read. */
export const typedAmount = ({ quantity, unit_price }: TypedLine): number =>
  typedNumber(quantity) * typedNumber(unit_price)

export const typedTotal = (lines: readonly TypedLine[]): number =>
  lines.reduce((sum, line) => sum + typedAmount(line), 0)
