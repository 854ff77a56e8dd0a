/** Two people change one request: what each of them has changed stands. */
import type { RequestBody } from './form'
import { t } from './texts'

type Line = RequestBody['items'][number]

const fieldNames = {
  title: 'titleLabel',
  priority: 'urgency',
  department_id: 'department',
  equipment_id: 'equipment',
  work_order_id: 'workOrder',
  supplier_id: 'supplier',
  expected_date: 'expectedDate',
  remark: 'remark',
} as const
const fields = Object.keys(fieldNames) as (keyof typeof fieldNames)[]

/** By their parts; the same part may stand in several lines. */
function linesOf({ items }: RequestBody): Map<string, Line> {
  const lines = new Map<string, Line>()
  for (const line of items) {
    let key = line.spare_part_id
    while (lines.has(key)) key += ' '
    lines.set(key, line)
  }
  return lines
}

const text = (value: unknown) =>
  typeof value === 'object' ? JSON.stringify(value) : String(value ?? '').trim()
const isSame = (one: unknown, other: unknown) => text(one) === text(other)

/**
 * What is to be sent. `now` is the request as it is on the server, `known` as it was opened, followed by what was sent
 * from here since: that is nobody else's. `disputed` names what both have changed; there it is `own` that stands.
 */
export function merge(now: RequestBody, own: RequestBody, known: readonly RequestBody[]) {
  const disputed = new Set<string>()
  function choose<T>(name: string, theirs: T, ours: T, before: readonly T[]): T {
    if (isSame(theirs, ours) || before.some((one) => isSame(one, theirs))) return ours
    if (isSame(ours, before[0])) return theirs
    disputed.add(name)
    return ours
  }
  const header = fields.map((field) => [
    field,
    choose(
      t(fieldNames[field]),
      now[field],
      own[field],
      known.map((one) => one[field]),
    ),
  ])

  const [theirs, ours] = [linesOf(now), linesOf(own)]
  const before = known.map(linesOf)
  const items = [...new Set([...ours.keys(), ...theirs.keys()])].flatMap((key) => {
    const [their, our] = [theirs.get(key), ours.get(key)]
    const earlier = before.map((lines) => lines.get(key))
    const name = (our ?? their)!.spare_part_name
    if (!their || !our) return choose(name, their, our, earlier) ?? []
    const number = (field: 'quantity' | 'unit_price') =>
      choose(
        name,
        their[field],
        our[field],
        earlier.map((line) => line?.[field]),
      )!
    return { ...our, quantity: number('quantity'), unit_price: number('unit_price') }
  })
  return { body: { ...own, ...Object.fromEntries(header), items } as RequestBody, disputed: [...disputed] }
}
