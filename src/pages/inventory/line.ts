/** One piece of equipment in a count: what the books say, and what was found. */
import type { CountLine } from '@/components/count-screen/lines'
import { decodeScanned, scanKeywords } from '@/records/equipment-label'
import { matchContained } from '@/utils/text/match'
import { countStatus } from '@/vocabulary/equipment-status'
import { equipmentCount } from '@/vocabulary/stock'

export interface EquipmentLine extends CountLine {
  equipment_id: string
  equipment_name?: string | null
  location_name?: string | null
  expected_location_id?: string | null
  expected_status?: string | null
  actual_location_id?: string | null
  actual_location_name?: string | null
  actual_status?: string | null
}

/** Recorded, and something else than the books say. */
export const isElsewhere = (line: EquipmentLine): boolean =>
  Boolean(line.actual_location_id) && line.actual_location_id !== line.expected_location_id
export const isInOtherState = (line: EquipmentLine): boolean =>
  Boolean(line.actual_status) &&
  countStatus.read(line.actual_status) !== countStatus.read(line.expected_status)

/** The result, and beside it each difference by itself. */
export function resultTags(line: EquipmentLine) {
  const { named, tag, is } = equipmentCount
  return [
    ...(is(line.result, 'location_mismatch', 'status_mismatch') ? [] : [tag(line.result)]),
    ...(isElsewhere(line) ? [named('location_mismatch')] : []),
    ...(isInOtherState(line) ? [named('status_mismatch')] : []),
  ]
}

/**
 * The line of the equipment that a label means: the one whose code it names, else the one whose code stands in its
 * text. The label of a component never means the equipment that it belongs to.
 */
export function lineOnLabel<T extends EquipmentLine>(lines: readonly T[], scanned: string): T | undefined {
  const words = scanKeywords(scanned).sort((one, other) => other.length - one.length)
  return (
    words.map((word) => lines.find((line) => line.equipment_id === word)).find(Boolean) ??
    matchContained(lines, decodeScanned(scanned), 'equipment_id')
  )
}

/** What is sent of a finding, and what the line shows until the server has judged it. */
export function findingOf(
  line: EquipmentLine,
  { place, status, remark }: { place: string; status: string; remark: string },
  placeName: string,
): [body: Record<string, string | null>, shown: Partial<EquipmentLine>] {
  const body = { actual_location_id: place || null, actual_status: status || null, remark: remark || null }
  const found = { ...line, ...body }
  const result =
    (place || null) !== (line.expected_location_id || null)
      ? 'location_mismatch'
      : isInOtherState(found)
        ? 'status_mismatch'
        : 'matched'
  return [body, { actual_location_name: placeName || null, result }]
}
