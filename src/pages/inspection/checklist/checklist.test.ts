/*
 * Checks the checklist's rules on plain items, without a screen. Most items pass through
 * readChecklistItem first, so they have the fields that answering, completeness and payload rely
 * on; the tests then change them in place, as the cards do, and look at verdicts, reasons and what
 * would be sent. The language is shared state: many expected texts are Chinese, so a test that
 * switches it has to end in zh-CN.
 */
import { beforeAll, describe, expect, it, onTestFinished } from 'vitest'
import { ensureTexts, setLocale } from '@/utils/i18n'
import { checkNumericValue, onRemarkInput, selectOption, setVerdict, textInputVisible } from './answers'
import { getDefaultChecklistTemplate } from './built-in'
import { applyBulkNormalDefaults, getBulkNormalCandidates, getDefaultNormalOption } from './bulk-normal'
import { groupedChecklist } from './categories'
import { getSubmitBlockReasons, isItemCompleted, shortReasons } from './completeness'
import { itemKeys, type ChecklistItem } from './item'
import { getNumericPlaceholder, isValueOutOfRange } from './limits'
import { buildSubmitChecklistPayload } from './payload'
import { shouldShowItemPhotos } from './photo-rules'
import { normalizeRequiredFlag, readChecklist, readChecklistItem } from './reading'
import { refusedPhotoText } from './refused-photos'
import { getChecklistSummaryStatus } from './summary'

// Reasons, placeholders and default options are translated, so the texts must be there before the
// first test.
beforeAll(() => ensureTexts())

/**
 * The title comes back in the reasons below, as in 「项」. Given fields come last and may replace the
 * id or title.
 */
const read = (fields: object) => readChecklistItem({ item_id: 1, title: '项', ...fields })
const select = (...options: string[]) => read({ type: 'select', options })
/**
 * Without an argument the limits are 10 and 20; an empty object gives an item without limits.
 */
const numeric = (fields: object = { min: 10, max: 20 }) => read({ type: 'numeric', ...fields })
const text = (fields: object = {}) => read({ type: 'text', ...fields })
const photo = { url: '/media/1.jpg' }

describe('reading a checklist', () => {
  it.each([
    [null, 0],
    [[null, { id: 1 }], 1],
    [{ items: [] }, 0],
    [{ data: [{ id: 1 }, { id: 2 }] }, 2],
    [{ data: { items: [{ id: 1 }] } }, 1],
  ])('finds the items of %j', (reply, count) => {
    expect(readChecklist(reply)).toHaveLength(count)
  })

  // A reply without a list, or with a list that holds no records, throws. Otherwise a failed
  // request would look like an order without a checklist.
  it.each([[{ data: {} }], [{}], ['<html>'], [[1]]])(
    'takes %j for a failure, not for an empty list',
    (reply) => {
      expect(() => readChecklist(reply)).toThrow()
    },
  )

  // Options split at Chinese and Latin commas, and they outweigh the type: a "numeric" with
  // options becomes a select. JSON that isn't a list gives the default pair. An item that says
  // nothing is read as text, although getCheckType alone would answer "select".
  it.each([
    [{ options: '好，坏, 一般' }, 'select', ['好', '坏', '一般']],
    [{ options: '["A","B"]', type: 'numeric' }, 'select', ['A', 'B']],
    [{ options: '{"a":1}', type: 'select' }, 'select', ['正常', '异常']],
    [{ type: 'boolean_pass' }, 'select', ['正常', '异常']],
    [{ type: 'Number' }, 'numeric', []],
    [{}, 'text', []],
  ])('gives %j a way to be answered', (fields, check_type, options) => {
    expect(read(fields)).toMatchObject({ check_type, options })
  })

  // Zero and false are answers, but an empty value gives way to result_value. The limit in rules
  // wins over the one beside it, and is stored as both min and min_value.
  it('keeps a measured 0, a false and limits of either name', () => {
    expect(numeric({ value: 0, min: 5, rules: { min: 0 } })).toMatchObject({
      result_value: 0,
      min: 0,
      min_value: 0,
    })
    expect(numeric({ result_value: false, max_value: 8 })).toMatchObject({ result_value: false, max: 8 })
    expect(numeric({ value: '', result_value: 3 }).result_value).toBe(3)
  })

  it.each([
    [' YES ', true],
    ['必填', true],
    [' 必填', false],
    ['可选', false],
    [1, true],
    [null, false],
  ])('reads the required flag %j as %s', (value, expected) => {
    expect(normalizeRequiredFlag(value)).toBe(expected)
  })

  it.each([[{ photos: [], photo_urls: ['/1.jpg'] }], [{ photo: '/1.jpg' }]])(
    'finds the photo in %j',
    (fields) => {
      expect(read(fields)).toMatchObject({ photo: '/1.jpg', photos: [{ url: '/1.jpg' }] })
    },
  )

  // A remark on an untouched item can be the instruction. A value of 0, a verdict or a photo shows
  // that somebody has answered, and then the remark is theirs. A standard of its own stays.
  it.each([
    [{}, '无异响'],
    [{ value: 0 }, ''],
    [{ verdict: 'wear' }, ''],
    [{ photo_urls: ['/1.jpg'] }, ''],
    [{ verdict: 'wear', standard: '不漏油' }, '不漏油'],
  ])('takes a remark for the standard only while nothing is answered: %j', (fields, standard) => {
    expect(read({ remark: '无异响', ...fields })).toMatchObject({ standard, remark: '无异响' })
  })

  it('takes the next flag when one is missing', () => {
    expect(read({ required: null, mandatory: 1 }).required).toBe(true)
  })

  // The number 7 and the text "7" make the same key, so the running count tells them apart. Items
  // without an id are counted separately.
  it('tells items apart that share an id or have none', () => {
    expect(itemKeys([{ item_id: 7 }, { id: '7' }, {}, {}])).toEqual(['7#1', '7#2', '#1', '#2'])
  })

  it('sorts categories by number and code, those without one last', () => {
    const item = (category_id: unknown, category_code = '') => read({ category_id, category_code })
    const sorted = (...items: ChecklistItem[]) => groupedChecklist(items).map((group) => group.id)
    // The category z has no code, and an empty code sorts before A2.
    expect(sorted(item('x', 'A10'), item(null), item('y', 'A2'), item('z'))).toEqual([
      'z',
      'y',
      'x',
      'default',
    ])
    expect(sorted(item(12), item(3), item('b'), item('a'))).toEqual(['3', '12', 'b', 'a'])
    expect(groupedChecklist(getDefaultChecklistTemplate()).map((group) => group.id)).toEqual([
      'record',
      'confirm',
      'default',
    ])
  })
})

