/*
 * Checks yieldsTo, which tells whether one answer gives way to another. Answers are built either
 * alone, with held, or from an earlier one, with after, which passes that one's entry through
 * nextEntry and then sets the time freely, so that descent and clock can contradict each other.
 */
import { describe, expect, it } from 'vitest'
import { nextEntry, yieldsTo, type Held } from './entry'

const held = (by: string, at: number, more: Partial<Held> = {}): Held => ({
  entry: { by, at },
  open: false,
  ...more,
})
/** What somebody else has made of an answer. */
const after = (before: Held, by: string, at: number, more: Partial<Held> = {}): Held => ({
  ...held(by, at, more),
  entry: { ...nextEntry(by, before.entry), at },
})
/**
 * Has no entry at all, whereas `emptied` is laid over an answer that has one.
 */
const untouched: Held = { open: true }
const filled = { auto: true }
const emptied = { open: true }
const mine = held('me', 5)
const unknown = held('', 9)

describe('an answer', () => {
  // A row holds the title, the own answer, the other one and whether the own yields. Against
  // `mine` at 5, an unrelated answer at 6 wins and one at 4 loses, yet an answer made from `mine`
  // wins even at 1.
  it.each<[string, Held, Held, boolean]>([
    ['to what nobody has touched', mine, untouched, false],
    ['that came with the checklist, to any other', { open: false }, mine, true],
    ['to itself', mine, held('me', 5), false],
    ['to what was made of it, whatever the clocks say', mine, after(mine, 'you', 1), true],
    ['to what it was made of', after(mine, 'you', 1), mine, false],
    ['to an earlier one of the same person', after(after(mine, 'me', 6), 'me', 7), mine, false],
    ['to a later one, when neither was known to the other', mine, held('you', 6), true],
    ['to an earlier one, when neither was known to the other', mine, held('you', 4), false],
    ['of a person, to a later "all normal"', mine, held('you', 9, filled), false],
    ['of "all normal", to an earlier one of a person', held('me', 5, filled), held('you', 1), true],
    [
      'of "all normal", to a person who has emptied another',
      held('me', 5, filled),
      held('you', 9, emptied),
      false,
    ],
    ['to one that empties it', mine, after(mine, 'you', 6, emptied), true],
    ['to one that has emptied another', mine, held('you', 9, emptied), false],
    ['that was emptied, to the one that was there', after(mine, 'me', 6, emptied), mine, false],
    ['that was sent, to one of unknown age', { ...mine, sent: true }, unknown, true],
    ['that was not sent, to one of unknown age', mine, unknown, false],
  ])('yields %s', (_, own, other, expected) => {
    expect(yieldsTo(own, other)).toBe(expected)
  })
})
