/** What people enter in one item, here and elsewhere: from its fields into the entries, and back. */
import { markRaw, toRaw } from 'vue'
import { photoUrl } from '@/records/files'
import type { DraftItem } from '../saving/reading'
import { setItemRemark } from './answers'
import { enforceCompletionState } from './completeness'
import {
  isPhotoPart,
  isPicture,
  keyOf,
  meet,
  nextTime,
  partOf,
  standing,
  struck,
  type Entries,
  type Entry,
  type Says,
} from './entries'
import { getRemarkText, type ChecklistItem } from './item'
import {
  broughtBy,
  fillIn,
  harmOf,
  isSame,
  isText,
  saidBy,
  saidInDraft,
  type Said,
  type Written,
} from './parts'

const ofPart = (entries: Entries, part: string) =>
  Object.entries(entries).filter(([key]) => partOf(key) === part)

/**
 * What the entries say together, and which of them can be read from it. `brought`: what the checklist has brought along
 * counts where nobody has entered anything.
 */
function whatStands(item: ChecklistItem, brought: Said): { said: Said; shown: Entries } {
  const entries = item._entries ?? {}
  const touched = new Set(Object.keys(entries).map(partOf))
  const said = Object.fromEntries(Object.entries(brought).filter(([part]) => !touched.has(part)))
  const all = standing(entries)
  const shown: Record<string, Entry> = {}
  for (const part of new Set(all.map(([key]) => partOf(key)))) {
    const own = all.filter(([key]) => partOf(key) === part)
    const words = own.map(([, { says }]) => says)
    const isWhole = isText(part, item)
    // The worst counts, else the latest.
    const worst = words.reduce((one, other) =>
      harmOf(part, other, item) >= harmOf(part, one, item) ? other : one,
    )
    said[part] = isWhole && words.length > 1 ? [...new Set(words)].join('\n') : worst
    Object.assign(shown, Object.fromEntries(own.filter(([, { says }]) => isWhole || isSame(says, worst))))
  }
  return { said, shown }
}

/** One item on the screen. */
export interface Answers {
  /** Notes what was changed in the fields since they were drawn. False when nothing was. */
  enter(): boolean
  /** Takes in what others have entered. False when all of it is known. The fields show it when they are drawn. */
  meet(theirs: Entries): boolean
  /**
   * `mark`: why nobody could get to the equipment, which covers the verdict. The field that somebody is writing in shows
   * what others have entered there when it is drawn again.
   */
  draw(mark: string, writing?: Written): void
  /** A copy as it is stored: without a mark, and with what isn't drawn yet. */
  plain(): ChecklistItem
}