describe('choosing an option', () => {
  it.each([
    ['正常', 'pass', 'normal'],
    ['OK', 'pass', 'normal'],
    ['整頓済み', 'pass', 'normal'],
    ['异常', 'fail', 'replace'],
    ['NG', 'fail', 'replace'],
    ['需修复', 'fail', 'wear'],
    ['Need Cleaning', 'fail', 'wear'],
    ['已停机', undefined, undefined],
  ])('%s records %s and %s', (option, result, verdict) => {
    const item = select('正常', option)
    // Leaves a fail and a replace behind, so that 已停机, which has no verdict, proves that both are
    // cleared.
    selectOption(item, '异常')
    selectOption(item, option)
    expect(item).toMatchObject({ result_value: option, result, verdict })
  })

  it('asks for a photo of what has to be replaced, in every language', async () => {
    // Chinese comes last, because the language stays set and later tests expect Chinese texts.
    for (const language of ['ja', 'en', 'zh-CN']) {
      await setLocale(language)
      // Of the built-in checklist, and of the server's without options of its own.
      for (const item of [getDefaultChecklistTemplate()[0]!, read({ type: 'select' })]) {
        expect(shouldShowItemPhotos(item)).toBe(false)
        selectOption(item, item.options[1]!)
        expect(getSubmitBlockReasons([item])).toHaveLength(1)
        expect(shouldShowItemPhotos(item)).toBe(true)
        item.photos = [photo]
        expect(getSubmitBlockReasons([item])).toEqual([])
      }
    }
  })
})

