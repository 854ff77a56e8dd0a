/** What the label of a spare part or of a bin says: KEY:value pairs, a JSON object, a code and its batch, or a code alone. */
import { readJson } from '@/utils/read-json'
import { firstText, isRecord, type Row } from '@/utils/server/replies'

export interface PartLabel {
  /** '' when the label names only a place, or nothing. */
  partCode: string
  /** '' when it names none. */
  locationCode: string
  batch: string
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
const batchWords = ['BATCH_NO', 'BATCH', 'LOT']

const pair = (words: string[]) => new RegExp(`(?:${words.join('|')}):([^|,;]*)`, 'i')
const readPair = (text: string, words: string[]) => pair(words).exec(text)?.[1]?.trim() ?? ''

function membersOf(text: string): Row {
  const label = readJson(text)
  return isRecord(label) ? label : {}
}

/** "code:batch" or "code|batch"; a web address names no batch. */
function split(text: string): [code: string, batch: string] {
  const marks = /^\s*https?:\/\//i.test(text) ? [] : [':', '|']
  const at = marks.map((mark) => text.indexOf(mark)).find((place) => place >= 0) ?? text.length
  return [text.slice(0, at).trim(), text.slice(at + 1).trim()]
}

/** `known` is what the server has read from the label: it goes before the label's own words. */
export function readPartLabel(scanned: string, known = { code: '', batch: '' }): PartLabel {
  const fields = membersOf(scanned)
  // The code of a place is none of a part.
  const withoutPlace = scanned.replace(new RegExp(pair(placeWords), 'gi'), '')
  fields.spare_part_id ||= readPair(withoutPlace, partIdWords)
  fields.part_no ||= readPair(withoutPlace, partNoWords)
  fields.storage_location_id ||= readPair(scanned, placeWords)
  fields.batch_no ||= readPair(scanned, batchWords)
  const partCode = firstText(fields, partFields).trim()
  const locationCode = firstText(fields, locationFields).trim()
  const [code, batch] = partCode || locationCode ? ['', ''] : split(scanned)
  return {
    partCode: known.code || partCode || code,
    locationCode,
    batch: known.batch || firstText(fields, ['batch_no']) || batch,
  }
}
