/*
 * Checks the word tables against each other and against the real locale files. The first groups
 * send one word to several screens' lists and expect the answers to differ where the screens do.
 * The next ones cover health scores, tapped options and risks, and then `vocabulary` itself with
 * small made-up lists. The last test gathers the text keys out of the tables and looks each up in
 * the catalogue through `textOf`.
 */
import { describe, expect, it } from 'vitest'
import { approvalStatus, detailApproval } from './approval-status'
import { cardHealth, popupHealth } from './equipment-health'
import { countStatus, mapEquipment, mapStatusText, markerEquipment, popupEquipment } from './equipment-status'
import { findingCategory, inspectionOption, optionOutcome, riskCategory, riskLevel } from './inspection-words'
import {
  isDetailInspection,
  isDrawerInspection,
  isGroupInspection,
  isStartInspection,
} from './inspection-types'
import { approvalPriority, detailPriority, drawerPriority, listPriority } from './priority'
import { vocabulary, type Vocabulary } from './vocabulary'
import { commonItem } from './workforce'

const catalogue = import.meta.glob<Record<string, string>>('../locales/*/*.json', {
  eager: true,
  import: 'default',
})
const locales = ['zh-CN', 'en', 'ja']
/**
 * The part before the first dot names the file and the rest is one flat entry: "status.pending" is
 * "pending" in status.json. A missing file or entry gives undefined.
 */
function textOf(locale: string, key: string): string | undefined {
  const [namespace, ...rest] = key.split('.')
  return catalogue[`../locales/${locale}/${namespace}.json`]?.[rest.join('.')]
}

describe('words that screens read differently', () => {
  // "high " is medium on the detail screen because `lower` keeps the blank and the word falls
  // back. "中高" is high on lists and approvals, which search for parts and try 高 before 中; the
  // drawer wants the whole word.
  it.each([
    ['urgent', 'low', 'medium', 'high', 'urgent'],
    ['High', 'high', 'high', 'high', 'high'],
    ['high ', 'high', 'medium', 'high', 'high'],
    ['中高', 'high', 'medium', 'medium', 'high'],
    ['normal', 'low', 'medium', 'medium', 'normal'],
    ['1', 'low', 'medium', 'medium', 'high'],
    [undefined, 'low', 'medium', 'medium', ''],
  ])('priority %s: list %s, detail %s, drawer %s, approval %s', (word, ...levels) => {
    expect(
      [listPriority, detailPriority, drawerPriority, approvalPriority].map(({ read }) => read(word)),
    ).toEqual(levels)
  })

  // Drawer label, start, group, detail.
  it.each([
    ['Inspection', '1011'],
    ['INSPECTION', '1111'],
    ['电梯点检', '1011'],
    ['日常点检', '1111'],
    ['preventive', '0011'],
    ['Annual Calibration', '0001'],
    ['强制检验', '0010'],
    ['故障维修', '0000'],
  ])('type %s', (type, expected) => {
    const tests = [isDrawerInspection, isStartInspection, isGroupInspection, isDetailInspection]
    expect(tests.map((test) => Number(test(type))).join('')).toBe(expected)
  })

  it.each([
    ['running', 'running', 'running', 'success', '运行'],
    [' 离线 ', 'stopped', 'stopped', 'info', '离线'],
    ['stop', 'stopped', 'stopped', 'info', '停机'],
    ['In Use', 'stopped', 'idle', 'info', 'In Use'],
    ['', 'idle', 'idle', 'info', ''],
  ])('equipment "%s"', (word, ...expected) => {
    // The third answer is a colour, since the marker is judged by its tag and not by its word.
    expect([
      mapEquipment.read(word),
      popupEquipment.read(word),
      markerEquipment.tag(word).tone,
      countStatus.read(word),
    ]).toEqual(expected)
  })

  it('calls no equipment stopped or idle that may be running', () =>
    expect([' Stop ', 'In Use', '', null].map(mapStatusText)).toEqual([
      mapEquipment.named('stopped').text,
      'In Use',
      '',
      '',
    ]))

  it.each([
    [' Waiting ', 'pending', 'waiting'],
    ['退回申请人', 'returned_to_submitter', 'returned_to_submitter'],
    ['canceled', 'cancelled', 'cancelled'],
    ['Returned', 'returned', 'returned'],
    [null, '', ''],
  ])('approval %s', (word, ...expected) => {
    expect([approvalStatus.read(word), detailApproval.read(word)]).toEqual(expected)
  })
})

