import { translate } from '@/utils/i18n'
import type { Tone } from './tone'
import { asText } from '@/utils/text/as-text'

/** How a list reads the words that the server sends. */
export interface Rules<W extends string> {
  /** The form in which a word is looked up; without it the letters must be the same. */
  form?: (sent: string) => string
  /** The form in which an unlisted word is read; as sent without it. */
  other?: (sent: string) => string
  /** What every unlisted word counts as. */
  fallback?: NoInfer<W>
  /** What a missing word counts as. */
  empty?: NoInfer<W>
}

/** `Read` is every word that `read` can answer: the list's own, or any text when unlisted words stay as they are. */
export interface Reading<W extends string, Read extends string = string> {
  /** The list's word for what was sent. */
  read(sent: unknown): Read
  is(sent: unknown, ...words: W[]): boolean
}

/** What a status tag draws. */
export interface Tag {
  text: string
  tone: Tone
}

export interface Word {
  /** Other spellings than the word itself, in the form in which they are looked up. */
  sent?: readonly string[]
  /** The text's key; a word without one is shown as it was sent. */
  key?: string
  tone?: Tone
}

export interface Vocabulary<W extends string, Read extends string = string> extends Reading<W, Read> {
  words: Readonly<Record<W, Word>>
  /** Text and colour of what was sent, in the current language. Never fails: an unlisted word is shown as it came. */
  tag(sent: unknown): Tag
  /** Text and colour of one of the list's own words. */
  named(word: W): Tag
  /** All words as a form offers them, in their order. */
  options(): (Tag & { value: W; label: string })[]
}

type Closed<W extends string> = Rules<W> & { fallback: NoInfer<W> }

/** Words that are only compared, never shown: each with its other spellings. */
export function reading<W extends string>(
  words: Readonly<Record<W, readonly string[]>>,
  rules: Closed<W>,
): Reading<W, W>
export function reading<W extends string>(
  words: Readonly<Record<W, readonly string[]>>,
  rules?: Rules<W>,
): Reading<W>
export function reading<W extends string>(
  words: Readonly<Record<W, readonly string[]>>,
  { form, other, fallback, empty = fallback }: Rules<W> = {},
): Reading<W> {
  const meanings = new Map<string, W>()
  for (const word of Object.keys(words) as W[]) {
    for (const spelling of [word, ...words[word]]) {
      if (!meanings.has(spelling)) meanings.set(spelling, word)
    }
  }
  function read(sent: unknown): string {
    const text = asText(sent)
    const looked = form ? form(text) : text
    if (!looked) return empty ?? ''
    return meanings.get(looked) ?? fallback ?? (other ? other(text) : text)
  }
  return { read, is: (sent, ...wanted) => (wanted as string[]).includes(read(sent)) }
}

interface Showing {
  /** The colour of unlisted words; 'hidden' shows nothing of them. */
  others?: Tone | 'hidden'
}

/** The words of one screen or one kind of record, with what they mean and how they look there. */
export function vocabulary<W extends string>(
  words: Readonly<Record<W, Word>>,
  rules: Closed<W> & Showing,
): Vocabulary<W, W>
export function vocabulary<W extends string>(
  words: Readonly<Record<W, Word>>,
  rules?: Rules<W> & Showing,
): Vocabulary<W>
export function vocabulary<W extends string>(
  words: Readonly<Record<W, Word>>,
  { others = 'neutral', ...rules }: Rules<W> & Showing = {},
): Vocabulary<W> {
  const all = Object.keys(words) as W[]
  const spellings = Object.fromEntries(all.map((word) => [word, words[word].sent ?? []]))
  const { read, is } = reading(spellings as Record<W, readonly string[]>, rules as Rules<W>)

  const show = ({ key, tone = 'neutral' }: Word, sent: unknown): Tag => ({
    text: key ? translate(key) : asText(sent),
    tone,
  })
  const named = (word: W) => show(words[word], word)
  return {
    words,
    read,
    is,
    named,
    tag(sent) {
      const word = read(sent)
      if (Object.hasOwn(words, word)) return show(words[word as W], sent)
      return others === 'hidden' ? { text: '', tone: 'neutral' } : show({ tone: others }, sent)
    },
    options: () => all.map((value) => ({ value, label: named(value).text, ...named(value) })),
  }
}
