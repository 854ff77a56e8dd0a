/** For tests that try things by chance: people who enter different parts of one item, and what has to be left of it. */
import type { Dice } from '@/platform/test-chance'
import { selectOption, setItemRemark, setVerdict } from './checklist/answers'
import type { ChecklistItem } from './checklist/item'
import { harmOf } from './checklist/parts'

/**
 * One thing that somebody entered into the item at index `at`. It has to be found in the end
 * unless isReplaced is set.
 */
interface Statement {
  /**
   * Compared by identity, so two tabs of the same user count as two people.
   */
  by: object
  at: number
  part: 'value' | 'verdict' | 'remark' | 'photo'
  says: string
  isReplaced?: boolean
}

/**
 * Remarks may hold the words of several people, one per line. A missing text gives one empty line.
 */
const linesOf = (text: unknown) => String(text ?? '').split('\n')

const shownIn = (item: ChecklistItem, part: Statement['part']): string[] =>
  ({
    value: () => linesOf(item.result_value),
    verdict: () => [String(item.verdict)],
    remark: () => linesOf(item.remark),
    photo: () => item.photos.map(({ url }) => url.split('/').at(-1)!),
  })[part]()

export function createWitness(random: Dice) {
  const told: Statement[] = []

  /** Whoever enters something replaces what they see, and what they have said before. */
  function say(
    by: object,
    item: ChecklistItem,
    at: number,
    part: Statement['part'],
    enter: (says: string) => string,
  ) {
    // Has to be read before `enter` changes the item: only what was visible then counts as seen.
    const shown = shownIn(item, part)
    const says = enter(`${told.length + 1}`)
    const left = shownIn(item, part)
    for (const one of told) {
      // What still stands there is not replaced: if '1' becomes '1\n2', the statement '1' holds.
      if (one.at !== at || one.part !== part || left.includes(one.says)) continue
      // Photos stand side by side, so a new one does not replace an earlier one by the same person
      // that this tab does not show.
      if (shown.includes(one.says) || (one.by === by && part !== 'photo')) one.isReplaced = true
    }
    // Removing a photo says '', and repeating what is already shown adds nothing that could get
    // lost.
    if (says && !shown.includes(says)) told.push({ by, at, part, says })
    return `${part} ${says} in ${at}`
  }

  return {
    /** Answers what was done. */
    enter(by: object, item: ChecklistItem, at: number): string {
      const { check_type, options } = item
      const deeds = {
        value: (next: string) => {
          if (check_type !== 'select') return (item.result_value = next)
          const option = random.pick(options)
          selectOption(item, option)
          return option
        },
        verdict: () => {
          const verdict = random.pick(['normal', 'wear', 'replace'] as const)
          setVerdict(item, verdict)
          return verdict
        },
        remark(next: string) {
          // Either adds a line below the present remark or writes over it.
          setItemRemark(item, random.below(2) ? `${item.remark}\n${next}` : next)
          return next
        },
        photo(next: string) {
          const name = `${next}.jpg`
          item.photos = [...item.photos, { url: `local://${next}/${name}` }]
          return name
        },
        away() {
          item.photos = item.photos.slice(1)
          return ''
        },
      }
      const name = random.pick(Object.keys(deeds) as (keyof typeof deeds)[])
      // On a select item, the verdict is entered by choosing an option, so it is recorded as a
      // value.
      const isChoice = name === 'verdict' && check_type === 'select'
      return say(
        by,
        item,
        at,
        name === 'away' ? 'photo' : isChoice ? 'value' : name,
        deeds[isChoice ? 'value' : name],
      )
    },

    isAnswered: (at: number) => told.some((one) => one.at === at && !one.isReplaced),

    /** What nobody has replaced, and is missing all the same. */
    missingIn: (items: readonly ChecklistItem[]): string[] =>
      told
        .filter(({ at, part, says, isReplaced }) => {
          const item = items[at]
          // A replaced statement is not missed; one whose item is gone is.
          if (isReplaced || !item) return !isReplaced
          const isWritten = part === 'remark' || part === 'photo' || item.check_type === 'text'
          // Written words have to be there literally.
          if (part !== 'verdict' && isWritten) return !shownIn(item, part).includes(says)
          // Options, numbers and verdicts may give way to a graver finding, so they are missing
          // only if the verdict is now milder than what was said.
          return harmOf('verdict', item.verdict ?? '', item) < harmOf(part, says, item)
        })
        .map(({ at, part, says }) => `${part} ${says} in ${at}`),
  }
}
