/** The components of an equipment as its template asks for them: those that are there, and those to be made. */
import { equipmentTitle, localizedEquipmentName } from '@/records/localized-record'
import type { Equipment } from '@/types'
import type { generatedStatus } from '@/vocabulary/equipment-status'

export interface StructureTemplateLeaf {
  /** The kind of component, such as "HOIST". */
  code?: string
  /** How many of them belong to the equipment; one when it isn't told. */
  count?: number | null
}

/** Only what is missing, or the full number once more. */
export type GenerateMode = 'create_missing' | 'create_all'

export interface GenerateDiffRow {
  kind: string
  code: string
  name: string
  action: 'created' | 'skipped_existing'
  edit_type: string
  edit_model: string
  edit_status: keyof typeof generatedStatus.words
  edit_asset_number: string
}

export interface Family {
  root: Equipment
  leaves: readonly StructureTemplateLeaf[]
  children: readonly Equipment[]
}

/** The type that a new component of a kind gets, '' when there is a choice. */
type TypeOfKind = (kind: string) => string

export const isNew = (row: GenerateDiffRow) => row.action === 'created'

/** How many of each kind are asked for. A kind may stand at several places of a template. */
function countsOf(leaves: readonly StructureTemplateLeaf[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const { code, count } of leaves) {
    if (code) counts.set(code, (counts.get(code) ?? 0) + (Number(count) || 1))
  }
  return counts
}

/** The number at the end of a code: 3 of "EQ1-MOTOR-03", 0 when there is none. */
const sequenceOf = (code: string): number => Number.parseInt(code.slice(code.lastIndexOf('-') + 1)) || 0

const highest = (codes: readonly string[]) => Math.max(0, ...codes.map(sequenceOf))

/** Numbers go on behind the highest: one that became free may still stand on a label. */
function newRows(root: Equipment, kind: string, amount: number, after: number, type: string) {
  return Array.from({ length: Math.max(0, amount) }, (_, index): GenerateDiffRow => {
    const end = `-${kind}-${String(after + index + 1).padStart(2, '0')}`
    return {
      kind,
      code: root.equipment_id + end,
      name: equipmentTitle(root) + end,
      action: 'created',
      edit_type: type,
      edit_model: '',
      edit_status: 'RUNNING',
      edit_asset_number: '',
    }
  })
}

const existingRow = (kind: string, child: Equipment): GenerateDiffRow => ({
  kind,
  code: child.equipment_id,
  name: localizedEquipmentName(child) || kind,
  action: 'skipped_existing',
  edit_type: '',
  edit_model: '',
  edit_status: 'RUNNING',
  edit_asset_number: '',
})

const existingFirst = (rows: readonly GenerateDiffRow[]) => [
  ...rows.filter((row) => !isNew(row)),
  ...rows.filter(isNew),
]

export function buildDiff(
  { root, leaves, children }: Family,
  mode: GenerateMode,
  typeOf: TypeOfKind,
): GenerateDiffRow[] {
  const rows = [...countsOf(leaves)].flatMap(([kind, count]) => {
    const existing = children
      .filter((child) => child.component_kind === kind)
      .toSorted((one, other) => sequenceOf(one.equipment_id) - sequenceOf(other.equipment_id))
    const last = highest(existing.map((child) => child.equipment_id))
    return mode === 'create_all'
      ? newRows(root, kind, count, last, typeOf(kind))
      : [
          ...existing.map((child) => existingRow(kind, child)),
          ...newRows(root, kind, count - existing.length, last, typeOf(kind)),
        ]
  })
  return existingFirst(rows)
}

/** The plan after an existing component was deleted and has left it: what is missing now is to be made. */
export function refillMissing(
  rows: readonly GenerateDiffRow[],
  deleted: GenerateDiffRow,
  { root, leaves }: Family,
  typeOf: TypeOfKind,
): GenerateDiffRow[] {
  const { kind } = deleted
  const left = rows.filter((row) => row.kind === kind)
  const missing = (countsOf(leaves).get(kind) ?? 0) - left.length
  const last = highest([...left, deleted].map((row) => row.code))
  return existingFirst([...rows, ...newRows(root, kind, missing, last, typeOf(kind))])
}

/** The first component that can't be made yet, with its place in the plan. */
export function firstIncomplete(
  rows: readonly GenerateDiffRow[],
): { n: number; name: string; lacks: 'type' | 'model' } | null {
  const index = rows.findIndex((row) => isNew(row) && !(row.edit_type && row.edit_model))
  const row = rows[index]
  return row ? { n: index + 1, name: row.name, lacks: row.edit_type ? 'model' : 'type' } : null
}

export function generationBody(rows: readonly GenerateDiffRow[], mode: GenerateMode) {
  const created = rows.filter(isNew)
  return {
    mode,
    overrides: created.map((row, index) => ({
      code: row.code,
      type: row.edit_type || null,
      model: row.edit_model || null,
      status: row.edit_status,
      asset_number: row.edit_asset_number.trim() || null,
      sort_order: 100 * (index + 1),
    })),
    only_codes: created.map(({ code }) => code),
  }
}
