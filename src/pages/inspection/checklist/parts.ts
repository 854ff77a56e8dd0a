/**
 * The parts of an answer, as the fields of an item hold them. What follows from a part is none: the verdict of an option
 * or a measured value, the "正常" that a verdict writes, whether the item is complete.
 */
import { isLocal } from '@/platform/device/files'
import { photoUrl } from '@/records/files'
import { translate } from '@/utils/i18n'
import { firstOf } from '@/utils/server/replies'
import { resolveFileUrl } from '@/utils/session/server-address'
import { optionVerdict, type Verdict } from '@/vocabulary/inspection-words'
import type { DraftItem } from '../saving/reading'
import { isAutoNormalText, normalText, setItemRemark } from './answers'
import { getCheckType } from './check-type'
import { isPhotoPart, isPicture, type Says } from './entries'
import { getRemarkText, isPresent, trimmed, type ChecklistItem, type ItemPhoto } from './item'
import { getNumericObjectiveVerdict, plainMeasure } from './limits'
import { signedElsewhere } from './payload'
import { getItemPhotos, originOf, syncInspectionItemPhotoState } from './photo'
import { normalizePhotos } from './reading'

type Item = Partial<ChecklistItem>

/** By part. What isn't answered is missing. */
export type Said = Readonly<Record<string, Says>>

/** The verdict that an option or a measured value stands for. */
function impliedVerdict(item: Item): Verdict | null {
  const type = getCheckType(item)
  if (type === 'select') return optionVerdict(item.result_value)
  return type === 'numeric' ? getNumericObjectiveVerdict(item) : null
}

const badness = (verdict: unknown) => ['wear', 'replace'].indexOf(String(verdict)) + 1

/** A verdict that is milder than the value is meant for that value, and for no other. */
const meantFor = (verdict: unknown, item: Item) => `${verdict} ${valueOf(item)}`
const wordOf = (verdict: Says | undefined) => String(verdict ?? '').split(' ')[0] as Verdict

function tappedVerdict(item: Item): string | undefined {
  const { verdict } = item
  const implied = impliedVerdict(item)
  if (!verdict || verdict === implied) return undefined
  return badness(verdict) < badness(implied) ? meantFor(verdict, item) : verdict
}

function verdictFrom(tapped: Says | undefined, item: Item): Verdict | undefined {
  const implied = impliedVerdict(item)
  const word = wordOf(tapped)
  const holds = badness(word) >= badness(implied) || tapped === meantFor(word, item)
  return (word && holds ? word : implied) ?? undefined
}

/** What the part says of the equipment: 0 is harmless. */
export const harmOf = (part: string, says: Says, item: Item): number =>
  badness(part === 'value' ? impliedVerdict({ ...item, result_value: says as string }) : wordOf(says))

/** What several people write stands one below the other. */
export const isText = (part: string, item: Item): boolean =>
  part === 'remark' || (part === 'value' && getCheckType(item) === 'text')

const hasNoValue = (item: Item) => ['photo', 'signature'].includes(getCheckType(item))

function valueOf(item: Item): Says | null | undefined {
  const { result_value, verdict } = item
  if (hasNoValue(item) || (verdict && isAutoNormalText(item))) return undefined
  return getCheckType(item) === 'numeric' ? plainMeasure(result_value) : result_value
}

function signatureOf({ signature_url, signature_remote_url }: Item): ItemPhoto | undefined {
  const url = signature_remote_url || signature_url
  if (!url || url === signedElsewhere) return undefined
  return { url, ...(isLocal(signature_url ?? '') && { local_url: signature_url! }) }
}

/** The same before and after its upload, on every phone. */
const idOf = (photo: ItemPhoto) =>
  String(photo.id ?? /^local:\/\/([^/]+)/.exec(originOf(photo))?.[1] ?? originOf(photo))