describe('health, options, risks', () => {
  it('judges health by screen and takes no number for 0', () => {
    expect([90, 80, 60, 40, 'x'].map(popupHealth.read)).toEqual([
      'excellent',
      'good',
      'warning',
      'danger',
      'danger',
    ])
    // The same scores as above, one grade kinder on cards: 80 is excellent here and good in the
    // popup. Text that is no number is danger in both.
    expect([90, 80, 60, 40, 'x'].map(cardHealth.read)).toEqual([
      'excellent',
      'excellent',
      'good',
      'warning',
      'danger',
    ])
  })

  it('knows what was tapped in any language', () => {
    for (const { words, read } of [commonItem, findingCategory, inspectionOption] as Vocabulary<string>[]) {
      for (const [word, { key, sent }] of Object.entries(words)) {
        const japanese = word === '完好' ? '良好' : word
        // Every word with other spellings must be recognised by its own label in all three
        // languages, so changing a translation means changing `sent` too. Such a word also needs a
        // key. The Japanese label of 完好 reads back as 良好.
        if (sent) expect(locales.map((locale) => read(textOf(locale, key!)))).toEqual([word, word, japanese])
      }
    }
  })

  it('reads options to the letter', () => {
    expect([true, 'はい', '異常', false, 'PASS', '需修复'].map(optionOutcome)).toEqual([
      'pass',
      'pass',
      'fail',
      'fail',
      null,
      null,
    ])
  })

  it('knows the spellings of a risk, and shows others as they came', () => {
    expect(['Work at-Height', 'hotwork', '粉尘'].map(riskCategory.read)).toEqual([
      'height',
      'hot_work',
      '粉尘',
    ])
    expect(['HIGH', ' Critical ', '未评估'].map(riskLevel.read)).toEqual(['high', 'critical', '未评估'])
  })
})

describe('a vocabulary', () => {
  it('shows a listed word by its text or as it was sent, and any other as it came', () => {
    const words = vocabulary(
      { open: { key: 'no.text', tone: 'info', sent: ['开'] }, shut: {} },
      { form: (sent) => sent.trim().toLowerCase() },
    )
    // "Shut" is listed but has no key, so it keeps its capital. "constructor" must stay unlisted
    // although every object inherits it, which is why `tag` asks `Object.hasOwn`.
    expect([' 开 ', 'Shut', 'constructor', null].map(words.tag)).toEqual([
      words.named('open'),
      { text: 'Shut', tone: 'neutral' },
      { text: 'constructor', tone: 'neutral' },
      { text: '', tone: 'neutral' },
    ])
    expect([words.is('开', 'open'), words.is('constructor', 'open', 'shut')]).toEqual([true, false])
  })

  it('counts every other word as its fallback, and can hide them', () => {
    const closed = vocabulary({ on: {}, off: {} }, { fallback: 'off' })
    // undefined is "off" too, because `empty` takes the value of `fallback` when it is not given.
    expect(['on', 'toString', undefined].map(closed.read)).toEqual(['on', 'off', 'off'])
    expect(vocabulary({ on: {} }, { others: 'hidden' }).tag('odd').text).toBe('')
  })
})

it('names only texts that the catalogue has', () => {
  const tables = import.meta.glob(['./*.ts', '!./*.test.ts'], { eager: true })
  // Stringifying drops the functions of each vocabulary and leaves its `words`, so only exported
  // data is searched.
  const words = JSON.stringify(Object.values(tables).map((table) => Object.values(table as object)))
  // Takes quoted strings with a dot after the first name as keys, so a dotted string exported for
  // another purpose would be looked up as well.
  const keys = words.match(/(?<=")[a-z]\w*\.[\w.]+(?=")/gi)!
  expect([...new Set(keys)].filter((key) => textOf('zh-CN', key) === undefined)).toEqual([])
})
