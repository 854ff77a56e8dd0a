/*
 * Checks that what people enter on several phones survives, whoever meets whom first. Four
 * simulated phones hold copies of one item; random deeds, meetings and draws run on them through
 * answersTo, while Statement objects keep a separate account of what was said, who knows it and
 * what was on the screen. At the end the phones meet in full, and the account is held against the
 * fields. The later tests take single cases by hand: drafts that carry no entries, and answers
 * that come after an item was submitted.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { dice, type Dice } from '@/platform/test-chance'
import { ensureTexts } from '@/utils/i18n'
import { checkNumericValue, onRemarkInput, selectOption, setVerdict } from './answers'
import { applyBulkNormalDefaults } from './bulk-normal'
import { isItemCompleted } from './completeness'
import { answersTo, entriesIn, leftOut, type Answers } from './entering'
import { isPhotoPart } from './entries'
import type { ChecklistItem } from './item'
import { lateAnswer } from './late-answer'
import { harmOf, isText, saidBy, type Written } from './parts'
import { readChecklistItem } from './reading'

beforeAll(() => ensureTexts())

/** Something that somebody has entered. */
interface Statement {
  part: string
  says: string
  by: Phone | null
  /**
   * The phones share the Statement objects, so setting this through one phone marks it for all of
   * them.
   */
  isReplaced?: boolean
}

interface Phone {
  item: ChecklistItem
  answers: Answers
  /**
   * A meeting adds to this at once, but to `seen` only after a draw.
   */
  known: Set<Statement>
  /** What of it stands on the screen. */
  seen: Set<Statement>
}

/**
 * An upload changes a photo's address, so a photo is reduced to one word and its upload doesn't
 * count as a new statement.
 */
const textOf = (says: unknown) => (typeof says === 'object' ? 'photo' : String(says ?? ''))
const saidOn = ({ item }: Phone) =>
  Object.fromEntries(Object.entries(saidBy(item)).map(([part, says]) => [part, textOf(says)]))

function deedsOf({ item }: Phone, random: Dice, step: number): (() => unknown)[] {
  const { check_type, options, photos } = item
  const answer = {
    select: () => selectOption(item, random.pick(options)),
    numeric() {
      item.result_value = random.pick(['5', '15', '50'])
      checkNumericValue(item)
    },
    text: () => (item.result_value = `值 ${step}`),
  }[check_type as 'text']
  return [
    answer,
    answer,
    () => check_type !== 'select' && setVerdict(item, random.pick(['normal', 'wear', 'replace', 'na'])),
    () => onRemarkInput(item, `${random.pick(['', `${item.remark}\n`])}备注 ${step}`),
    () => onRemarkInput(item, ''),
    () => (item.photos = [...photos, { url: `local://${step}/a.jpg` }]),
    () => (item.photos = photos.filter(() => random.below(2))),
    () =>
      (item.photos = photos.map((one) => ({
        ...one,
        local_url: one.local_url ?? one.url,
        url: `/${(one.local_url ?? one.url).replace('://', '-')}`,
      }))),
    () => applyBulkNormalDefaults([item]),
  ]
}

/**
 * Draws, then works out what the person can see. The field being written in keeps what was seen
 * before, a text shows all its lines, and another part shows one answer, so only statements equal
 * to it count. act() depends on this: a person replaces only what they saw or said themselves.
 */
function draw(phone: Phone, writing?: Written): void {
  phone.answers.draw('', writing)
  const said = saidOn(phone)
  const shows = (one: Statement) =>
    one.part === writing ? phone.seen.has(one) : isText(one.part, phone.item) || said[one.part] === one.says
  phone.seen = new Set([...phone.known].filter((one) => !one.isReplaced && shows(one)))
}

