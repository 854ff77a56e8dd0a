/**
 * Who has entered what in an item. An answer has parts, and what somebody enters in a part is an entry: it stands until
 * somebody who has seen it replaces it or takes it back. What shows follows from the entries that stand, so that it makes
 * no difference who meets whom first.
 */
import { isLocal } from '@/platform/device/files'
import { photoUrl } from '@/records/files'
import type { ItemPhoto } from './item'

/** A signature is a picture, too. */
export type Says = string | number | boolean | ItemPhoto

export interface Entry {
  /** In ms, and later than all that its writer knew. */
  at: number
  says: Says
  /** Replaced, or taken back. */
  gone?: boolean
  /** "All normal" has made it: it counts only while no person's entry stands in the item. */
  auto?: boolean
}

/** By part and open checklist. */
export type Entries = Readonly<Record<string, Entry>>

/** Each photo is a part of its own, whoever adds or removes it. */
export const isPhotoPart = (part: string): boolean => part.startsWith('photo:')
export const keyOf = (part: string, by: string): string => `${part} ${isPhotoPart(part) ? '' : by}`
export const partOf = (key: string): string => key.slice(0, key.lastIndexOf(' '))

export const isPicture = (says: Says | undefined): says is ItemPhoto => typeof says === 'object'
const isWaiting = ({ says }: Entry) => isPicture(says) && isLocal(photoUrl(says))
const wordsOf = ({ says }: Entry) => (isPicture(says) ? photoUrl(says) : String(says))

/** Of two states of one entry, the one that counts everywhere. */
function isNewer(one: Entry, other: Entry | undefined): boolean {
  if (one.at !== other?.at) return one.at > (other?.at ?? -1)
  if (Boolean(one.gone) !== Boolean(other.gone)) return Boolean(one.gone)
  if (isWaiting(one) !== isWaiting(other)) return isWaiting(other)
  return wordsOf(one) > wordsOf(other)
}

const newerIn = (own: Entries, other: Entries): Entries =>
  Object.fromEntries(Object.entries(own).filter(([key, entry]) => isNewer(entry, other[key])))

export const meet = (one: Entries, other: Entries): Entries => ({ ...one, ...newerIn(other, one) })

/** What others don't know yet. A picture is nothing to them while it lies on this phone. */
export const newsFor = (theirs: Entries = {}, own: Entries = {}): Entries =>
  Object.fromEntries(
    Object.entries(newerIn(own, theirs)).filter(([, entry]) => entry.gone || !isWaiting(entry)),
  )
export const hasNews = (theirs?: Entries, own?: Entries): boolean =>
  Object.keys(newsFor(theirs, own)).length > 0

/** The earliest first. */
export function standing(entries: Entries): [key: string, entry: Entry][] {
  const all = Object.entries(entries).filter(([, entry]) => !entry.gone)
  const ofPeople = all.filter(([, entry]) => !entry.auto)
  return (ofPeople.length ? ofPeople : all).toSorted(
    ([key, one], [otherKey, other]) => one.at - other.at || (key < otherKey ? -1 : 1),
  )
}

/** Of a picture only its address stays: some servers give nothing else back by which it could be known. */
export const struck = (entry: Entry): Entry => {
  const { says } = entry
  return {
    ...entry,
    says: isPicture(says) ? { url: isWaiting(entry) ? '' : photoUrl(says) } : says,
    gone: true,
  }
}

/** As other phones can read them. */
export const sentEntries = (own?: Entries): Entries =>
  Object.fromEntries(
    Object.entries(newsFor({}, own)).map(([key, entry]) => {
      const { says } = entry
      return [key, isPicture(says) ? { ...entry, says: { ...says, local_url: undefined } } : entry]
    }),
  )

export const nextTime = (entries: Entries): number =>
  Math.max(Date.now(), ...Object.values(entries).map(({ at }) => at + 1))
