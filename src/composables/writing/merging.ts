import { confirm } from '@/composables/asking/confirm'
import { enumerated, labelled, translate } from '@/utils/i18n'

/** What somebody has changed since `before`. */
export const changesIn = <T extends object>(now: T, before: object): Partial<T> =>
  Object.fromEntries(
    Object.entries(now).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify((before as Record<string, unknown>)[name]),
    ),
  ) as Partial<T>

const text = (value: unknown) =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value ?? '').trim()
const isSame = (one: unknown, other: unknown) => text(one) === text(other)

/**
 * Puts together what two people have changed. `theirs` is what the server has now, `before` what was there when it was
 * opened, followed by what was sent from here since: that is nobody else's. Where both have changed the same, `ours`
 * stands, unless its user is asked by `mayReplace` and says no.
 */
export function merging() {
  /** With what somebody else has written there. */
  const disputed = new Map<string, string>()

  function field<T>(name: string, theirs: T, ours: T, before: readonly T[], isText = false): T {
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
    disputed.set(name, isText ? text(theirs) : '')
    return ours
  }

  return {
    field,
    /** `names` has the fields to look at, with what people call them. `typed` are those in which somebody writes. */
    fields: <T extends object>(
      theirs: T,
      ours: T,
      before: readonly T[],
      names: Partial<Record<keyof T & string, string>>,
      typed: readonly string[] = [],
    ): Partial<T> =>
      Object.fromEntries(
        Object.entries(names).map(([at, name]) => {
          const [one, other, ...others] = [theirs, ours, ...before].map((all) => all[at as keyof T])
          return [at, field<unknown>(name as string, one, other, others, typed.includes(at))]
        }),
      ) as Partial<T>,
    /** Asks before something of a colleague's is replaced. `about` names the record. */
    async mayReplace(about = ''): Promise<boolean> {
      if (!disputed.size) return true
      const question = {
        title: translate('common.changedTitle'),
        about,
        message: [
          translate('common.changedAsk', { what: enumerated([...disputed.keys()]) }),
          ...[...disputed].map(([name, theirs]) => theirs && labelled(name, theirs)),
        ]
          .filter(Boolean)
          .join('\n'),
        ok: translate('common.replace'),
      }
      return (await confirm(question)) !== false
    },
  }
}
