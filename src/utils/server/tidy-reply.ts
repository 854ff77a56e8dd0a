/** Ids, codes and names are texts on every screen, but servers write those that are all digits as numbers, too. */

const endings = /(?:^|_)(?:id|by|no|code|name)$|[a-z](?:Id|No|Code|Name)$/
const others = new Set([
  'asset_number',
  'assigned_to',
  'body',
  'category',
  'content',
  'description',
  'label',
  'message',
  'model',
  'notes',
  'part_number',
  'phone',
  'priority',
  'remark',
  'serial_number',
  'status',
  'title',
  'type',
  'username',
])
/** What people have filled in goes back as it came: its types are theirs. */
const asSent = /^(?:extra_attributes|target_metadata|checklist|checklist_json|draft|draft_data)$/

type Kind = 'text' | 'texts' | 'sent' | 'other'

const kinds = new Map<string, Kind>()
function kindOf(field: string): Kind {
  const known = kinds.get(field)
  if (known) return known
  const isText = endings.test(field) || others.has(field)
  const kind = isText ? 'text' : field.endsWith('_ids') ? 'texts' : asSent.test(field) ? 'sent' : 'other'
  kinds.set(field, kind)
  return kind
}

const plain = (value: unknown) => (typeof value === 'number' ? String(value) : value)

/** Changes the reply itself: it was just decoded for whoever asked. */
export function withPlainTexts<T>(reply: T): T {
  if (typeof reply !== 'object' || reply === null) return reply
  if (Array.isArray(reply)) {
    reply.forEach(withPlainTexts)
    return reply
  }
  const record = reply as Record<string, unknown>
  for (const field of Object.keys(record)) {
    const value = record[field]
    if (typeof value !== 'number' && typeof value !== 'object') continue
    const kind = kindOf(field)
    if (kind === 'text') record[field] = plain(value)
    if (kind === 'texts' && Array.isArray(value)) record[field] = value.map(plain)
    else if (kind !== 'sent') withPlainTexts(value)
  }
  return reply
}
