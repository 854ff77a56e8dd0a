/** Items as the server takes them, in a submission and in a draft. */
import { translate } from '@/utils/i18n'
import { optionOutcome } from '@/vocabulary/inspection-words'
import { getInspectionItemPhotoUrls, isServerSyncableSignature, sentPhotos } from './photo'
import { getCheckType } from './check-type'
import { hasInspectionResultValue, isPresent, type ChecklistItem } from './item'
import { plainMeasure } from './limits'

export type ChecklistItemPayload = Record<string, unknown>

/** Stands in a draft for a signature that is still on the phone where it was made. */
export const signedElsewhere = '__signed__'

/**
 * Gives fields to spread, or nothing, so that a key is absent rather than undefined. `fields` is a
 * function because it runs only when the condition holds.
 */
const when = (condition: unknown, fields: () => ChecklistItemPayload) => (condition ? fields() : {})
const isData = (address: string) => /^data:/i.test(address)

/**
 * A draft gets the marker in place of an image held as data; `signatureOf` in the parts skips that
 * marker, so no other phone takes it for a picture. Whether there is a signature to send is judged
 * by the image itself, before the marker replaces it.
 */
function signaturePart(item: ChecklistItem, forServerDraft: boolean): ChecklistItemPayload {
  const image = item.signature_remote_url || item.signature_url || ''
  const sent = forServerDraft && isData(image) ? signedElsewhere : image
  return {
    ...when(isServerSyncableSignature(image), () => ({ signature_url: sent })),
    ...when(item.check_type === 'signature' && item.signature_url && !hasInspectionResultValue(item), () => {
      // A signature item has no value of its own, so the word for "signed" stands in for it, in
      // the user's language.
      const value = translate('inspection.signed')
      return { value, result_value: value }
    }),
  }
}

function payloadOf(item: ChecklistItem, forServerDraft: boolean): ChecklistItemPayload {
  const { result, verdict, min, min_value, max, max_value } = item
  // A measured value goes out as plain digits; text that isn't one number stays as it was typed.
  const result_value = getCheckType(item) === 'numeric' ? plainMeasure(item.result_value) : item.result_value
  const remark = item.notes || item.remark
  const signature = item.signature_remote_url || item.signature_url || ''
  // For a draft, a signature held as data is not passed on here; one with an ordinary address is,
  // as in a submission.
  const urls = getInspectionItemPhotoUrls(item, forServerDraft && isData(signature) ? undefined : signature)
  const photos = sentPhotos(item)
  // Later spreads win: `signaturePart` has to come after the value, or an empty `result_value`
  // would replace its word. Values of 0, false and '' are sent, and so are limits of 0; only null
  // and undefined drop out there. `required` and `allow_na` go by the key's presence, so a false
  // reaches the server too. For `boolean_pass` either the value or the result is enough: no value
  // with the result "pass" gives true, neither gives false.
  return {
    item_id: item.item_id,
    seq: item.seq,
    title: item.title || item.name,
    kind: item.kind || item.check_type || getCheckType(item),
    check_type: getCheckType(item),
    ...when('required' in item, () => ({ required: item.required })),
    ...when(result_value !== undefined && result_value !== null, () => ({
      value: result_value,
      result_value,
    })),
    ...when(isPresent(result), () => ({ result })),
    ...when(item.uom, () => ({ uom: item.uom })),
    ...Object.fromEntries(
      Object.entries({ min, min_value, max, max_value }).filter(
        ([, limit]) => limit !== undefined && limit !== null,
      ),
    ),
    ...when(verdict, () => ({ verdict })),
    ...when(item.photo_required_when, () => ({ photo_required_when: item.photo_required_when })),
    ...when('allow_na' in item, () => ({ allow_na: item.allow_na })),
    ...when(remark, () => ({ remark, notes: remark })),
    ...signaturePart(item, forServerDraft),
    ...when(urls.length, () => ({ photo_urls: urls })),
    ...when(photos.length, () => ({ photos, photos_json: photos })),
    ...when(item.kind === 'boolean_pass', () => ({
      pass: optionOutcome(result_value) === 'pass' || result === 'pass',
    })),
  }
}

/**
 * One payload for each item, in the same order. Without the option it builds a submission, where a
 * signature held as data is not swapped for the marker.
 */
export const buildSubmitChecklistPayload = (
  items: readonly ChecklistItem[],
  { forServerDraft = false } = {},
): ChecklistItemPayload[] => items.map((item) => payloadOf(item, forServerDraft))
