/** What lines of goods come to, as long as their quantities and prices are being typed. */
import { labelled, translate } from '@/utils/i18n'
import { numberProblem, typedNumber } from '@/utils/text/typed-number'

interface TypedLine {
  quantity: string
  unit_price: string
}

/** NaN, shown as "-", while something in it can't be read. */
export const typedAmount = ({ quantity, unit_price }: TypedLine): number =>
  typedNumber(quantity) * typedNumber(unit_price)

export const typedTotal = (lines: readonly TypedLine[]): number =>
  lines.reduce((sum, line) => sum + typedAmount(line), 0)

/** Names what keeps a line from being saved, '' when nothing does. */
export function lineProblem(
  { quantity, unit_price }: TypedLine,
  name: string,
  labels: { quantity: string; price: string },
): string {
  if (typedNumber(quantity) === 0) {
    return labelled(name, translate('workorderDetail.costSection.quantityInvalid'))
  }
  return (
    numberProblem(quantity, `${name} · ${labels.quantity}`) ||
    numberProblem(unit_price, `${name} · ${labels.price}`)
  )
}
