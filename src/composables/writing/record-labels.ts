/** Describes the fields of a record that people write together: each has a name, or goes with another one. */
import type { merging } from './merging'

type Name<T> = keyof T & string

export interface Label<B, L = never> {
  /** What people call it, in the question that comes when two have changed it. */
  name?: string
  /** Somebody types it: the question shows what the other one has written. */
  isText?: boolean
  /**
   * The field that it goes with: where two people have chosen different ones there, nothing of theirs is mixed. Without a
   * name it only follows from that field, and nobody has written it.
   */
  of?: Name<B>
  /**
   * For a list of lines. Those with the same key are the same line; what doesn't follow from others can be changed, or only
   * what is `written`, where the server may add fields of its own.
   */
  lines?: {
    key(line: L): string
    name(line: L): string
    follows?: readonly Name<L>[]
    written?: readonly Name<L>[]
  }
}

type LineOf<V> = NonNullable<V> extends readonly (infer L)[] ? L : never

/** One for each field. A text is the name of a field in which something is chosen. */
export type Labels<B> = { [K in Name<B>]-?: string | Label<B, LineOf<B[K]>> }

type Values = Record<string, unknown>
type AnyLabel = Label<Values, Values>
type Lines = NonNullable<AnyLabel['lines']>

const fieldsOf = (labels: object): [string, AnyLabel][] =>
  Object.entries(labels).map(([field, label]) => [field, typeof label === 'string' ? { name: label } : label])

/** What people call each field that has a name. The server doesn't know the "own." of a company's own ones. */
export const namesIn = (labels: object): Record<string, string> =>
  Object.fromEntries(
    fieldsOf(labels).flatMap(([field, { name }]) => (name ? [[field.replace(/^own\./, ''), name]] : [])),
  )

/** Whether somebody writes this part of a line. */
const isWritten =
  ({ follows = [], written }: Partial<Lines> = {}) =>
  (part: string): boolean =>
    written?.includes(part) ?? !follows.includes(part)

/** What a value says: the order of a list, spaces around a text and the kind of emptiness don't count. */
function said(value: unknown, counts = isWritten()): string {
  if (Array.isArray(value)) return JSON.stringify(value.map((one) => said(one, counts)).toSorted())
  if (typeof value !== 'object' || value === null) return String(value ?? '').trim()
  const parts = Object.entries(value).map(([part, one]) => [part, counts(part) ? said(one) : ''])
  return JSON.stringify(parts.filter(([, text]) => text).toSorted())
}

/** Whether both say the same in all that somebody has written. What `one` lacks doesn't count. */
export const isSameRecord = <B extends object>(
  one: Partial<NoInfer<B>>,
  other: B,
  labels: Labels<B>,
): boolean =>
  fieldsOf(labels).every(
    ([field, { name, lines }]) =>
      name === undefined ||
      !(field in one) ||
      said(one[field as keyof B], isWritten(lines)) === said(other[field as keyof B], isWritten(lines)),
  )

type Merge = Pick<ReturnType<typeof merging>, 'field'>

function mergeLines(
  { field }: Merge,
  lines: Lines,
  sides: readonly (readonly Values[] | undefined)[],
): Values[] {
  const { key, name } = lines
  const counts = isWritten(lines)
  const [theirs, ours, ...before] = sides.map((side = []) => {
    const found = new Map<string, Values>()
    for (const line of side) {
      let own = key(line)
      while (found.has(own)) own += '+'
      found.set(own, line)
    }
    return found
  })
  return [...new Set([...ours!.keys(), ...theirs!.keys()])].flatMap((at): Values[] => {
    const [their, our] = [theirs!.get(at), ours!.get(at)]
    const earlier = before.map((side) => side.get(at))
    const called = name((our ?? their)!)
    if (!their || !our) {
      // Added by one of them, or taken away.
      const text = (line?: Values) => line && said(line, counts)
      const isThere = field(called, text(their), text(our), earlier.map(text)) !== undefined
      return isThere ? [(our ?? their)!] : []
    }
    const merged = { ...their, ...our }
    for (const part of Object.keys(merged).filter(counts)) {
      const ofPart = earlier.map((line) => line?.[part])
      merged[part] = field(called, their[part], our[part], ofPart)
    }
    return [merged]
  })
}

/** What two people have made of a record; the question of `merging` has still to be asked. What `theirs` lacks is ours. */
export function mergeRecord<B extends object>(
  merge: Merge,
  theirs: Partial<NoInfer<B>>,
  ours: B,
  before: readonly Partial<NoInfer<B>>[],
  labels: Labels<B>,
): B {
  const sides = [theirs, ours, ...before] as Values[]
  const merged = { ...ours } as Values
  const fields = fieldsOf(labels).filter(([field]) => field in theirs)
  for (const [leader, { of }] of fields) {
    if (of) continue
    const group = fields.filter(([field, label]) => field === leader || label.of === leader)
    const written = group.filter(([, label]) => label.name !== undefined)
    const [their, our] = sides as [Values, Values]
    if (group.length > 1 && said(their[leader]) !== said(our[leader])) {
      const [whole, own, ...earlier] = sides.map((side) =>
        said(written.map(([field]) => [field, side[field]])),
      )
      const isOurs = merge.field(written[0]![1].name!, whole, own, earlier) === own
      for (const [field] of group) merged[field] = (isOurs ? our : their)[field]
      continue
    }
    for (const [field, { name, isText, lines }] of written) {
      const values = sides.map((side) => side[field])
      const [theirValue, ourValue, ...earlier] = values
      merged[field] = lines
        ? mergeLines(merge, lines, values as Values[][])
        : merge.field(name!, theirValue, ourValue, earlier, isText)
    }
  }
  return merged as B
}
