import { beforeAll, expect, it } from 'vitest'
import { dice, type Dice } from '@/platform/test-chance'
import { ensureTexts } from '@/utils/i18n'
import { checkNumericValue, onRemarkInput, selectOption, setVerdict } from './answers'
import { applyBulkNormalDefaults } from './bulk-normal'
import { isItemCompleted } from './completeness'
import { answersTo, type Answers } from './entering'
import { isPhotoPart } from './entries'
import type { ChecklistItem } from './item'
import { harmOf, isText, saidBy } from './parts'
import { readChecklistItem } from './reading'

beforeAll(() => ensureTexts())

/** Something that somebody has entered. */
interface Statement {
  part: string
  says: string
  by: Phone | null
  isReplaced?: boolean
}

interface Phone {
  item: ChecklistItem
  answers: Answers
  known: Set<Statement>
  /** What of it stands on the screen. */
  seen: Set<Statement>
}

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
        url: `/${one.id}`,
      }))),
    () => applyBulkNormalDefaults([item]),
  ]
}

function draw(phone: Phone): void {
  phone.answers.draw('')
  const said = saidOn(phone)
  const shows = ({ part, says }: Statement) => isText(part, phone.item) || said[part] === says
  phone.seen = new Set([...phone.known].filter((one) => !one.isReplaced && shows(one)))
}

/** Notes what was said, and what whoever said it had before their eyes. */
function act(phone: Phone, random: Dice, step: number): void {
  const before = saidOn(phone)
  random.pick(deedsOf(phone, random, step))()
  const now = saidOn(phone)
  const isAuto = phone.item._auto === true
  phone.answers.enter()
  for (const part of new Set([...Object.keys(before), ...Object.keys(now)])) {
    if (before[part] === now[part]) continue
    for (const one of phone.known) {
      if (one.part === part && (phone.seen.has(one) || one.by === phone)) one.isReplaced = true
    }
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
    const learn = (one: Phone, other: Phone) => {
      one.answers.meet(other.item._entries!)
      for (const said of other.known) one.known.add(said)
    }
    for (let step = 1; step <= 12; step++) {
      const [one, other] = [random.pick(phones), random.pick(phones)]
      if (random.below(2)) act(one, random, step)
      else learn(one, other)
      // Somebody who is writing sees it later.
      if (random.below(3)) draw(one)
    }
    const all = phones.flatMap(({ known }) => [...known])
    for (const phone of phones) {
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
      if (isPhotoPart(part)) expect(said[part], told).toBe('photo')
      else if (isText(part, item)) expect(`\n${said[part]}\n`, told).toContain(`\n${says}\n`)
      else {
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
