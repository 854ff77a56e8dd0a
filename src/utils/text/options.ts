/** Entries of pickers, from the records that the server sends. */
import type { Option } from '@/types'
import { firstOf, firstText } from '../server/replies'
import { groupInOrder } from './group-in-order'

type Row = Record<string, unknown>

/** The first field that holds something as text; a 0 counts. */
const firstFilled = (record: unknown, fields: readonly string[]): string =>
  String(
    fields
      .map((field) => firstOf(record, [field], 'present'))
      .find((value) => value !== undefined && value !== '') ?? '',
  )

/** Value and label are the first of their fields that hold something; without a label the value is shown. */
export function buildOption<R extends object>(
  record: R,
  valueFields: readonly string[],
  labelFields: readonly string[],
): Option<R> {
  const value = firstFilled(record, valueFields)
  return { value, label: firstFilled(record, labelFields) || value, raw: record }
}

/** Records without a value can't be chosen and are left out. */
export const buildOptions = <R extends object>(
  records: readonly R[],
  valueFields: readonly string[],
  labelFields: readonly string[],
): Option<R>[] =>
  records.map((record) => buildOption(record, valueFields, labelFields)).filter(({ value }) => value !== '')

export interface Named {
  value: string
  label: string
  /** These two tell options of one name apart. */
  parentId?: string
  raw?: unknown
}

/** What options are called, by their values. Equal names also tell what they belong to, else a user name or code. */
export function distinctNames(options: readonly Named[]): Map<string, string> {
  const names = new Map(options.map(({ value, label }) => [value, label]))
  const ownerOf = ({ parentId, raw }: Named) =>
    (parentId && names.get(parentId)) || firstText(raw, ['department_name'])
  const codeOf = ({ value, raw }: Named) => firstText(raw, ['username', 'code']) || value
  for (const { key, rows } of groupInOrder(options, ({ label }) => label)) {
    if (rows.length === 1) continue
    // Parents stand before their children, and have their own marks by now.
    const markOf = new Set(rows.map(ownerOf)).size === rows.length ? ownerOf : codeOf
    for (const row of rows) names.set(row.value, [key, markOf(row)].filter(Boolean).join(' · '))
  }
  return names
}

export interface TreeOption<R = Row> extends Option<R> {
  /** 0 at the top. */
  level: number
  parentId: string
  hasChildren: boolean
  /** How much there is of it, where a panel tells. */
  count?: number
}

interface TreeFields {
  id: readonly string[]
  name: readonly string[]
  /** Where a node holds its children; without it `parentId` tells of each record where it belongs. */
  children?: string
  parentId?: readonly string[]
}

/**
 * A tree as a list, parents before their children. Nodes without an id are left out with all below them. In a flat list
 * records of an unknown parent stand at the top, and loops are left out.
 */
export function flattenTree<R extends object = Row>(
  nodes: readonly R[] | null | undefined,
  fields: TreeFields,
): TreeOption<R>[] {
  if (!Array.isArray(nodes)) return []
  const idOf = (node: R) => firstFilled(node, fields.id)
  const parentOf = (node: R) => firstFilled(node, fields.parentId ?? [])
  const byParent = new Map<string, R[]>()
  if (!fields.children) {
    const ids = new Set(nodes.map(idOf))
    for (const node of nodes as R[]) {
      const parent = ids.has(parentOf(node)) ? parentOf(node) : ''
      const siblings = byParent.get(parent)
      if (siblings) siblings.push(node)
      else byParent.set(parent, [node])
    }
  }
  const below = (node: R): R[] => {
    const found = fields.children ? firstOf(node, [fields.children], 'present') : byParent.get(idOf(node))
    return Array.isArray(found) ? found : []
  }
  const walk = (level: number, parentId: string, siblings: readonly R[]): TreeOption<R>[] =>
    siblings.flatMap((node) => {
      const value = idOf(node)
      if (!value) return []
      const children = below(node)
      const label = firstFilled(node, fields.name) || value
      const option = { value, label, raw: node, level, parentId, hasChildren: children.length > 0 }
      return [option, ...walk(level + 1, value, children)]
    })
  return walk(0, '', fields.children ? nodes : (byParent.get('') ?? []))
}

/** The chosen entry and everything below it. */
export function withDescendants(options: readonly TreeOption<unknown>[], id: string): Set<string> {
  const found = new Set(id ? [id] : [])
  // Parents stand before their children, so one pass is enough.
  for (const option of options) if (found.has(option.parentId)) found.add(option.value)
  return found
}

/** What the server calls the parts of an equipment category. */
export const categoryFields: TreeFields = {
  id: ['category_id', 'value', 'id'],
  name: ['name', 'label'],
  children: 'children',
}

/** Equipment categories, indented by two blanks a level. */
export const flattenCategoryOptions = (tree: readonly Row[] | null | undefined): TreeOption[] =>
  flattenTree(tree, categoryFields).map((option) => ({
    ...option,
    label: '  '.repeat(option.level) + option.label,
  }))

/** The structure template of a category, else of the nearest category above it that has one. */
export function findStructureTemplateId(category: string, options: readonly TreeOption[]): string {
  const byId = new Map(options.map((option) => [option.value, option]))
  const seen = new Set<string>()
  let current = byId.get(category)
  while (current && !seen.has(current.value)) {
    const template = firstText(current.raw, ['structure_template_id'])
    if (template) return template
    seen.add(current.value)
    current = byId.get(firstText(current.raw, ['parent_id', 'parentId']) || current.parentId)
  }
  return ''
}

/** "Hoist (5 t)" without what stands in the last parentheses, ASCII or full-width. */
export const stripTrailingParenthetical = (value: unknown): string =>
  String(value ?? '')
    .replace(/[(（][^)）]*[)）]\s*$/, '')
    .trim()
