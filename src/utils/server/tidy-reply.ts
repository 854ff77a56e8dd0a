/**
 * What every screen may take for granted of a reply. Ids, codes and names are texts, though servers write those that
 * are all digits as numbers, too. What is or isn't so is true or false, not 1 or 0. A day has no time. A list of records has no empty
 * entries.
 */
import { isRecord, type Row } from './replies'

const endings =
  /(?:^|_)(?:id|by|no|code|name|title|description|content|remark|notes|status|type)$|[a-z](?:Id|No|Code|Name)$/
const others = new Set([
  'asset_number',
  'assigned_to',
  'body',
  'category',
  'label',
  'message',
  'model',
  'part_number',
  'phone',
  'priority',
  'serial_number',
  'username',
])
// Not every "completed" or "required": there are counts by these names.
const flags =
  /^(?:is|has|already)_|_has_|^(?:approval_required|enabled|gps_verified|matched|qualified|success|verified)$/
/** What people have filled in goes back as it came: its types are theirs. */
const asSent = /^(?:extra_attributes|target_metadata|checklist|checklist_json|draft|draft_data)$/

type Kind = 'text' | 'texts' | 'flag' | 'sent' | 'other'

const kinds = new Map<string, Kind>()
function kindOf(field: string): Kind {
  const found = kinds.get(field)
  if (found) return found
  const kind = readKind(field)
  kinds.set(field, kind)
  return kind
}

function readKind(field: string): Kind {
  if (endings.test(field) || others.has(field)) return 'text'
  if (field.endsWith('_ids')) return 'texts'
  if (flags.test(field)) return 'flag'
  return asSent.test(field) ? 'sent' : 'other'
}

/** An expiry is a moment: there midnight counts. */
const isDay = (field: string) => /_date$|^period_(?:start|end)$/.test(field) && field !== 'expiry_date'
const midnight = /^(\d{4}-\d\d-\d\d)[T ]00:00(?::00(?:\.0+)?)?Z?$/

const plain = (value: unknown) => (typeof value === 'number' ? String(value) : value)

/** Changes the reply itself: it was just decoded for whoever asked. */
export function tidied<T>(reply: T): T {
  if (Array.isArray(reply)) {
    // Among texts and measured values nothing may have its place. Databases write a list of none as [null].
    const rows = reply.every((row) => typeof row === 'object') ? reply.filter((row) => row !== null) : reply
    return rows.map(tidied) as T
  }
  if (!isRecord(reply)) return reply
  const record: Row = reply
  for (const field of Object.keys(record)) {
    const value = record[field]
    if (typeof value === 'string' && value.startsWith('00:00', 11) && isDay(field)) {
      record[field] = value.replace(midnight, '$1')
    }
    if (typeof value !== 'number' && typeof value !== 'object') continue
    const kind = kindOf(field)
    if (kind === 'sent') continue
    if (kind === 'flag' && (value === 0 || value === 1)) record[field] = value === 1
    else if (kind === 'texts' && Array.isArray(value)) record[field] = value.map(plain)
    else record[field] = kind === 'text' ? plain(tidied(value)) : tidied(value)
  }
  return reply
}