describe('measured values', () => {
  // One comma followed by one digit is a decimal sign, so "20,5" is 20.5 and above 20. "1,200"
  // could be 1.2 or 1200 and gets neither verdict nor warning. A value with a unit can warn, but
  // sets no verdict.
  it.each([
    ['10', 'normal', false],
    ['20', 'normal', false],
    ['9.9', 'wear', true],
    ['20.1', 'replace', true],
    ['20,5', 'replace', true],
    ['２０．５', 'replace', true],
    ['20,5 mm', undefined, true],
    ['25mm', undefined, true],
    ['−5', 'wear', true],
    ['ー5', 'wear', true],
    ['—5', 'wear', true],
    ['12。5', 'normal', false],
    ['12,', 'normal', false],
    ['1,200', undefined, false],
    ['', undefined, false],
  ])('%j within 10 and 20 is %s', (value, verdict, warns) => {
    const item = numeric()
    item.result_value = value
    checkNumericValue(item)
    expect(item.verdict).toBe(verdict)
    expect(isValueOutOfRange(item)).toBe(warns)
  })

  it("keeps the user's own verdict unless it is a normal that isn't true", () => {
    const item = numeric()
    setVerdict(item, 'wear')
    item.result_value = '15'
    checkNumericValue(item)
    expect(item.verdict).toBe('wear')
    // With 99 above the limit of 20, this normal can't stand. The lock is opened too, so that the
    // next measured value may set the verdict again.
    setVerdict(item, 'normal')
    item.result_value = '99'
    checkNumericValue(item)
    expect(item).toMatchObject({ verdict: 'replace', _verdict_locked: false })
  })

  it('need a number only where there is a limit', () => {
    const [free, limited] = [numeric({}), numeric()]
    for (const item of [free, limited]) setVerdict(item, 'normal')
    expect([free, limited].map(isItemCompleted)).toEqual([true, false])
    limited.result_value = 0
    expect(isItemCompleted(limited)).toBe(true)
  })

  it('that nobody can read as one number are asked about before they are submitted, also where nothing is required', () => {
    const item = numeric({ max: 1500 })
    // Answers the completed flag, followed by the reasons, so that one comparison covers both.
    const asks = (value: string) => {
      item.result_value = value
      return [isItemCompleted(item), ...getSubmitBlockReasons([item])]
    }
    for (const value of ['1,200', '1,200.5', '9..5', '9。。5', '1.2.3', '9.5.', '.'])
      expect([value, ...asks(value)]).toEqual([value, false, '「项」请输入数值'])
    const readable = [
      '1200',
      '5 mm，略有磨损',
      '>500 MΩ',
      '12.5,12.3',
      '12.5,12.3,12.4',
      '380,381,379',
      '102,98,101',
    ]
    // Filtering for the failures makes a failing run name the values that weren't accepted.
    expect(readable.filter((value) => !asks(value)[0])).toEqual([])
    // The unreadable value stays in the item; "not applicable" with a sufficient reason lifts the
    // demand for a number.
    asks('1,200')
    setVerdict(item, 'na')
    onRemarkInput(item, '够不着设备')
    expect(getSubmitBlockReasons([item])).toEqual([])
  })

  it('tell an open end of the range', () => {
    expect(getNumericPlaceholder(numeric({ max: 10 }))).toBe('范围: -∞ ~ 10')
  })
})

describe('texts and reasons', () => {
  // The written 正常 belongs to the verdict, so damage empties it and opens the input. A description
  // of four characters is too short, and the fifth makes it enough.
  it('writes what "normal" means, and takes it back for damage', () => {
    const item = text()
    setVerdict(item, 'normal')
    expect([item.result_value, textInputVisible(item)]).toEqual(['正常', false])
    setVerdict(item, 'wear')
    expect([item.result_value, textInputVisible(item)]).toEqual(['', true])
    item.result_value = '磨损三毫'
    expect(isItemCompleted(item)).toBe(false)
    expect(getSubmitBlockReasons([item])[0]).toContain('需填写描述')
    item.result_value += '米'
    expect(isItemCompleted(item)).toBe(true)
  })

  it('takes "not applicable" with a reason, and drops the reason with it', () => {
    const item = text({ required: true })
    setVerdict(item, 'na')
    // Four characters don't explain enough, five do. onRemarkInput sets the verdict again, which
    // works out completed anew each time.
    onRemarkInput(item, '够不着啊')
    expect(item.completed).toBe(false)
    onRemarkInput(item, '够不着设备')
    expect([item.completed, isItemCompleted(item)]).toEqual([true, true])
    setVerdict(item, 'normal')
    expect([item.remark, item.notes]).toEqual(['', ''])
  })

  it('names eight reasons and counts the others', () => {
    const reasons = getSubmitBlockReasons(Array.from({ length: 10 }, () => text({ required: true })))
    expect(reasons[0]).toBe('「项」请完成所有必填项')
    // Eight reasons and one line for the remaining two make nine.
    expect(shortReasons(reasons)).toHaveLength(9)
    expect(shortReasons(reasons).at(-1)).toBe('…(+2)')
  })

  it('names an item in English without corner brackets', async () => {
    // Registered before the switch, so the language returns even when an expectation fails.
    onTestFinished(async () => void (await setLocale('zh-CN')))
    await setLocale('en')
    expect(getSubmitBlockReasons([text({ required: true })])).toEqual(['项: Required item not completed'])
    expect(refusedPhotoText('Hook')).toBe('Hook: The server refused a photo. Delete it and take another')
  })

  it('wants a photo that is always due, also of an optional item that does not apply', () => {
    const item = text({ photo_required_when: 'always', verdict: 'na', remark: '够不着设备' })
    expect(getSubmitBlockReasons([item])[0]).toContain('必须上传照片')
    expect(isItemCompleted(item)).toBe(false)
  })
})

