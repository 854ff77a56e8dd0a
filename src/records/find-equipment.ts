/** Finds an equipment by the words of a scan, an alert, a favourite or a route. */
import type { Equipment } from '@/types'
import { getEquipment, getEquipments } from '@/utils/api'
import { statusOf } from '@/utils/server/failure'
import { writeLog } from '@/utils/log'
import { spellings } from '@/utils/text/match'
import { localizedEquipmentName } from './localized-record'

interface FindOptions {
  /** Whether a record is the one that the word means. */
  matches(record: Equipment, word: string): boolean
  /** A record read by its id has to match as well: a scanned text can happen to be another one's id. */
  strict?: boolean
  /** Without a match, the only hit of a search is taken. One of several isn't, nor one of several matches: a guess. */
  onlyHit?: boolean
}

/** No such id, or none that the server could read. Anything else means that it hasn't answered. */
const isAnswer = (error: unknown) => [400, 404, 422].includes(statusOf(error) ?? 0)

/** Each word is read as an id, then searched for. Null: there is none. Rejects when that isn't known. */
export async function findEquipment(
  words: readonly string[],
  { matches, strict = false, onlyHit = false }: FindOptions,
): Promise<Equipment | null> {
  let hit: Equipment | undefined
  let failure: unknown

  /** Undefined when there is no answer; the next word may bring one, unless there is no network at all. */
  async function ask<T>(request: Promise<T>): Promise<T | undefined> {
    try {
      return await request
    } catch (error) {
      if (isAnswer(error)) return undefined
      if (!statusOf(error)) throw error
      writeLog('warn', 'records/find-equipment', '[Equipment] not looked up:', error)
      failure ??= error
      return undefined
    }
  }
  /** The list holds less than the record itself, but it may be all there is. */
  const complete = async (listed: Equipment) => {
    const full = await getEquipment(listed.equipment_id).catch(() => null)
    return { ...listed, ...full }
  }

  for (const word of distinct(spellings(...words))) {
    // One after the other: mostly the first word is the right one.
    const read = isId(word) ? await ask(getEquipment(word)) : undefined
    if (read?.equipment_id && (!strict || matches(read, word))) return read
    const isMatch = (listed: Equipment) => matches(listed, word)
    const found = ((await ask(search(word, isMatch, onlyHit ? 2 : 1))) ?? []).filter(
      ({ equipment_id }) => equipment_id,
    )
    const [match, another] = found.filter(isMatch)
    if (match && !(another && onlyHit)) return complete(match)
    if (found.length === 1) hit ??= found[0]
  }
  if (onlyHit && hit) return complete(hit)
  if (failure) throw failure
  return null
}

const sameText = (one: unknown, other: string) =>
  String(one ?? '')
    .trim()
    .toLowerCase() === other.toLowerCase()

/** Whether the record bears the word as its id, its name as sent or its name on the screen. */
const isCalled = (record: Equipment, word: string): boolean =>
  [record.equipment_id, record.id, record.name, localizedEquipmentName(record)].some((name) =>
    sameText(name, word.trim()),
  )

/**
 * The equipment that a notice, a favourite or a link means by its id or name: the one that is called so, else the only
 * one that a search brings. Null: there is none. Rejects when that isn't known.
 */
export const findEquipmentCalled = (...names: (string | null | undefined)[]): Promise<Equipment | null> =>
  findEquipment(
    names.map((name) => name ?? ''),
    { matches: isCalled, onlyHit: true },
  )

const distinct = (words: readonly string[]) => [...new Set(words.map((word) => word.trim()))].filter(Boolean)

/** These lead to other addresses. */
const isId = (word: string) => word !== '.' && word !== '..'

/** Many may begin with the same number: what isn't among the first is looked for in a longer list, as are namesakes. */
async function search(
  keyword: string,
  isMatch: (listed: Equipment) => boolean,
  wanted: number,
): Promise<Equipment[]> {
  const list = (page_size: number) =>
    getEquipments({ keyword, page: 1, page_size, sort_by: 'equipment_id', order: 'asc' })
  const { rows, more } = await list(20)
  return more && rows.filter(isMatch).length < wanted ? (await list(200)).rows : rows
}
