/** Finds an equipment by the words of a scan, an alert, a favourite or a route. */
import type { Equipment } from '@/types'
import { getEquipment, getEquipments } from '@/utils/api'
import { readList } from '@/utils/replies'

export interface FindOptions {
  /** Whether a record is the one that the word means. */
  matches(record: Equipment, word: string): boolean
  /** Ids to read before anything is searched for. Without them each word is read as an id before its search. */
  ids?: readonly string[]
  /** A record read by its id has to match as well: a scanned text can happen to be another one's id. */
  strict?: boolean
  /** Without a match, the only hit of a search is taken. One of several is not: it would be a guess. */
  onlyHit?: boolean
  /** A failed search goes on with the next word instead of failing. */
  skipFailures?: boolean
  read?(id: string): Promise<Equipment | null>
  search?(word: string): Promise<Equipment[]>
}

export async function findEquipment(
  words: readonly string[],
  options: FindOptions,
): Promise<Equipment | null> {
  const { matches, ids, strict = false, onlyHit = false, skipFailures = false } = options
  const { read = getEquipment, search = searchEquipment } = options
  let hit: Equipment | null = null

  async function readFirst(candidates: readonly unknown[], word?: string): Promise<Equipment | null> {
    for (const id of distinct(candidates)) {
      const record = await read(id).catch(() => null)
      if (record?.equipment_id && (!strict || word === undefined || matches(record, word))) return record
    }
    return null
  }
  /** The list holds less than the record itself, but it may be all there is. */
  const complete = async (listed: Equipment, word?: string) => {
    const record = await readFirst([listed.id, listed.equipment_id], word)
    return record ? { ...listed, ...record } : listed
  }

  const direct = ids && (await readFirst(ids))
  if (direct) return direct
  for (const word of distinct(words)) {
    const record = ids ? null : await readFirst([word], word)
    if (record) return record
    let found: Equipment[] = []
    try {
      found = await search(word)
    } catch (error) {
      if (!skipFailures) throw error
    }
    const match = found.find((listed) => matches(listed, word))
    if (match?.equipment_id) return complete(match, word)
    if (found.length === 1) hit ??= found[0]!
  }
  return onlyHit && hit?.equipment_id ? complete(hit) : null
}

const distinct = (values: readonly unknown[]) =>
  [...new Set(values.map((value) => String(value ?? '').trim()))].filter(Boolean)

async function searchEquipment(keyword: string): Promise<Equipment[]> {
  return readList<Equipment>(
    await getEquipments({ keyword, page: 1, page_size: 20, sort_by: 'equipment_id', order: 'asc' }),
  )
}