/** Notes what was said, and what whoever said it had before their eyes. */
function act(phone: Phone, random: Dice, step: number): void {
  const before = saidOn(phone)
  random.pick(deedsOf(phone, random, step))()
  const now = saidOn(phone)
  // Read before enter(), which clears _auto once a person changes something that "all normal" has
  // filled in.
  const isAuto = phone.item._auto === true
  phone.answers.enter()
  // Both sets of parts are needed, as a part that was taken back is missing from `now`.
  for (const part of new Set([...Object.keys(before), ...Object.keys(now)])) {
    if (before[part] === now[part]) continue
    for (const one of phone.known) {
      // A person's own statement goes even when unseen: the entry's key holds the part and the
      // phone, so a new entry overwrites the old one.
      if (one.part === part && (phone.seen.has(one) || one.by === phone)) one.isReplaced = true
    }
    // Nothing is noted for a part taken back, nor for one that "all normal" filled in, because
    // such an entry gives way to any person's.
    if (!(part in now) || (isAuto && phone.item._auto)) continue
    const said = { part, says: now[part]!, by: phone }
    phone.known.add(said)
    phone.seen.add(said)
  }
}

it.each([
  ['an option', { type: 'select', options: ['正常', '需修复', '异常'] }],
  ['a measured value', { type: 'numeric', min: 10, max: 20 }],
  ['a text', { type: 'text' }],
  [
    'what a checklist has brought along',
    { type: 'text', value: '渗油', verdict: 'wear', remark: '上次已擦净' },
  ],
])('loses nothing of %s that nobody has replaced while seeing it, whoever meets whom first', (_, sent) => {
  for (let trial = 1; trial <= 400; trial++) {
    const random = dice(trial)
    const read = () => readChecklistItem({ item_id: 1, title: '项', ...sent })
    const brought = Object.entries(saidBy(read())).map(([part, says]) => ({
      part,
      says: textOf(says),
      by: null,
    }))
    const phones = ['A', 'B', 'C', 'D'].map((by): Phone => {
      const item = read()
      return { item, answers: answersTo(item, by), known: new Set(brought), seen: new Set(brought) }
    })
    // Goes one way: `one` takes in the entries, `other` learns nothing, and the screen stays as it
    // was until a draw.
    const learn = (one: Phone, other: Phone) => {
      one.answers.meet(other.item._entries!)
      for (const said of other.known) one.known.add(said)
    }
    for (let step = 1; step <= 12; step++) {
      const [one, other] = [random.pick(phones), random.pick(phones)]
      if (random.below(2)) act(one, random, step)
      else learn(one, other)
      // Somebody who is writing sees it later, or all but that field.
      const fields = one.item.check_type === 'select' ? [] : (['value'] as const)
      if (random.below(3)) draw(one, random.pick([undefined, 'remark', ...fields]))
    }
    const all = phones.flatMap(({ known }) => [...known])
    for (const phone of phones) {
      // Shuffled, because the order must not matter. After the first round the phone holds the
      // entries of all; the second repeats the meetings, which must change nothing.
      const others = phones.toSorted(() => random.below(3) - 1)
      for (const other of others) learn(phone, other)
      for (const other of others) learn(phone, other)
      draw(phone)
    }
    const [{ item }] = phones as [Phone]
    const said = saidOn(phones[0]!)
    for (const { part, says, isReplaced } of all) {
      if (isReplaced) continue
      const told = `trial ${trial}: ${part} ${says}`
      // The line breaks around both texts make whole lines match. Without them a lost "备注 1" would
      // still be found in "备注 12".
      if (isPhotoPart(part)) expect(said[part], told).toBe('photo')
      else if (isText(part, item)) expect(`\n${said[part]}\n`, told).toContain(`\n${says}\n`)
      else {
        // A milder answer may be hidden behind a worse one, in the value or in the verdict, so the
        // harm is compared and not the words.
        const worst = Math.max(
          harmOf('value', said.value ?? '', item),
          harmOf('verdict', item.verdict ?? '', item),
        )
        expect(worst, told).toBeGreaterThanOrEqual(harmOf(part, says, item))
      }
      expect(item._auto, told).toBe(false)
    }
    for (const phone of phones) {
      expect({ ...saidOn(phone), done: isItemCompleted(phone.item) }, `trial ${trial}`).toEqual({
        ...said,
        done: isItemCompleted(item),
      })
    }
  }
})

