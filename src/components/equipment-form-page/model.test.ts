/*
 * Checks the pure functions behind the form, without a screen or a server. The first group follows
 * a record through `formOf` and `writeBody` and settles which names are sent for a language. The
 * second takes the company's own fields from their definitions through defaults and held values to
 * what `extraAttributes` sends, and on to the picture of the equipment. The cases stand mostly in
 * tables, where a row gives the input first and the expected result last.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest'
import type { Equipment } from '@/types'
import { readViewMode } from '@/utils/navigation/equipment-screen'
import { ensureTexts } from '@/utils/i18n'
import {
  choicesOf,
  equipmentImage,
  extraAttributes,
  fieldGroups,
  formFields,
  isWrongNumber,
  valueOf,
  type FormField,
  type Values,
} from './custom-values'
import { emptyForm, formOf, namesToSend, writeBody } from './record'

vi.mock('@/utils/session/server-address', async (original) => ({
  ...(await original<object>()),
  resolveFileUrl: (path: string) => (path.startsWith('http') ? path : `http://server${path}`),
}))

beforeAll(() => ensureTexts())

const field = (field_code: string, field_type: string, more: Partial<FormField> = {}): FormField => ({
  field_code,
  field_type,
  ...more,
})

describe('the body', () => {
  // Neither leaves a trace in the body: the empty picture is filtered out with the empty texts,
  // and the undefined attributes disappear in JSON.
  const extras = { extra_attributes: undefined, image_url: '' }

  it('holds only what was entered', () => {
    const form = {
      ...emptyForm(),
      name: ' Crane 7 ',
      category_id: 'C',
      equipment_id: ' Q-7 ',
      remarks: ' a ',
    }
    // The round trip through JSON drops keys that hold `undefined`, as sending would. Name and
    // code lose their outer blanks, the remarks keep theirs, and the status comes from
    // `emptyForm`.
    expect(JSON.parse(JSON.stringify(writeBody(form, extras, 'en')))).toEqual({
      name: 'Crane 7',
      name_i18n: { en: 'Crane 7' },
      equipment_id: 'Q-7',
      category_id: 'C',
      status: 'RUNNING',
      remarks: ' a ',
      is_component: 0,
    })
  })

  it('sends a record back as it was read, under the names that the server takes', () => {
    const record: Equipment = {
      equipment_id: 'E',
      name: '吊车',
      name_i18n: { zh: '吊车', en: 'Crane' },
      category_id: 'C',
      structure_template_id: 'T',
      type: 'QD',
      model: 'M',
      status: 'IDLE',
      installation_date: '2020-01-02T00:00:00',
      warranty_end_date: '2030-01-01',
      specification: '5 t',
    }
    // The record is read under `installation_date`, `warranty_end_date` and `specification`, but
    // written as `install_date`, `warranty_end` and `remarks`. A mix-up would lose these on an
    // update, because empty fields are left out.
    const body = writeBody(formOf(record, 'en'), extras, 'en', record)
    expect(body).toMatchObject({
      name: '吊车',
      name_i18n: record.name_i18n,
      type: 'QD',
      model: 'M',
      category_id: 'C',
      structure_template_id: 'T',
      install_date: '2020-01-02T00:00:00',
      warranty_end: '2030-01-01',
      remarks: '5 t',
      is_component: 0,
    })
    // The code is sent for new equipment only; an update leaves it out of the body.
    expect(body).not.toHaveProperty('equipment_id')

    // The form still holds category and template here, since `formOf` reads them from any record.
    // It is `writeBody` that drops them for a component.
    const component = writeBody(formOf(record, 'en'), extras, 'en', { ...record, is_component: true })
    expect(component).toMatchObject({ type: 'QD', model: 'M', is_component: 1 })
    expect(component).not.toHaveProperty('category_id')
    expect(component).not.toHaveProperty('structure_template_id')
  })

  const both = { name: '吊车', name_i18n: { 'zh-CN': '吊车', en: 'Crane' } }
  const old = { name: '吊车', name_i18n: { zh: '吊车' } }
  // A row holds the record, the entered name, the locale and the names to send. Take the name 吊车
  // with only `en: Crane`, changed to Hoist in English: no language holds 吊车, so it counts as
  // Chinese and stays, and only `en` changes. With no languages at all, as for "A", the single
  // name is the user's own and changes along with `en`.
  it.each([
    ['untouched in English', both, 'Crane ', 'en', both],
    ['untouched, and without an English name', old, '吊车', 'en', old],
    [
      'changed in English',
      both,
      'Hoist',
      'en',
      { name: '吊车', name_i18n: { ...both.name_i18n, en: 'Hoist' } },
    ],
    [
      'changed in Chinese',
      both,
      '行车',
      'zh-CN',
      { name: '行车', name_i18n: { 'zh-CN': '行车', en: 'Crane' } },
    ],
    ['under the key of the record', old, '行车', 'zh-CN', { name: '行车', name_i18n: { zh: '行车' } }],
    [
      'a first Japanese name',
      old,
      'クレーン',
      'ja',
      { name: '吊车', name_i18n: { zh: '吊车', ja: 'クレーン' } },
    ],
    [
      'a Chinese name that only stands for all',
      { name: '吊车', name_i18n: { en: 'Crane' } },
      'Hoist',
      'en',
      { name: '吊车', name_i18n: { en: 'Hoist' } },
    ],
    ['a record with one name', { name: 'A' }, 'B', 'en', { name: 'B', name_i18n: { en: 'B' } }],
  ])('names: %s', (_, record, entered, locale, sent) => {
    expect(namesToSend(record, entered, locale)).toEqual(sent)
  })
})

describe("the company's own fields", () => {
  it('stand in the groups that they share on the screen', () => {
    // The null entry, the inactive field and the one without a code are dropped by `formFields`.
    // Both spellings of the group lead to one label, and `c` comes before `a` because a missing
    // `sort_order` counts as 0, against 2.
    const fields = formFields([
      field('a', 'text', { group_name: '强检/证书', sort_order: 2 }),
      null,
      field('b', 'text'),
      field('c', 'text', { group_name: '强检 / 证书' }),
      field('gone', 'text', { is_active: false }),
      { field_type: 'text' },
    ])
    expect(fieldGroups(fields).map((group) => group.fields.map((one) => one.field_code))).toEqual([
      ['c', 'a'],
      ['b'],
    ])
  })

  it('can have no choices', () => {
    expect(choicesOf(field('brand', 'select', { options: '' as never }))).toEqual([])
  })

  // The last two columns are the value on new and on known equipment. Defaults are read as JSON
  // where possible, so "12" becomes the number 12 while "plain words" stays text. An empty text
  // that is held counts as a value and keeps the default away. Switches take their default on
  // known equipment too.
  it.each([
    ['text', '12', undefined, 12, ''],
    ['text', 'plain words', undefined, 'plain words', ''],
    ['multiselect', '["in"]', undefined, ['in'], []],
    ['multiselect', null, undefined, [], []],
    ['boolean', 'true', undefined, true, true],
    ['boolean', 'true', false, false, false],
    ['text', 'plain', '', '', ''],
  ])('%s with the default %j, holding %j', (type, default_value, held, onNew, onKnown) => {
    const one = field('x', type, { default_value })
    expect([valueOf(one, held, true), valueOf(one, held, false)]).toEqual([onNew, onKnown])
  })

  // Zero is a value and is sent, whereas an empty text is no wrong number but simply nothing.
  // "Infinity" is wrong because the pattern in `numberOf` wants digits.
  it.each([
    ['3.5', 3.5],
    ['－１２．５', -12.5],
    [0, 0],
    ['', undefined],
    ['12 t', 'wrong'],
    ['−20', -20],
    ['1,5', 1.5],
    ['1,200', 'wrong'],
    ['Infinity', 'wrong'],
  ])('reads the number %j', (value, sent) => {
    const one = field('x', 'number')
    expect(isWrongNumber(one, value)).toBe(sent === 'wrong')
    if (sent !== 'wrong') expect(extraAttributes([one], () => value)?.x).toBe(sent)
  })

  it('sends switches always, and nothing that is empty', () => {
    const fields = [field('on', 'boolean'), field('list', 'multiselect'), field('text', 'text')]
    const values: Values = { list: [], other: 1 }
    // `false` isn't empty to `isEmpty`, so the switch stays. `other` belongs to no field and is
    // never asked for.
    expect(extraAttributes(fields, (one) => valueOf(one, values[one.field_code], true))).toEqual({
      on: false,
    })
    expect(
      extraAttributes(fields.slice(1), (one) => valueOf(one, values[one.field_code], true)),
    ).toBeUndefined()
  })

  it('gives back what an older list of fields lacks, but not what was emptied here', () => {
    const before = { text: 'old', since: 'new field' }
    // `text` was touched, so its empty value wins over "old" and is then filtered out. `since` is
    // in no listed field and returns only because `isOlder` is true.
    expect(extraAttributes([field('text', 'text')], () => '', before, true)).toEqual({ since: 'new field' })
  })

  it('gives back as it came what nobody has touched', () => {
    const had = { number: '12', list: 'in' }
    const fields = [field('number', 'number'), field('list', 'multiselect')]
    // Both sides are compared as they would be sent: "12" gives 12 twice, so the field counts as
    // untouched and the original text goes back, not the number.
    expect(extraAttributes(fields, ({ field_code }) => had[field_code as 'list'], had)).toEqual({
      number: '12',
      list: 'in',
    })
  })

  // A row holds the loaded picture, the photos before, the photos now and the result. When
  // `/a.png` is removed from `/a.png,/b.png`, the loaded `/a.png` is among those gone, and the
  // first remaining photo takes its place with its full address.
  it.each([
    ['the first photo of one without a picture', '', '', '/a.png, /b.png', 'http://server/a.png'],
    ['the same, from a list', '', '', '[{"url":"/c.png"}]', 'http://server/c.png'],
    ['the picture that it has', '/old.png', '', ['http://x/d.png'], '/old.png'],
    ['a later photo that the office has chosen', '/b.png', '/a.png,/b.png', '/a.png,/b.png', '/b.png'],
    ['the next photo when its own was removed', '/a.png', '/a.png,/b.png', ['/b.png'], 'http://server/b.png'],
    ['none when its own was the only one', '/a.png', '/a.png', [], ''],
  ])('shows as the equipment %s', (_, loaded, had, photos, image) => {
    const fields = [field('photos', 'attachment'), field('more', 'attachment')]
    // The second attachment field has lost `/old.png`, which must not matter: only the first such
    // field decides about the picture.
    const held = ({ field_code }: FormField) => (field_code === 'photos' ? photos : ['/other.png'])
    expect(equipmentImage(fields, held, loaded, { photos: had, more: '/old.png' })).toBe(image)
  })
})

it.each([
  [' MAP', 'map'],
  ['list', 'grid'],
  [undefined, 'grid'],
])('returns to the view %j', (text, mode) => expect(readViewMode(text)).toBe(mode))
