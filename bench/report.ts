/** What was measured, of the app and of the bare page, in the same order. */
export interface Result {
  what: string
  unit: 'kB' | 'ms' | '% dropped'
  app: number[]
  bare: number[]
  /** The most that the app should need: a number, or how many times as much as the bare page. */
  target?: { most: number } | { times: number }
}

/** The value below which this part of the values lies. */
function quantile(values: number[], part: number): number {
  const sorted = values.toSorted((one, other) => one - other)
  const place = (sorted.length - 1) * part
  const below = sorted[Math.floor(place)]!
  return below + (sorted[Math.ceil(place)]! - below) * (place % 1)
}
const median = (values: number[]) => quantile(values, 0.5)

function numbers(values: number[], unit: Result['unit']): string {
  const text = (value: number) => value.toFixed(unit === 'kB' ? 1 : 0)
  const middle = `${text(median(values))} ${unit}`
  if (values.length === 1) return middle
  return `${middle} (${text(quantile(values, 0.25))}–${text(quantile(values, 0.75))})`
}

function verdict({ app, bare, target, unit }: Result): string {
  if (!target) return ''
  if ('most' in target) {
    return `${median(app) <= target.most ? 'met' : 'MISSED'}: at most ${target.most} ${unit}`
  }
  const times = median(app) / median(bare)
  return `${times <= target.times ? 'met' : 'MISSED'}: ${times.toFixed(2)} × the bare page, at most ${target.times} ×`
}

export function print(results: Result[]): void {
  const lines = [
    ['', 'app', 'bare page', 'target'],
    ...results.map((result) => [
      result.what,
      numbers(result.app, result.unit),
      numbers(result.bare, result.unit),
      verdict(result),
    ]),
  ]
  const widths = lines[0]!.map((_, column) => Math.max(...lines.map((line) => line[column]!.length)))
  console.log('\nMedian (middle half) in Chromium, the processor slowed four times:\n')
  for (const line of lines) {
    console.log(
      line
        .map((cell, column) => cell.padEnd(widths[column]!))
        .join('   ')
        .trimEnd(),
    )
  }
}
