/** One spare part in one bin of a count. */
import type { CountLine } from '@/components/count-screen/lines'
import type { PartLabel } from '@/records/part-label'
import { rounded } from '@/utils/decimals'
import { anyHolds, matchExact, standsWhole } from '@/utils/text/match'

export interface PartLine extends CountLine {
  spare_part_id: string
  part_name?: string | null
  part_no?: string | null
  storage_location_id?: string | null
  location_name?: string | null
  location_full_path?: string | null
  unit?: string | null
  expected_quantity?: number | null
  actual_quantity?: number | null
  /** Signed. */
  difference?: number | null
}

type Field = keyof PartLine & string

/** What a typed word is looked for in. */
export const searchedFields: readonly Field[] = [
  'part_name',
  'part_no',
  'spare_part_id',
  'location_name',
  'location_full_path',
]
const partFields: readonly Field[] = ['part_no', 'spare_part_id', 'part_name']
const placeFields: readonly Field[] = ['storage_location_id', 'location_name', 'location_full_path']

const lower = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

function containing<T extends PartLine>(lines: readonly T[], code: string, fields: readonly Field[]): T[] {
  if (!code.trim()) return []
  return lines.filter((line) =>
    anyHolds(
      fields.map((field) => line[field]),
      code,
    ),
  )
}

/** "A-1" is bin A-1 before it is a part of "A-10". */
function inPlace<T extends PartLine>(lines: readonly T[], code: string): T[] {
  const holding = containing(lines, code, placeFields)
  const whole = holding.filter((line) =>
    placeFields.some((field) => standsWhole(lower(line[field]), lower(code))),
  )
  return whole.length ? whole : holding
}

type Scanned<T> =
  | { line: T }
  /** The list is narrowed down to this word. */
  | { found: 'several' | 'place' | 'none'; keyword: string }

/** The line that a label means: the part by its whole code, else by a part of it, then by the place. */
export function findScannedItem<T extends PartLine>(
  lines: readonly T[],
  { partCode, locationCode }: Pick<PartLabel, 'partCode' | 'locationCode'>,
): Scanned<T> {
  if (!partCode) {
    const [first] = inPlace(lines, locationCode)
    const isShown = containing(lines, locationCode, searchedFields).length > 0
    const name = isShown ? locationCode : first?.location_name
    return { found: first ? 'place' : 'none', keyword: name || locationCode }
  }
  const exact = matchExact(lines, partCode, partFields)
  const candidates = exact.length ? exact : containing(lines, partCode, partFields)
  const there = candidates.length > 1 ? inPlace(candidates, locationCode) : []
  const [line, another] = there.length ? there : candidates
  if (line && !another) return { line }
  return { found: line ? 'several' : 'none', keyword: partCode }
}

export const differenceOf = (actual: number, expected: number): number => rounded(actual - expected)

export const resultOf = (difference: number): string =>
  difference > 0 ? 'surplus' : difference < 0 ? 'deficit' : 'matched'