describe('all normal', () => {
  // An option that means normal wins wherever it stands. Failing that, a neutral one such as 已停机
  // will do, but neither damage nor "not applicable", even with spaces around it.
  it.each([
    [['异常', '正常'], '正常'],
    [['已停机', '完好'], '完好'],
    [['需修复', '已停机'], '已停机'],
    [['需清理', '不适用'], ''],
    [['NG', ' N/A '], ''],
  ])('picks from %j %j', (options, expected) => {
    expect(getDefaultNormalOption(select(...options))).toBe(expected)
  })

  it('leaves alone what somebody has touched, and what needs a look', () => {
    const touched = text({ remark: '稍后再看' })
    const stopped = select('需修复', '已停机')
    const items = [touched, stopped, numeric(), read({ type: 'photo' }), select('需清理', '不适用')]
    expect(getBulkNormalCandidates(items)).toHaveLength(2)
    // The numeric item counts on both sides: it gets its normal, but stays open because its limits
    // demand a number. With the touched text, the photo and the select without a harmless option,
    // that makes four.
    expect(applyBulkNormalDefaults(items)).toEqual({ auto: 2, manual: 4 })
    // Choosing 已停机 alone would leave result and verdict empty; the bulk step adds both afterwards.
    expect(stopped).toMatchObject({ result_value: '已停机', result: 'pass', verdict: 'normal' })
    expect(touched.verdict).toBeUndefined()
  })
})

describe('what goes to the server', () => {
  const image = 'data:image/png;base64,AA'

  // Submitting needs the image itself. The server draft gets a marker in its place and no
  // photo_urls.
  it('holds a signature that is still on the phone, in a draft only the word that there is one', () => {
    const item = read({ type: 'signature' })
    item.signature_url = image
    const [sent] = buildSubmitChecklistPayload([item])
    expect(sent).toMatchObject({ signature_url: image, photo_urls: [image], value: '已签名' })
    const [draft] = buildSubmitChecklistPayload([item], { forServerDraft: true })
    expect(draft).toMatchObject({ signature_url: '__signed__', result_value: '已签名' })
    expect(draft).not.toHaveProperty('photo_urls')
  })

  // Full-width digits and a decimal comma are rewritten for numeric items. A value with a unit
  // goes out as typed, and so does a text that happens to be a digit.
  it.each([
    ['numeric', '２０．５', '20.5'],
    ['numeric', '20,5', '20.5'],
    ['numeric', '25 mm', '25 mm'],
    ['text', '３', '３'],
  ])('sends a %s %j as %j', (type, value, sent) => {
    const item = { ...read({ type }), result_value: value }
    expect(buildSubmitChecklistPayload([item])[0]).toMatchObject({ value: sent, result_value: sent })
  })

  it('leaves out photos that are still on the phone', () => {
    const item = read({ type: 'photo', photos: [photo, 'local://1/a.jpg'] })
    const [sent] = buildSubmitChecklistPayload([item])
    expect(sent).toMatchObject({ photo_urls: ['/media/1.jpg'], photos: [{ url: '/media/1.jpg' }] })
  })
})

// Replace outweighs wear, and wear outweighs normal. The items here are bare objects that were
// never read, so the summary has to cope with missing fields and take damage from result or
// result_value when no verdict tells it.
it('sums a checklist up by its worst item', () => {
  const items = (...fields: object[]) => fields as ChecklistItem[]
  expect(getChecklistSummaryStatus(items({ verdict: 'normal' }, { verdict: 'wear' }))).toBe('wear')
  expect(getChecklistSummaryStatus(items({ verdict: 'wear' }, { need_replace: true }))).toBe('replace')
  expect(getChecklistSummaryStatus(items({ result_value: '异常' }))).toBe('wear')
  expect(getChecklistSummaryStatus(items({ verdict: 'na' }, { result: 'abnormal part' }))).toBe('wear')
  expect(getChecklistSummaryStatus([])).toBe('')
})