describe('a draft without entries', () => {
  // answersTo has to come before `own`, since it takes down the fields that enter() compares with.
  // The draft is read against plain(), which carries the entries just made, and the final draw
  // brings the outcome into the fields.
  const meet = (sent: object, own: (item: ChecklistItem) => unknown, draft: object, isUnsent = false) => {
    const item = readChecklistItem({ item_id: 1, ...sent })
    const answers = answersTo(item, 'me')
    own(item)
    answers.enter()
    answers.meet(entriesIn({ item_id: 1, ...draft }, answers.plain(), isUnsent))
    answers.draw('')
    return item
  }
  const write = (text: string) => (item: ChecklistItem) => (item.result_value = text)
  const nothing = () => {}

  // In the first row no entry is there to protect, so the part is filled although something is
  // unsent. In the second, the entry for "mine" is struck and "theirs" gets a time one higher. In
  // the third, isUnsent makes entriesIn pass over a part that a person has entered.
  it.each([
    ['fills what is open', nothing, { value: 'theirs' }, true, 'theirs'],
    ['takes the place of what was sent before', write('mine'), { value: 'theirs' }, false, 'theirs'],
    ['leaves what has not been sent', write('mine'), { value: 'theirs' }, true, 'mine'],
    ['takes nothing away', write('mine'), { value: '' }, false, 'mine'],
    [
      'may hold an older value beside the result',
      nothing,
      { value: 'old', result_value: 'new' },
      false,
      'new',
    ],
  ])('%s', (_, own, draft, isUnsent, expected) => {
    expect(meet({ type: 'text' }, own, draft, isUnsent).result_value).toBe(expected)
  })

  it('counts a signature on another phone as not signed yet', () => {
    // The draft's own `completed` doesn't help, as isItemCompleted works the state out from the
    // fields.
    const marker = { signature_url: '__signed__', value: '已签名', result_value: '已签名', completed: true }
    expect(isItemCompleted(meet({ type: 'signature' }, nothing, marker))).toBe(false)
    const signed = meet({ type: 'signature' }, nothing, { signature_remote_url: '/media/s.png' })
    expect(signed.signature_url).toMatch(/^http.*\/media\/s\.png$/)
  })

  it('gives a photo back that is known by its address', () => {
    const own = (item: ChecklistItem) =>
      (item.photos = [{ url: '/media/a.jpg', local_url: 'local://1/a.jpg' }, { url: 'local://2/b.jpg' }])
    // a.jpg is known by its address and stays one photo, b.jpg is kept though the draft lacks it,
    // and c.jpg is new. That makes three photos, of which photo_urls lists the two that aren't
    // local.
    const { photo_urls, photos } = meet({ type: 'photo' }, own, { photos: ['/media/a.jpg', '/media/c.jpg'] })
    expect(photo_urls!.toSorted()).toEqual(['/media/a.jpg', '/media/c.jpg'])
    expect(photos).toHaveLength(3)
  })
})

it('tells what came too late for a submitted item', () => {
  const read = (fields: object) => readChecklistItem({ item_id: 1, type: 'text', ...fields })
  const item = read({ remark: 'brought along' })
  const answers = answersTo(item, 'me')
  setVerdict(item, 'wear')
  item.result_value = 'crack'
  item.photos = [{ url: 'local://1/a.jpg' }]
  answers.enter()
  const missing = (fields: object) => Object.keys(leftOut(answers.plain(), read(fields)))
  // The remark isn't listed though the submitted item lacks it: it came with the checklist, and
  // only entered parts count.
  expect(missing({ verdict: 'normal', value: '正常' })).toEqual(['value', 'verdict', 'photo:1'])
  // A text is compared line by line, so "crack" is found as the second line.
  expect(missing({ verdict: 'wear', value: 'oil\ncrack' })).toEqual(['photo:1'])

  const told = () => lateAnswer(answers.plain(), undefined)[0]!.text
  expect(told()).toMatch(/crack.* · \d{4}-\d\d-\d\d \d\d:\d\d$/)
  // An older app has told no times.
  item._entries = entriesIn({ value: 'crack' }, read({}), false)
  // entriesIn starts from 0 and gives this entry the time 1, which is no clock time, so none
  // follows the text.
  expect(told()).toMatch(/crack$/)
})
