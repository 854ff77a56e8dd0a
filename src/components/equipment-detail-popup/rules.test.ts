/*
 * Checks the pure rules behind the popup: facts, custom fields, history rows and figures, and the
 * geometry of the QR code. Most tests are tables whose rows hold an input and the exact text, tone
 * or addresses expected from it. Nothing is mounted and no server is asked. Labels and words come
 * from the translations, so the English locale has to be loaded before any test runs.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import type { Equipment } from '@/types'
import { daysAgoYmd, todayYmd } from '@/utils/text/format'
import { setLocale } from '@/utils/i18n'
import { attachedPictures, type CustomField } from '@/records/custom-fields'
import { customGroups, customText } from './custom-fields'
import { equipmentFacts, isComponent, specialFacts, withoutSymbol } from './facts'
import { partTitles, rowTag, summaryFigures } from './history'
import { codeBytes, darkSquares } from './qr-code'

beforeAll(async () => void (await setLocale('en')))

describe('facts', () => {
  // Looks a row up by its English label among the general and the special facts. Undefined means
  // that the row was left out, which differs from a row reading "-".
  const shown = (record: Partial<Equipment>, label: string) => {
    const facts = [
      ...equipmentFacts({ equipment_id: 'E-1', ...record }),
      ...specialFacts({ equipment_id: 'E-1', is_special_equipment: true, ...record }),
    ]
    const found = facts.find((fact) => fact.label === label)
    return found && [found.text, found.tone]
  }

  // Each row holds a name, the record's fields, the label looked for, and the expected text and
  // tone. The pairs mark borders: a score of 0 is shown but null is not, and a certificate that
  // ends today has no warning tone while yesterday's is "danger". The category and the type
  // exclude each other, so one record is asked for both.
  test.each<[string, Partial<Equipment>, string, unknown[] | undefined]>([
    ['a lower-case status', { status: 'running' }, 'Status', ['Running', 'success']],
    ['a Chinese status', { status: ' 离线 ' }, 'Status', ['Stopped', 'stopped']],
    ['an unknown status', { status: 'parked' }, 'Status', ['Idle', 'info']],
    ['no status', {}, 'Status', ['-', 'info']],
    ['a score just below good', { health_score: 74.9 }, 'Health Score', ['74.9 pts', 'amber']],
    ['a score of 0', { health_score: 0 }, 'Health Score', ['0 pts', 'danger']],
    ['no score', { health_score: null }, 'Health Score', undefined],
    ['the category', { category_name: 'Cranes', type: 'Bridge' }, 'Category', ['Cranes', undefined]],
    ['no type beside a category', { category_name: 'Cranes', type: 'Bridge' }, 'Type', undefined],
    [
      'a component by its type',
      { category_name: 'Cranes', is_component: true },
      'Type',
      ['Cranes', undefined],
    ],
    ['a date that is none', { scrap_date: 'unknown' }, 'Scrap Date', ['unknown', 'danger']],
    [
      'a certificate until yesterday',
      { certificate_expiry: daysAgoYmd(1) },
      'Certificate Expiry',
      [daysAgoYmd(1), 'danger'],
    ],
    [
      'a certificate until today',
      { certificate_expiry: todayYmd() },
      'Certificate Expiry',
      [todayYmd(), undefined],
    ],
    [
      'a known special type',
      { special_equipment_type: 'crane' },
      'Special Equipment Type',
      ['Crane', undefined],
    ],
    [
      'another special type',
      { special_equipment_type: 'sled' },
      'Special Equipment Type',
      ['sled', undefined],
    ],
  ])('%s', (_, record, label, expected) => expect(shown(record, label)).toEqual(expected))

  test('components are known by any of their marks', () => {
    // One mark each, so that none of them leans on another; the last is a string, as Number('1')
    // is 1 too.
    const marks = [{ __is_structure_child: true }, { __parent_equipment_id: 'E-0' }, { is_component: '1' }]
    expect(marks.map((mark) => isComponent({ equipment_id: 'E-1', ...mark } as Equipment))).toEqual([
      true,
      true,
      true,
    ])
    // A flag that is there but false is no mark: Number(false) is 0.
    expect(isComponent({ equipment_id: 'E-1', is_component: false })).toBe(false)
  })

  test('an emoji goes, the words stay in every language', () =>
    expect(['🛠️ 维修记录', '🔧 メンテナンス', '📦 Parts'].map(withoutSymbol)).toEqual([
      '维修记录',
      'メンテナンス',
      'Parts',
    ]))
})

describe('custom fields', () => {
  // The values are numbers, and only the first option has a translation; the second has to fall
  // back to its label.
  const options = [
    { value: 1, label: '室内', label_i18n: { en: 'Indoor' } },
    { value: 2, label: '室外' },
  ]

  // An empty boolean is "-" while false is "No". In the multiple choice the '' matches no option
  // and is dropped, and a bare 1 is read like a list of one. The unit is added once only. Objects
  // within a list appear as JSON.
  test.each<[string, unknown, CustomField, string]>([
    ['no value', '', { field_type: 'boolean' }, '-'],
    ['false', false, { field_type: 'boolean' }, 'No'],
    ['an option in the current language', 1, { field_type: 'select', options }, 'Indoor'],
    ['an option without a translation', 2, { field_type: 'select', options }, '室外'],
    ['no option', 'roof', { field_type: 'select', options }, 'roof'],
    ['one of several', 1, { field_type: 'multiselect', options }, 'Indoor'],
    ['several', [1, 2, ''], { field_type: 'multiselect', options }, 'Indoor, 室外'],
    ['a unit', 12, { field_type: 'number', unit: 'm' }, '12m'],
    ['a unit that is there', '12m', { field_type: 'number', unit: 'm' }, '12m'],
    ['a list', ['a', { b: 1 }], { field_type: 'text' }, 'a, {"b":1}'],
  ])('%s', (_, value, field, text) => expect(customText(value, field)).toBe(text))

  // Addresses may come as text with commas, as JSON text or as a list. Blanks around them are
  // trimmed, and empty parts and entries without an address fall out. A leading brace alone
  // doesn't make JSON: "{a}.png" is kept as a path. The resolver's slash shows that each address
  // went through it.
  test.each<[string, unknown, string[]]>([
    ['paths between commas', ' a.png, ,b.png', ['/a.png', '/b.png']],
    ['records as text', '[{"url":"a.png"},{"fileUrl":" b.png "}]', ['/a.png', '/b.png']],
    ['a brace that begins no record', '{a}.png,b.png', ['/{a}.png', '/b.png']],
    ['a list with gaps', ['a.png', null, {}, 7], ['/a.png']],
    ['nothing', null, []],
  ])('pictures from %s', (_, value, addresses) =>
    expect(attachedPictures(value, (path) => `/${path}`)).toEqual(addresses),
  )

  test('groups follow the definitions and hold only what has a value', () => {
    // The first and third field share a group with another between them, so the result shows that
    // they are gathered where the group first stands.
    const fields: CustomField[] = [
      { field_code: 'empty', group_name: '起重机参数' },
      { field_code: 'photo', field_type: 'attachment' },
      { field_code: 'rail', group_name: '起重机参数', label: 'Rail' },
      { field_code: 'old', group_name: 'Old' },
    ]
    // Rail is kept since 0 is a value. The photo has no group and no label: it lands under
    // "Other", named by its code, and only as an album. "Old" has no value in the record, so its
    // whole group is missing.
    expect(customGroups({ empty: '', photo: 'a.png', rail: 0 }, fields, (path) => path)).toEqual([
      { label: 'Crane Parameters', facts: [{ label: 'Rail', text: '0' }], albums: [] },
      { label: 'Other', facts: [], albums: [{ label: 'photo', pictures: ['a.png'] }] },
    ])
    // Values that come as JSON text are not parsed; they give no groups.
    expect(customGroups('{"rail":1}', fields, (path) => path)).toEqual([])
  })
})

// Case and outer blanks don't matter. The Chinese status is translated because the locale is
// English; under zh-CN it would stand as sent. An empty one reads "-".
test.each([
  ['PROCESSING', 'In Progress', 'info'],
  ['已完成', 'Completed', 'success'],
  [' Closed ', 'Close', 'danger'],
  ['', '-', 'neutral'],
])('the history shows "%s" as "%s"', (status, text, tone) =>
  expect(rowTag({ status })).toEqual({ text, tone }),
)

test('a used part is named once', () => {
  // The order's title heads the row, so the part below is the first name that differs from it: the
  // number before the name.
  expect(partTitles({ work_order_title: 'Brake', part_id: 'P-1', part_name: 'Pad' })).toEqual({
    title: 'Brake',
    part: 'P-1',
  })
  // Without an order the name becomes the title, and the number is left for the part.
  expect(partTitles({ part_id: 'P-1', part_name: 'Pad' })).toEqual({ title: 'Pad', part: 'P-1' })
  // With a single name nothing differs from the title, so the part repeats it instead of reading
  // "-".
  expect(partTitles({ part_id: 'P-1' })).toEqual({ title: 'P-1', part: 'P-1' })
  expect(partTitles({})).toEqual({ title: '-', part: '-' })
})

// A missing summary gives "-" throughout, while a summary that lacks a count gives "0". The date
// is cut to its first ten characters. Spare parts have two figures instead of three, and a cost
// that is no number reads "¥0".
test.each([
  ['repair', null, ['-', '-', '-']],
  ['repair', { last_date: '2026-03-01T08:00:00' }, ['0', '0', '2026-03-01']],
  ['spare', { total_count: 2, total_cost: 'x' }, ['2', '¥0']],
] as const)('the figures of %s by %j', (tab, counts, values) => {
  // Both summaries get the same counts; the tab decides which one is read.
  const summary = { repair_summary: counts, spare_usage_summary: counts }
  expect(summaryFigures(tab, summary).map(({ value }) => value)).toEqual(values)
})

test('a QR code fills the picture without gaps and takes any id', () => {
  // Only the diagonal is dark, so the first and last squares are the two outer corners.
  const matrix = Array.from({ length: 21 }, (_row, y) => Array.from({ length: 21 }, (_cell, x) => x === y))
  const squares = darkSquares(matrix)
  // A cell is 220 / (21 + 2 * 2) = 8.8 wide. The first square starts at 2 * 8.8 = 17.6, rounded to
  // 18, and its side is rounded up to 9. The next starts at round(26.4) = 26, before this one ends
  // at 27, so no gap opens.
  expect(squares[0]).toEqual({ left: 18, top: 18, side: 9 })
  // The last index is 20: 22 * 8.8 = 193.6, rounded to 194.
  expect(squares.at(-1)).toEqual({ left: 194, top: 194, side: 9 })
  // Outer blanks are trimmed, the inner one becomes %20, and the Chinese character its three UTF-8
  // bytes, so the code holds plain ASCII.
  expect(new TextDecoder().decode(codeBytes(' A/1 吊 '))).toBe('A%2F1%20%E5%90%8A')
})
