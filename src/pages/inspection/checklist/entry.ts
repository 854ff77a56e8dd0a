/**
 * Which of two answers to one item counts, when phones, tabs and the server hold different ones. Nobody has to hear of
 * anybody else for it, and the order in which they meet makes no difference that somebody would miss.
 */

/** Who has entered an answer, and when. */
export interface Entry {
  /** The open checklist in which it was entered; '' for one that came without an entry. */
  by: string
  /** In ms. */
  at: number
  /** The entries that stood there before it, the latest of each `by`: wherever they turn up again, it takes their place. */
  over?: Record<string, number>
}

export interface Held {
  /** None: nobody has touched it. */
  entry?: Entry
  /** Nothing is entered, or not any more. */
  open: boolean
  /** "All normal" has filled it in: nobody has looked. */
  auto?: boolean
  /** The server has had it. */
  sent?: boolean
}

/** An answer that follows on the one that was there. */
export const nextEntry = (by: string, before: Entry | undefined): Entry => ({
  by,
  at: Math.max(Date.now(), (before?.at ?? 0) + 1),
  ...(before && { over: { ...before.over, [before.by]: before.at } }),
})

const follows = (one: Entry, other: Entry) =>
  (one.by !== '' && one.by === other.by && one.at >= other.at) || (one.over?.[other.by] ?? -1) >= other.at

export const isSameEntry = (one: Entry | undefined, other: Entry | undefined): boolean =>
  one?.by === other?.by && one?.at === other?.at

const weight = ({ open, auto }: Held) => (open ? 0 : auto ? 1 : 2)

/** Whether another answer takes the place of this one. */
export function yieldsTo(own: Held, other: Held): boolean {
  if (!other.entry || isSameEntry(own.entry, other.entry)) return false
  if (!own.entry) return true
  const isNewer = follows(other.entry, own.entry)
  if (isNewer !== follows(own.entry, other.entry)) return isNewer
  // Entered without knowledge of each other: what a person has found goes before what a button has filled in.
  if (weight(own) !== weight(other)) return weight(other) > weight(own)
  // Without an entry nobody knows when it was: what the server has had may have been corrected there.
  if (!own.entry.by || !other.entry.by) return Boolean(own.sent)
  return other.entry.at === own.entry.at ? other.entry.by > own.entry.by : other.entry.at > own.entry.at
}
