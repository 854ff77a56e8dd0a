/** Counts of equipment and of spare parts: what the books expect, and what somebody found. */
import type { Equipment } from '@/types'
import { rounded } from '@/utils/decimals'
import { dateIn } from './clock'
import { putInto } from './parts'
import { perCompany, type Company } from './records'

interface Task<Line> {
  inventory_id: string
  name: string
  planned_date: string | null
  status: 'in_progress' | 'completed'
  lines: Line[]
}

export interface EquipmentLine {
  id: string
  equipment_id: string
  equipment_name: string
  expected_location_id: string
  location_name: string
  expected_status: string
  actual_location_id: string | null
  actual_location_name: string | null
  /**
   * A Chinese word as in statusWords, whereas expected_status keeps the code of the equipment
   * record.
   */
  actual_status: string | null
  remark: string | null
  result: 'pending' | 'matched' | 'deficit' | 'location_mismatch' | 'status_mismatch'
}

export interface PartLine {
  id: string
  spare_part_id: string
  part_name: string
  part_no: string
  storage_location_id: string
  location_name: string
  location_full_path: string
  unit: string
  expected_quantity: number
  actual_quantity: number | null
  /**
   * Found minus expected: negative when something is missing, and 0 until somebody counts.
   */
  difference: number
  remark: string | null
  result: 'pending' | 'matched' | 'surplus' | 'deficit' | 'not_counted'
}

export type EquipmentCount = Task<EquipmentLine>
export type PartCount = Task<PartLine>

const equipmentLine = (one: Equipment, index: number): EquipmentLine => ({
  id: `EL-${index + 1}`,
  equipment_id: one.equipment_id,
  equipment_name: one.name!,
  expected_location_id: one.location_id!,
  location_name: one.location_name!,
  expected_status: one.status!,
  actual_location_id: null,
  actual_location_name: null,
  actual_status: null,
  remark: null,
  result: 'pending',
})

/** The Chinese words in which counts are stored, by those of the equipment records. */
export const statusWords: Record<string, string> = {
  RUNNING: '运行',
  STOPPED: '停机',
  MAINTENANCE: '维护',
  FAULT: '故障',
  IDLE: '待机',
  RESERVED: '预留',
}

/**
 * Writes down what was found for one line and derives its result. A later call overwrites all of
 * it, so a line can be recorded again.
 */
export function recordEquipment(
  { places }: Company,
  line: EquipmentLine,
  found: { place: string | null; status: string | null; remark: string | null },
) {
  line.actual_location_id = found.place
  // A place that the company doesn't know keeps its id but gets no name.
  line.actual_location_name = places.find((one) => one.location_id === found.place)?.name ?? null
  line.actual_status = found.status
  line.remark = found.remark
  const isElsewhere = found.place !== line.expected_location_id
  // The expected code is translated before it is compared: RUNNING matches 运行.
  const isOther = found.status !== statusWords[line.expected_status]
  // The first difference decides. Without a place the piece counts as missing, whatever its
  // status, and a wrong place hides a wrong status. A piece expected as RUNNING and found in its
  // place as 停机 is a status_mismatch.
  line.result = !found.place
    ? 'deficit'
    : isElsewhere
      ? 'location_mismatch'
      : isOther
        ? 'status_mismatch'
        : 'matched'
}

export function recordQuantity(line: PartLine, quantity: number, remark: string | null) {
  line.actual_quantity = quantity
  // Rounded before its sign is read. Otherwise a count of 0.1 + 0.2 against 0.3 would be a surplus
  // of some 5.5e-17.
  line.difference = rounded(quantity - line.expected_quantity)
  line.remark = remark
  line.result = line.difference > 0 ? 'surplus' : line.difference < 0 ? 'deficit' : 'matched'
}

/** The main count first, in the order of the codes, then a small one, and one that is over. */
export const equipmentCounts = perCompany((company): EquipmentCount[] => {
  const { equipment, series } = company
  const whole = equipment.filter((one) => !one.is_component)
  const task = (number: number, name: string, date: string | null, pieces: Equipment[]): EquipmentCount => ({
    inventory_id: `EC-${series}-${number}`,
    name,
    planned_date: date,
    status: 'in_progress',
    lines: pieces.map(equipmentLine),
  })
  // Components are included here, while the two smaller counts take from whole equipment alone.
  const all = task(1, '年度设备盘点', dateIn(0), equipment.slice(0, 300))
  const some = task(2, '起重设备抽盘', null, whole.slice(0, 8))
  const old = task(3, '上半年设备盘点', dateIn(-180), whole.slice(0, 20))
  // The expected values go through recordEquipment as if somebody had found them, so the lines end
  // as matched by the same rules as other entries.
  for (const line of old.lines) {
    recordEquipment(company, line, {
      place: line.expected_location_id,
      status: statusWords[line.expected_status]!,
      remark: null,
    })
  }
  old.status = 'completed'
  return [all, some, old]
})

/** A line for each bin in which a part lies. */
function partLines({ parts, stores }: Company, isWanted: (bin: string) => boolean): PartLine[] {
  // A part with two bins yields two lines, each expecting the quantity of its own bin. The number
  // is copied now, so later movements of stock don't change what is expected.
  const lines = parts.flatMap((part) =>
    part.bins.map(({ storage_location_id, quantity }) => {
      const store = stores.find((one) => one.location_id === storage_location_id)!
      return {
        id: '',
        spare_part_id: part.spare_part_id,
        part_name: part.name,
        part_no: part.part_no,
        storage_location_id,
        location_name: store.name,
        location_full_path: store.full_path,
        unit: part.unit,
        expected_quantity: quantity,
        actual_quantity: null,
        difference: 0,
        remark: null,
        result: 'pending' as const,
      }
    }),
  )
  // Numbered after the filter, so that the ids of a partial count run from PL-1 without gaps.
  return lines
    .filter((one) => isWanted(one.storage_location_id))
    .map((line, index) => ({ ...line, id: `PL-${index + 1}` }))
}

export const partCounts = perCompany((company): PartCount[] => {
  const { series, stores } = company
  // Two of the counts are limited to this store, so a company has to have one with the code OIL.
  const oil = stores.find((one) => one.code === 'OIL')!.location_id
  const task = (
    number: number,
    name: string,
    date: string | null,
    isWanted: (bin: string) => boolean,
  ): PartCount => ({
    inventory_id: `PC-${series}-${number}`,
    name,
    planned_date: date,
    status: 'in_progress',
    lines: partLines(company, isWanted),
  })
  const all = task(1, '年终备件盘点', dateIn(0), () => true)
  const some = task(2, '油品间抽盘', null, (bin) => bin === oil)
  const old = task(3, '三季度备件盘点', dateIn(-80), (bin) => bin === oil)
  // Found equals expected, so the differences are 0 and there is no stock to correct.
  old.lines.forEach((line) => recordQuantity(line, line.expected_quantity, null))
  old.status = 'completed'
  return [all, some, old]
})

/** Locks a count and corrects the stock by the differences that were found. */
export function completePartCount({ parts }: Company, task: PartCount) {
  task.status = 'completed'
  for (const line of task.lines) {
    // A line that nobody counted still has the difference 0, so its stock stays as it is.
    if (line.result === 'pending') line.result = 'not_counted'
    const part = parts.find((one) => one.spare_part_id === line.spare_part_id)!
    // The difference is booked, not the counted quantity, so movements since the count began
    // survive. Expected 10, found 8: if 3 were taken out meanwhile, the bin goes from 7 to 5. Each
    // run books the differences, so complete a count once.
    if (line.difference) putInto(part, line.storage_location_id, line.difference)
  }
}
