import { confirm } from '@/composables/asking/confirm'
import { enumerated, translate } from '@/utils/i18n'

/**
 * What somebody has changed in a record since it was read. An update replaces the whole record: with only these changes
 * put into it as it is now, all that others have changed meanwhile stays.
 */
export const changesIn = <T extends object>(now: T, before: object): Partial<T> =>
  Object.fromEntries(
    Object.entries(now).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify((before as Record<string, unknown>)[name]),
    ),
  ) as Partial<T>

const text = (value: unknown) =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '').trim()
const isSame = (one: unknown, other: unknown) => text(one) === text(other)

export interface Lines<L> {
  /** Lines with the same key are the same line; several may have one. */
  key(line: L): string
  name(line: L): string
  /** What can be changed in a line. */
  fields: readonly (keyof L & string)[]
}

/**
 * Puts together what two people have changed in one record. `theirs` is what the server has now, `before` what was there
 * when it was opened, followed by what was sent from here since: that is nobody else's. Where both have changed the same,
 * `ours` stands, unless its user is asked by `mayReplace` and says no.
 */
export function merging() {
  const disputed = new Set<string>()

  function field<T>(name: string, theirs: T, ours: T, before: readonly T[]): T {
    if (Array.isArray(theirs) && Array.isArray(ours)) {
      // Each may have added some, and taken some away.
      const has = (one: unknown) => (list: unknown) =>
        Array.isArray(list) && list.some((other) => isSame(other, one))
      return [...new Map([...ours, ...theirs].map((one) => [text(one), one])).values()].filter((one) =>
        field(name, has(one)(theirs), has(one)(ours), before.map(has(one))),
      ) as T
    }
    if (isSame(theirs, ours) || before.some((one) => isSame(one, theirs))) return ours
    if (isSame(ours, before[0])) return theirs
    disputed.add(name)
    return ours
  }

  /** `names` has the fields to look at, with what people call them. */
  const fields = <T extends object>(
    theirs: T,
    ours: T,
    before: readonly T[],
    names: Partial<Record<keyof T & string, string>>,
  ): Partial<T> =>
    Object.fromEntries(
      Object.entries(names).map(([at, name]) => {
        const [one, other, ...others] = [theirs, ours, ...before].map((all) => all[at as keyof T])
        return [at, field<unknown>(name as string, one, other, others)]
      }),
    ) as Partial<T>

  function lines<L extends object>(
    theirs: readonly L[],
    ours: readonly L[],
    before: readonly (readonly L[])[],
    { key, name, fields: changeable }: Lines<L>,
  ): L[] {
    const byKey = (all: readonly L[]) => {
      const found = new Map<string, L>()
      for (const line of all) {
        let own = key(line)
        while (found.has(own)) own += '+'
        found.set(own, line)
      }
      return found
    }
    const [their, our] = [byKey(theirs), byKey(ours)]
    const earlier = before.map(byKey)
    const valuesOf = (line?: L) => line && changeable.map((one) => text(line[one])).join()
    return [...new Set([...our.keys(), ...their.keys()])].flatMap((at) => {
      const [theirLine, ourLine] = [their.get(at), our.get(at)]
      const known = earlier.map((all) => all.get(at))
      const called = name((ourLine ?? theirLine)!)
      if (theirLine && ourLine) {
        const names = Object.fromEntries(changeable.map((one) => [one, called]))
        const linesBefore = known.map((line) => line ?? ({} as L))
        return {
          ...ourLine,
          ...fields(theirLine, ourLine, linesBefore, names as Record<keyof L & string, string>),
        }
      }
      // Added by one of them, or taken away.
      const kept = field(called, valuesOf(theirLine), valuesOf(ourLine), known.map(valuesOf))
      return kept === undefined ? [] : (ourLine ?? theirLine)!
    })
  }
  return {
    fields,
    lines,
    /** Asks before something of a colleague's is replaced. */
    async mayReplace(): Promise<boolean> {
      if (!disputed.size) return true
      const question = {
        title: translate('common.changedTitle'),
        message: translate('common.changedAsk', { what: enumerated([...disputed]) }),
        ok: translate('common.replace'),
      }
      return (await confirm(question)) !== false
    },
  }
}
