/** What the label of a spare part or of a bin says: a code alone, a JSON object, or KEY:value pairs. */
import { firstText, isRecord, type Row } from '@/utils/server/replies'
import { readJson } from '@/utils/read-json'

export interface Label {
  raw: string
  /** '' when the label names only a place, or nothing. */
  partCode: string
  /** '' when it names none. */
  locationCode: string
}

const partFields = [
  'spare_part_code',
  'part_no',
  'part_number',
  'part_code',
  'material_code',
  'code',
  'sku',
  'spare_part_id',
]
const locationFields = ['storage_location_id', 'location_id', 'location_code', 'bin_code', 'warehouse_code']

const placeWords = [
  'STORAGE_LOCATION_ID',
  'LOCATION_ID',
  'LOCATION_CODE',
  'LOCATION',
  'LOC',
  'BIN_CODE',
  'WAREHOUSE_CODE',
]
/** Each also counts as the end of a longer word. */
const partIdWords = ['SPARE_PART_ID', 'PART_ID', 'SPARE']
const partNoWords = ['SPARE_PART_CODE', 'PART_NO', 'PART', 'PN', 'CODE', 'SKU']

const pair = (words: string[]) => new RegExp(`(?:${words.join('|')}):([^|,;]*)`, 'i')
const readPair = (text: string, words: string[]) => pair(words).exec(text)?.[1]?.trim() ?? ''

function membersOf(text: string): Row {
  const label = readJson(text)
  return isRecord(label) ? label : {}
}

/** `known` are values that the server has read from the label: they go before its own. */
export function extractScanFields(scanned: string, known: Row = {}): Label {
  const raw = scanned.trim()
  const fields: Row = { ...membersOf(raw), ...known }
  // The code of a place is none of a part.
  const withoutPlace = raw.replace(new RegExp(pair(placeWords), 'gi'), '')
  fields.spare_part_id ||= readPair(withoutPlace, partIdWords)
  fields.part_no ||= readPair(withoutPlace, partNoWords)
  fields.storage_location_id ||= readPair(raw, placeWords)
  const locationCode = firstText(fields, locationFields).trim()
  const partCode = firstText(fields, partFields).trim() || (locationCode ? '' : raw)
  return { raw, partCode, locationCode }
}
