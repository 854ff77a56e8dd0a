/*
 * Checks the pure rules by which spare parts are read, filtered, found from a scanned label and
 * turned into a booking. Two parts built by `readParts` serve as shared fixtures, so a change in
 * how rows are read shows up in the filter, label and entry cases as well. Label cases go through
 * `readLabel` directly or first through `withOwnWords`, which fills in code and batch. Nothing is
 * mounted or requested.
 */
import { describe, expect, it } from 'vitest'
import type { Label } from '@/composables/asking/scan'
import { emptyEntry, isComplete, materialBody, shortStock } from './entry'
import { filterParts, readLabel, readParts, stockTone, withOwnWords } from './parts'

/**
 * The third row has no id and is dropped, which is why two names are enough here.
 */
const [bearing, seal] = readParts([
  {
    value: 'P-1',
    label: 'Bearing',
    part_no: '6308-2rs',
    category_id: 'C-1',
    unit_price: '0.00',
    cost_price: '68',
    quantity: '5',
  },
  {
    spare_part_id: 'P-2',
    name: 'Seal',
    unit_price: 0,
    current_cost: 9,
    part_code: 'NBR-7',
    part_spec: '40×52 mm',
  },
  { name: 'without an id' },
]) as [ReturnType<typeof readParts>[0], ReturnType<typeof readParts>[0]]

describe('spare parts', () => {
  it('are read past the forms in which they arrive', () => {
    expect(bearing).toMatchObject({
      spare_part_id: 'P-1',
      part_id: 'P-1',
      name: 'Bearing',
      part_number: '6308-2rs',
    })
    // Prices arriving as 0 are passed over by default: '0.00' becomes 0, `current_cost` is
    // missing, so the bearing gets 68 from `cost_price`.
    expect([bearing.unit_price, bearing.quantity, seal.unit_price]).toEqual([68, 5, 9])
    // With `freeParts` the first field that is present wins, so 0 stays despite the 9 behind it.
    expect(readParts([{ id: 'P-3', unit_price: 0, cost_price: 9 }], { freeParts: true })[0]!.unit_price).toBe(
      0,
    )
  })
  it('are found by name, codes and measures within a category', () => {
    const found = (text: string, categories?: Set<string>) =>
      filterParts([bearing, seal], { text, categories }).map((part) => part.name)
    expect(found(' 2RS ')).toEqual(['Bearing'])
    expect(found('p-')).toEqual(['Bearing', 'Seal'])
    // The server finds parts by these too.
    expect([found('nbr'), found('40×52')]).toEqual([['Seal'], ['Seal']])
    // Empty text matches both parts, so the category alone decides. The seal has none and drops
    // out, whereas `readLabel` lets such a part through.
    expect(found('', new Set(['C-1']))).toEqual(['Bearing'])
  })
  it.each([
    [-1, 'success'],
    [0, 'danger'],
    [5, 'warning'],
    [6, 'success'],
  ])('%d in stock is shown as %s', (quantity, tone) => expect(stockTone(quantity)).toBe(tone))
})

describe('readLabel', () => {
  const label = (more: Partial<Label>): Label => ({ code: '', batch: '', raw: '', ...more })
  const all = { offered: [bearing, seal], known: [bearing, seal] }
  // The scanned text is 'text' and differs from `raw`, so an expected batch shows whether it came
  // from the label or from the whole scan.
  it.each([
    ['the number in another case', label({ raw: '6308-2RS' }), all, { part: bearing }],
    ['a code before the text', label({ code: 'seal', raw: '6308-2RS' }), all, { part: seal }],
    ['a part outside the model', label({ raw: 'P-1' }), { ...all, offered: [seal] }, { outside: 'bom' }],
    [
      'another category',
      label({ raw: 'P-1' }),
      { ...all, categories: new Set(['C-2']) },
      { outside: 'category' },
    ],
    [
      'a part without a category',
      label({ raw: 'P-2' }),
      { ...all, categories: new Set(['C-2']) },
      { part: seal },
    ],
    ['a part that nobody knows', label({ raw: 'X', batch: 'B' }), all, { unknown: 'X' }],
    ['no list to look into', label({ raw: 'X' }), { offered: [], known: [] }, { batch: 'text' }],
    ['no list, but a batch', label({ raw: 'X', batch: 'B' }), { offered: [], known: [] }, { batch: 'B' }],
    ['no code: the text', label({ batch: 'B' }), all, { batch: 'text' }],
    ['no code: the batch', label({ batch: 'B' }), { ...all, keepBatch: true }, { batch: 'B' }],
  ])('%s', (_, read, context, meaning) => expect(readLabel(read, 'text', context)).toEqual(meaning))
  // In the last row the whole text is itself a part number, so `withOwnWords` leaves the label
  // untouched and the colon splits off no batch.
  it.each([
    ['6308-2RS:B7', bearing, 'B7'],
    ['CODE:P-2|LOT:L9', seal, 'L9'],
    ['{"part_no":"6308-2RS","batch_no":"B7"}', bearing, 'B7'],
    ['NBR:7', { ...seal, part_number: 'NBR:7' }, ''],
  ])('reads by itself what no rule of the server fits: %s', (raw, part, batch) => {
    const read = withOwnWords(label({ raw }), [part])
    // The batch is compared separately because `readLabel` returns only the part once it has found
    // one.
    expect([readLabel(read, raw, { offered: [part], known: [part] }), read.batch]).toEqual([{ part }, batch])
  })
})

describe('an entry', () => {
  // No quantity is set here, so the 1 expected below comes from the defaults.
  const entry = { ...emptyEntry(), part: bearing, storage_location_id: 'L-1', unit_cost: 68, batch_no: 'B' }
  it('names its line twice, and the replaced quotation line where it is wanted', () => {
    const line = { part_id: 'P-1', storage_location_id: 'L-1', quantity: 1, unit_cost: 68, batch_no: 'B' }
    expect(materialBody(entry, { notes: 'plan' })).toEqual({
      ...line,
      notes: 'plan',
      allow_adjust: false,
      items: [line],
    })
    const replacing = { ...entry, notes: 'own', replace_quotation_item_id: 'Q' }
    const replaced = { replace_quotation_item_id: 'Q' }
    // The entry's own notes win over those passed in, which only fill a gap.
    expect(materialBody(replacing, { notes: 'plan' })).toMatchObject({
      notes: 'own',
      ...replaced,
      items: [line],
    })
    expect(materialBody(replacing, { replacedInItems: true }).items).toEqual([{ ...line, ...replaced }])
  })
  it('warns of a short stock, which keeps nobody from sending', () => {
    // The bearing has 5 in stock: asking for 5 is fine, asking for 6 yields the 5 that are there.
    expect(['5', '6', ''].map((quantity) => shortStock({ ...entry, quantity }))).toEqual([null, 5, null])
    expect(['0', '0.5', '', '1', '1,200'].map((quantity) => isComplete({ ...entry, quantity }))).toEqual([
      false,
      false,
      false,
      true,
      false,
    ])
  })
})