/** `by` names the open checklist. */
export function answersTo(item: ChecklistItem, by: string): Answers {
  const brought = broughtBy(item)
  item._entries = markRaw({ ...toRaw(item)._entries })
  let drawn = { said: saidBy(item), shown: {} as Entries, mark: '', isAuto: false }
  let isBehind = Object.keys(item._entries).length > 0

  return {
    enter() {
      const now = saidBy(item)
      const { said, shown, mark, isAuto } = drawn
      const isGotTo = mark !== '' && item.verdict !== 'na'
      const isTapped = isAuto && !item._auto
      if (!isGotTo && !isTapped && JSON.stringify(now) === JSON.stringify(said)) return false

      const parts = Object.keys({ ...said, ...now })
      const changed = new Set(parts.filter((part) => !isSame(said[part], now[part])))
      // Leaving "not applicable" empties the remark. Below a mark that takes nothing back.
      if (isGotTo && !now.remark) changed.delete('remark')
      // Who answers below a mark, or adds something to what "all normal" has filled in, says all of it.
      const isAdopted = isTapped || (isAuto && changed.size > 0)
      for (const part of ['value', 'verdict'])
        if (part in now && (isGotTo || (isAdopted && ofPart(shown, part).length))) changed.add(part)

      const entries: Record<string, Entry> = { ...item._entries }
      const next: Record<string, Entry> = {}
      const auto = item._auto === true && !isAuto
      let at = nextTime(entries)
      for (const [key, seen] of Object.entries(shown)) {
        const says = now[partOf(key)]
        const isKnown = entries[key]!.at === seen.at
        if (!changed.has(partOf(key))) next[key] = seen
        else if (isKnown) entries[key] = struck(entries[key]!)
        // An upload is no new answer.
        if (key in next && isKnown && isPicture(says)) entries[key] = { ...entries[key]!, says }
      }
      for (const part of changed) {
        const key = keyOf(part, by)
        const entry = { at: at++, says: now[part] ?? said[part]!, ...(auto && { auto }) }
        entries[key] = part in now ? entry : struck(entry)
        if (part in now) next[key] = entry
      }
      item._entries = markRaw(entries)
      item._auto = auto || (isAuto && !isAdopted)
      drawn = { said: now, shown: next, mark: isGotTo ? '' : mark, isAuto: item._auto }
      // What it has covered may show again.
      isBehind = true
      return true
    },

    meet(theirs) {
      const own = item._entries ?? {}
      const met = meet(own, theirs)
      if (Object.keys(met).every((key) => met[key] === own[key])) return false
      item._entries = markRaw(met)
      isBehind = true
      return true
    },

    draw(mark, writing) {
      if (mark === drawn.mark && !isBehind) return
      isBehind = writing !== undefined
      const { said, shown } = whatStands(item, brought)
      const entries = [
        ...Object.entries(shown).filter(([key]) => partOf(key) !== writing),
        ...Object.entries(drawn.shown).filter(([key]) => partOf(key) === writing),
      ]
      const isAuto = entries.length > 0 && entries.every(([, { auto }]) => auto)
      fillIn(item, said, writing)
      item._auto = isAuto
      if (mark) {
        setItemRemark(item, getRemarkText(item) || mark)
        Object.assign(item, { verdict: 'na', _verdict_locked: true })
      }
      const seen = entries.filter(([key]) => !mark || partOf(key) !== 'verdict')
      drawn = { said: saidBy(item), shown: Object.fromEntries(seen), mark, isAuto }
    },

    plain() {
      const copy = { ...toRaw(item) }
      if (isBehind || drawn.mark) fillIn(copy, whatStands(copy, brought).said)
      enforceCompletionState(copy)
      return copy
    },
  }
}

/**
 * What a draft knows of an item. Without entries it reads as if nobody in particular had entered what is new in it, and
 * nobody took away what it lacks. While this phone has something unsent, it fills open parts only.
 */
export function entriesIn(draft: DraftItem, item: ChecklistItem, isUnsent: boolean): Entries {
  if (draft._entries) return draft._entries as Entries
  const here = item._entries ?? {}
  const photoIds = new Map(
    Object.entries(here)
      .filter(([key]) => isPhotoPart(key))
      .map(([key, { says }]) => [photoUrl(says), partOf(key).slice('photo:'.length)]),
  )
  const own = saidBy(item)
  const theirs = saidInDraft(draft, item, photoIds)
  const found: Record<string, Entry> = {}
  for (const part of new Set([...Object.keys(theirs), ...Object.keys(here).map(partOf)])) {
    const before = ofPart(here, part)
    const isNew = part in theirs && !isSame(theirs[part], own[part])
    const isLacking = part in own && !(part in theirs)
    if (isLacking || (isNew && isUnsent && before.some(([, { auto }]) => !auto))) continue
    for (const [key, entry] of before) found[key] = isNew ? struck(entry) : entry
    const at = Math.max(0, ...before.map(([, entry]) => entry.at)) + 1
    if (isNew) found[keyOf(part, '')] = { at, says: theirs[part]! }
  }
  return found
}

/**
 * The parts that people have entered here and that the submitted item doesn't show: they came too late. A photo counts
 * also while it waits for its upload.
 */
export function leftOut(item: ChecklistItem, submitted: ChecklistItem | undefined): Said {
  const theirs = saidBy(submitted ?? {})
  const entered = new Set(standing(item._entries ?? {}).map(([key, { auto }]) => !auto && partOf(key)))
  const lines = (says: unknown) => String(says ?? '').split('\n')
  const isIn = (part: string, says: Says) => {
    if (isPhotoPart(part)) return Object.values(theirs).some((one) => isPicture(one) && isSame(one, says))
    if (!isText(part, item)) return isSame(theirs[part], says)
    return lines(says).every((line) => lines(theirs[part]).includes(line))
  }
  return Object.fromEntries(
    Object.entries(saidBy(item)).filter(([part, says]) => entered.has(part) && !isIn(part, says)),
  )
}
