/** Reads a checklist in all the forms in which servers and drafts carry it. */
import { translate } from '@/utils/i18n'
import { firstOf, firstText, isRecord } from '@/utils/server/replies'
import { RequestError } from '@/utils/server/request-error'
import { syncInspectionItemPhotoState } from './photo'
import { isPresent, type CheckType, type ChecklistItem, type ItemPhoto, type PhotoRule } from './item'
import { isBoolSelect } from './photo-rules'

type Row = Record<string, unknown>

const checkTypes: Record<string, CheckType> = {
  select: 'select',
  boolean: 'select',
  boolean_pass: 'select',
  bool: 'select',
  pass_fail: 'select',
  numeric: 'numeric',
  number: 'numeric',
  photo: 'photo',
  signature: 'signature',
}

/** What has options is a choice, whatever its type says; an unknown type is a text. */
export function mapCheckType(type: unknown, options: readonly unknown[] = []): CheckType {
  // A missing type becomes the empty word, which isn't in the table, so without options the item
  // is a text.
  const word = String(type ?? '').toLowerCase()
  if (options.length) return 'select'
  // Looks only at the table's own keys: a type such as "constructor" would otherwise find what
  // every object inherits, and return a function instead of a check type.
  return Object.hasOwn(checkTypes, word) ? checkTypes[word]! : 'text'
}

/** A list, the JSON text of one, or words between commas. */
export function normalizeOptions(options: unknown): string[] {
  // A list is handed on as it is, the same array and with its entries unconverted; isBoolSelect
  // therefore wraps each option in String().
  if (Array.isArray(options)) return options as string[]
  const text = typeof options === 'string' ? options.trim() : ''
  if (!text) return []
  try {
    // Text that parses but isn't a list gives no options: "5" ends as []. "1,2" isn't valid JSON,
    // so it goes to the catch branch and becomes ['1', '2'].
    const parsed: unknown = JSON.parse(text)
    return Array.isArray(parsed) ? (parsed as string[]) : []
  } catch {
    // Splits at the ASCII and the full-width comma alike, and drops blank pieces: "good,,bad"
    // gives two options.
    return text
      .split(/[,，]/)
      .map((word) => word.trim())
      .filter(Boolean)
  }
}

const yes = ['1', 'y', 'yes', 'true', 'required', 'must', 'mandatory']
const no = ['0', 'n', 'no', 'false', 'optional']

/**
 * Three outcomes: a known yes, a known no, and `otherwise` for whatever is not understood. The
 * number 1 is read as '1' and gives true, while 2 is in neither list and gives `otherwise`.
 */
export function normalizeRequiredFlag(value: unknown, otherwise = false): boolean {
  if (value === '必填') return true
  if (value === '非必填' || value === '可选') return false
  // Null, undefined and objects stop here, before String() could turn them into words.
  if (!['string', 'number', 'boolean'].includes(typeof value)) return otherwise
  const word = String(value).trim().toLowerCase()
  if (yes.includes(word)) return true
  return no.includes(word) ? false : otherwise
}

const requiredFields = [
  'required',
  'is_required',
  'required_flag',
  'mandatory',
  'is_mandatory',
  'must',
  'need_input',
  'rules.required',
]

/** The first of the fields that holds anything: a measured 0 and `false` count. */
const firstValue = (record: unknown, fields: string[]) =>
  fields.map((field) => firstOf(record, [field], 'present')).find(isPresent)

/**
 * Brings bare addresses and photo records into one form. Records stay the same objects, empty
 * entries fall out, and anything but a list counts as no photos.
 */
export function normalizePhotos(photos: unknown): ItemPhoto[] {
  if (!Array.isArray(photos)) return []
  return photos
    .filter(Boolean)
    .map((photo) => (typeof photo === 'string' ? { url: photo } : photo) as ItemPhoto)
}

