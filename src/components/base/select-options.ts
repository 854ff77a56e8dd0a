import { anyHolds } from '@/utils/text/match'
import type { Named } from '@/utils/text/options'

export interface SelectOption extends Named {
  /** A second line. */
  hint?: string
  /** Depth in a tree, 0 at the top. */
  level?: number
}

interface OptionFilter<T> {
  /** What a search looks into; both lines unless told otherwise. */
  searchIn?: (option: T) => readonly unknown[]
  /** The most that is listed. */
  cap?: number
}

/** Contained anywhere, in any case. A blank text keeps all. */
export function filterOptions<T extends SelectOption>(
  options: readonly T[],
  text: string,
  { searchIn = ({ label, hint }) => [label, hint], cap = Infinity }: OptionFilter<T> = {},
): T[] {
  return options.filter((option) => anyHolds(searchIn(option), text)).slice(0, cap)
}
