/*
 * Checks which entries of a small tree with two roots `visibleOptions` keeps, by unfolding and by
 * text.
 */
import { expect, test } from 'vitest'
import { visibleOptions } from './tree'

const option = (value: string, parentId = '', level = 0) => ({
  value,
  label: value,
  parentId,
  level,
  hasChildren: false,
  raw: {},
})
const places = [
  option('factory'),
  option('hall one', 'factory', 1),
  option('bay', 'hall one', 2),
  option('hall two', 'factory', 1),
  option('port'),
]

// Unfolding 'hall one' alone adds nothing, as 'factory' above it is folded. 'ONE ' finds 'hall
// one' and brings 'factory' and 'bay' along.
test.each([
  ['', [], ['factory', 'port']],
  ['', ['factory'], ['factory', 'hall one', 'hall two', 'port']],
  ['', ['hall one'], ['factory', 'port']],
  ['ONE ', [], ['factory', 'hall one', 'bay']],
  ['crane', [], []],
])('the text "%s" with %o unfolded shows %o', (text, unfolded, shown) =>
  expect(visibleOptions(places, text, new Set(unfolded)).map(({ value }) => value)).toEqual(shown),
)