/** An item as the server sends it, with a way to answer it. */
export function readChecklistItem(sent: Row): ChecklistItem {
  const kind = firstText(sent, ['kind', 'type']) || undefined
  const given = normalizeOptions(sent.options)
  const check_type = mapCheckType(firstText(sent, ['check_type', 'kind', 'type']), given)
  // Only a choice that came without options gets the two default ones. Sent as 'pass_fail' with no
  // options, an item is mapped to 'select' and offers the translated normal and abnormal.
  const options =
    check_type === 'select' && !given.length
      ? [translate('inspection.normal'), translate('inspection.abnormal')]
      : given
  const title = firstText(sent, ['title', 'name']) || translate('inspection.checkItem')
  const min = firstValue(sent, ['rules.min', 'min', 'min_value'])
  const max = firstValue(sent, ['rules.max', 'max', 'max_value'])
  const notes = firstText(sent, ['notes', 'remark'])
  const single = typeof sent.photo === 'string' ? [sent.photo] : []
  // The first list that isn't empty wins, so an empty `photos` still lets `photo_urls` and then
  // the single `photo` speak. They are never merged, which would show a photo twice when several
  // fields carry it.
  const photos = [sent.photos, sent.photo_urls, single].map(normalizePhotos).find((list) => list.length) ?? []
  // Serves only to tell whether somebody has answered. Until then `remark` may stand in for a
  // missing standard below; afterwards it may not.
  const answer = firstValue(sent, ['value', 'result_value', 'result', 'verdict', 'signature_url'])
  // By then it is the inspector's.
  const isRemarked = answer !== undefined || photos.length > 0
  const signed = kind === 'signature' && Array.isArray(sent.photo_urls) ? sent.photo_urls[0] : undefined
  // Decides the photo rule of an item that was sent without one: numbers, texts and good-or-bad
  // choices get 'on_replace', the rest 'never'.
  const byVerdict = ['numeric', 'text'].includes(check_type) || isBoolSelect({ check_type, options })

  // The sent fields are spread first, so that unknown ones survive and the normalized ones below
  // override their raw forms.
  const item = {
    ...sent,
    item_id: sent.item_id || sent.id,
    seq: sent.seq,
    name: title,
    title,
    title_i18n: sent.title_i18n || {},
    check_type,
    kind,
    standard: firstText(sent, ['standard', 'description', ...(isRemarked ? [] : ['remark'])]),
    unit: firstText(sent, ['unit', 'uom']),
    uom: firstText(sent, ['uom', 'unit']),
    options,
    min,
    min_value: min,
    max,
    max_value: max,
    result: sent.result || undefined,
    result_value: firstValue(sent, ['value', 'result_value']) ?? '',
    verdict: sent.verdict || undefined,
    _verdict_locked: Boolean(sent.verdict),
    _auto: sent._auto === true,
    allow_na: sent.allow_na !== false,
    photo_required_when: (sent.photo_required_when || (byVerdict ? 'on_replace' : 'never')) as PhotoRule,
    notes,
    remark: firstText(sent, ['remark', 'notes']),
    _show_remark: Boolean(notes),
    photos,
    signature_url: sent.signature_url || signed || undefined,
    signature_remote_url: sent.signature_remote_url,
    category_id: sent.category_id || undefined,
    category_name: sent.category_name || translate('inspection.uncategorized'),
    category_name_i18n: sent.category_name_i18n || {},
    category_code: String(sent.category_code || ''),
    required: normalizeRequiredFlag(firstOf(sent, requiredFields, 'present')),
  } as ChecklistItem
  // Has to come last: it works from the `photos` set above and rewrites `photo`, `photo_urls` and
  // `photos_json`, which until now hold whatever was sent.
  syncInspectionItemPhotoState(item)
  return item
}

/** The items of a reply. Throws when it holds something else than a checklist: that isn't "no items". */
export function readChecklist(reply: unknown): ChecklistItem[] {
  if (!reply) return []
  // Tried in this order, and the first array wins even if it is empty: the reply itself, `items`,
  // `data`, then `data.items`.
  const places = [reply, firstOf(reply, ['items'], 'present'), firstOf(reply, ['data'], 'present')]
  const listed = [...places, firstOf(reply, ['data.items'], 'present')].find(Array.isArray)
  const items = listed?.filter((item) => item !== null)
  // Without any list `items` is undefined and this throws as well; an empty list passes and gives
  // no items.
  if (!items?.every(isRecord)) throw new RequestError(translate('inspection.unknownError'))
  return items.map(readChecklistItem)
}