export function saidBy(item: Item): Said {
  const parts: [string, Says | null | undefined][] = [
    ['value', valueOf(item)],
    ['verdict', tappedVerdict(item)],
    ['remark', trimmed(getRemarkText(item)) && getRemarkText(item)],
    ['signature', signatureOf(item)],
    ...getItemPhotos(item).map((photo): [string, Says] => [`photo:${idOf(photo)}`, { ...photo }]),
  ]
  return Object.fromEntries(parts.filter((part): part is [string, Says] => isPresent(part[1])))
}

/** What a checklist brings along. An outcome may be all that it tells: that stays until somebody answers. */
export function broughtBy(item: Item): Said {
  const said = saidBy(item)
  const isAnswered = 'value' in said || 'verdict' in said
  return item.result && !isAnswered ? { ...said, result: item.result } : said
}

export function isSame(one: Says | undefined, other: Says | undefined): boolean {
  if (!isPicture(one) || !isPicture(other)) return String(one ?? '') === String(other ?? '')
  return photoUrl(one) === photoUrl(other) || originOf(one) === originOf(other)
}

/** The parts that have a field to write in. */
export type Written = 'value' | 'remark'

/**
 * Brings the fields to what is said, and what follows from it up to date. The one that somebody is writing in stays as
 * it is, and open.
 */
export function fillIn(item: ChecklistItem, said: Said, writing?: Written): void {
  const { value, verdict, remark, signature, result, ...others } = said
  const type = getCheckType(item)
  const isTyping = writing === 'value'
  if (!hasNoValue(item) && !isTyping) item.result_value = (value as string) ?? ''
  item.verdict = verdictFrom(verdict, item)
  item._verdict_locked = verdict !== undefined
  if (isTyping) item._text_force_open = true
  else if (type === 'text' && item.verdict === 'normal' && value === undefined) item.result_value = normalText
  if (type === 'select') {
    const outcomes = { '': undefined, na: undefined, normal: 'pass', wear: 'fail', replace: 'fail' }
    const isAnswered = value !== undefined || item.verdict
    item.result = isAnswered ? outcomes[item.verdict ?? ''] : (result as string | undefined)
  }
  if (writing === 'remark') item._show_remark = true
  else setItemRemark(item, String(remark ?? ''))
  const { url = '', local_url = '' } = isPicture(signature) ? signature : {}
  item.signature_remote_url = isLocal(url) ? '' : url
  item.signature_url = local_url || (url && resolveFileUrl(url))
  if (type === 'signature') item.result_value = url && (item.result_value || translate('inspection.signed'))
  const photos = Object.entries(others)
    .filter(([part]) => isPhotoPart(part))
    .map(([part, photo]) => ({ ...(photo as ItemPhoto), id: part.slice('photo:'.length) }))
  // Where a server drops the ids, a tab may meet a photo again by its address alone.
  item.photos = [...new Map(photos.map((photo) => [photoUrl(photo), photo])).values()]
  syncInspectionItemPhotoState(item)
}

/** What a draft says of an item whose entries got lost, or never were: `photoIds` are those of known addresses. */
export function saidInDraft(draft: DraftItem, item: ChecklistItem, photoIds: Map<string, string>): Said {
  const lists = [draft.photos, draft.photo_urls, [draft.photo]].map(normalizePhotos)
  const photos = lists.find((list) => list.length) ?? []
  const signature_url =
    firstOf(draft, ['signature_url', 'signature_remote_url'], 'filled') ??
    (getCheckType(item) === 'signature' ? photoUrl(photos[0]) : '')
  return saidBy({
    ...item,
    // `value` may still be what the checklist has brought along.
    result_value: firstOf(draft, ['result_value', 'value'], 'present') as string,
    verdict: firstOf(draft, ['verdict'], 'filled') as Verdict,
    remark: String(firstOf(draft, ['remark', 'notes'], 'filled') ?? ''),
    notes: '',
    signature_url: String(signature_url),
    signature_remote_url: '',
    photos: photos
      .filter((photo) => photoUrl(photo) !== signature_url)
      .map((photo) => ({ ...photo, id: photoIds.get(photoUrl(photo)) ?? photo.id })),
  })
}
