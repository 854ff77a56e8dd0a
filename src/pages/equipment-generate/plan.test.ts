/*
 * Checks the way from a template's counts to the request that makes components, and beside it the
 * choice of types for them. buildDiff turns a small family of equipment into rows, refillMissing
 * amends such rows after a deletion, and firstIncomplete and generationBody read them. The type
 * tests run a finder over a short list of types, with brand prefixes given by hand, and check
 * separately how such prefixes come out of field options. The inputs are plain objects and no
 * server call is mocked.
 */
import { beforeAll, describe, expect, it, test } from 'vitest'
import type { Equipment } from '@/types'
import { initLocale } from '@/utils/i18n'
import { resolveBrandPrefixes, typeFinder, type EquipmentType } from './component-types'
import { buildDiff, firstIncomplete, generationBody, refillMissing, type GenerateMode } from './plan'

beforeAll(() => initLocale())

const root: Equipment = { equipment_id: 'EQ1', name: 'Crane A' }
const child = (equipment_id: string, component_kind = 'K'): Equipment => ({ equipment_id, component_kind })
/**
 * Each count becomes a leaf of its own for kind K, so [1, 2] stands for two places of a template
 * that together ask for 3.
 */
const family = (counts: (number | undefined)[], ...codes: string[]) => ({
  root,
  leaves: counts.map((count) => ({ code: 'K', count })),
  children: codes.map((code) => child(code)),
})
const noType = () => ''

describe('the plan', () => {
  it.each<[counts: (number | undefined)[], existing: string[], GenerateMode, planned: string]>([
    [[4], ['EQ1-K-03', 'EQ1-K-01'], 'create_missing', '(01) (03) 04 05'],
    [[4], ['EQ1-K-03', 'EQ1-K-01'], 'create_all', '04 05 06 07'],
    [[2], ['A-1', 'A-2', 'A-3'], 'create_missing', '(1) (2) (3)'],
    [[2], ['A-1', 'A-2', 'A-3'], 'create_all', '04 05'],
    [[0], ['MOTOR-x'], 'create_all', '01'],
    [[undefined], [], 'create_missing', '01'],
    // Two places of the template for one kind: no code comes twice.
    [[1, 2], ['EQ1-K-01'], 'create_missing', '(01) 02 03'],
  ])('for %j with %j, %s: %s', (counts, existing, mode, planned) => {
    // With count 4 and the numbers 3 and 1 there, two are missing and follow the highest: 04 05,
    // while the gap at 02 stays. A surplus gives a negative amount, which makes no rows. Count 0
    // is taken as 1, and "MOTOR-x" has no number, so counting starts at 01.
    const rows = buildDiff(family(counts, ...existing), mode, noType)
    // Existing components stand in parentheses, with their number as written: "A-1" gives (1), not
    // (01).
    const numbers = rows.map(({ action, code }) => {
      const number = code.split('-').at(-1)!
      return action === 'created' ? number : `(${number})`
    })
    expect(numbers.join(' ')).toBe(planned)
  })

  it('shows all that exists first, and leaves out what no template asks for', () => {
    // The template names A before B, yet B comes first because its component exists. C has a
    // component but no leaf, so no row is made for it.
    const rows = buildDiff(
      {
        root,
        leaves: [{ code: 'A' }, { code: 'B' }],
        children: [child('EQ1-B-01', 'B'), child('EQ1-C-01', 'C')],
      },
      'create_missing',
      (kind) => `T-${kind}`,
    )
    expect(rows.map(({ code, edit_type }) => [code, edit_type])).toEqual([
      ['EQ1-B-01', ''],
      ['EQ1-A-01', 'T-A'],
    ])
    expect(rows[1]).toMatchObject({ name: 'Crane A-A-01', edit_status: 'RUNNING' })
  })

  // With 02 deleted, one of two is left. The deleted row still counts for the highest number, so
  // the new one becomes 03.
  it('asks for another one in the place of a deleted one, and never reuses its number', () => {
    const ownFamily = family([2], 'EQ1-K-01', 'EQ1-K-02')
    const [first, second] = buildDiff(ownFamily, 'create_missing', noType)
    const codes = (deleted: typeof second, ...left: (typeof first)[]) =>
      refillMissing(
        left.map((row) => row!),
        deleted!,
        ownFamily,
        noType,
      ).map(({ code }) => code)
    expect(codes(second, first)).toEqual(['EQ1-K-01', 'EQ1-K-03'])
    // A kind that the template doesn't ask for has count 0 and no rows left, so nothing is added.
    expect(codes({ ...second!, kind: 'gone' }, first, second)).toEqual(['EQ1-K-01', 'EQ1-K-02'])
  })
})

test('only complete components are sent, in the order of the plan', () => {
  // One of three exists, so the plan is 01, 02 and 03, the last two new and already of type T.
  const [existing, one, other] = buildDiff(family([3], 'EQ1-K-01'), 'create_missing', () => 'T')
  one!.edit_model = 'M'
  // The place counts existing rows too: 03 is the second new component but the third row.
  expect(firstIncomplete([existing!, one!, other!])).toEqual({
    n: 3,
    name: 'Crane A-K-03',
    lacks: 'model',
  })
  Object.assign(other!, { edit_model: 'M', edit_asset_number: ' ', edit_status: 'IDLE' })
  expect(firstIncomplete([other!, existing!, one!])).toBeNull()
  // The order is that of the rows handed over, not of the codes: 03 gets 100 and 02 gets 200. The
  // existing row between them uses up no step, and an asset number of blanks is sent as null.
  expect(generationBody([other!, existing!, one!], 'create_missing')).toEqual({
    mode: 'create_missing',
    overrides: [
      { code: 'EQ1-K-03', type: 'T', model: 'M', status: 'IDLE', asset_number: null, sort_order: 100 },
      { code: 'EQ1-K-02', type: 'T', model: 'M', status: 'RUNNING', asset_number: null, sort_order: 200 },
    ],
    only_codes: ['EQ1-K-03', 'EQ1-K-02'],
  })
})

describe('the types of a component', () => {
  // A1 has types below it, so it can't be chosen itself, but its Chinese name makes T10 and T2 fit
  // "motor". Z-3 fits by its kind and Z-4 by its own name, both without what stands in
  // parentheses.
  const types: EquipmentType[] = [
    { type_id: 'A1', name: 'Motors', name_i18n: { zh: 'motor', en: 'Motors' } },
    { type_id: 'T10', parent_id: 'A1', name: 'Ten' },
    { type_id: 'T2', parent_id: 'A1', name: 'Two' },
    { type_id: 'Z-3', name: 'Other', component_kind: 'motor (old)' },
    { type_id: 'Z-4', name: 'motor（small）' },
    { type_id: 'X-5', name: 'Pump', component_kind: 'pump' },
  ]
  const found = (kind: string, brand: readonly string[] | null = null) =>
    typeFinder(
      types,
      brand,
    )(kind)
      .map(({ value }) => value)
      .join(' ')

  // A prefix may match the type or one above it: "A1" lets T2 and T10 through by their parent.
  // "T1" matches T10 itself, but neither T2 nor A1. An empty list of prefixes holds nothing back.
  it.each([
    ['motor（main）', null, 'T2 T10 Z-3 Z-4'],
    ['motor', [], 'T2 T10 Z-3 Z-4'],
    ['motor', ['A1'], 'T2 T10'],
    ['motor', ['Z', 'T1'], 'T10 Z-3 Z-4'],
    ['', null, ''],
  ])('of %j by %j: %s', (kind, brand, expected) => expect(found(kind, brand)).toBe(expected))

  it('are looked for by a brand that may be written in several ways', () => {
    const option = (value: string, label: string, ...type_id_prefixes: string[]) => ({
      value,
      label,
      meta: type_id_prefixes.length ? { type_id_prefixes } : null,
    })
    const fields = [
      {
        field_code: 'brand_type',
        options: [option('hg', '华工', ' A1 ', ''), option('all', '通用件', 'Z', 'A1'), option('x', 'X')],
      },
    ]
    const of = (brand_type?: string) =>
      resolveBrandPrefixes(fields, { ...root, extra_attributes: { brand_type } })
    // The brand is found by its label once the blanks are gone. Its own prefixes come first, then
    // the generic ones; the empty one and the second A1 drop out.
    expect(of(' 华工 ')).toEqual(['A1', 'Z'])
    expect(of('x')).toEqual(['Z', 'A1'])
    expect(of()).toEqual([])
    // The brand hg keeps its prefixes, so null comes from x having none and no generic brand
    // helping out, not from a field without prefixes.
    const withoutGeneric = [{ ...fields[0]!, options: fields[0]!.options.toSpliced(1, 1) }]
    expect(
      resolveBrandPrefixes(withoutGeneric, { ...root, extra_attributes: { brand_type: 'x' } }),
    ).toBeNull()
    expect(resolveBrandPrefixes([{ field_code: 'brand_type' }], root)).toBeNull()
  })
})
