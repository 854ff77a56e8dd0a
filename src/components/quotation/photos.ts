/** The photos before and after a replacement. They stand in many places: the first that has some counts. */
import { displayUrl } from '@/composables/writing/photos'
import { photoUrl } from '@/records/files'
import { firstText, isRecord } from '@/utils/server/replies'

export type Phase = 'before' | 'after'
/** For each group and phase. */
export const mostPhotos = 9

/** Some photos have only their small one. */
const getPhotoUrl = (entry: unknown): string =>
  photoUrl(entry) || firstText(entry, ['thumbnail_url', 'thumb_url'])

/** Those that have an address. */
export const addressesOf = (entries: unknown): string[] =>
  (Array.isArray(entries) ? entries : [entries]).map(getPhotoUrl).filter(Boolean)

/** Each once. */
export const joined = (...lists: readonly (readonly string[])[]): string[] => [...new Set(lists.flat())]

/** What an <img> can show. */
export const photoSource = (address: string): string =>
  /^(?:data|blob|content|file):/i.test(address) ? address : displayUrl(address)

const fieldsOf = (phase: Phase) =>
  [
    ...['photo_urls', 'images', 'photos', 'photo_url', 'image_url', 'attachments'].map(
      (name) => `${phase}_${name}`,
    ),
    ...['photo_urls', 'images', 'photos', 'photo_url', 'attachments'].map(
      (name) => `replacement_${phase}_${name}`,
    ),
  ] as const
const fields = { before: fieldsOf('before'), after: fieldsOf('after') }

const typeWords = {
  before: ['quotation_before_photo', 'before_photo', 'replacement_before_photo'],
  after: [
    'quotation_after_photo',
    'after_photo',
    'replacement_after_photo',
    'close_photo',
    'completion_photo',
    'complete_photo',
    'work_completion_photo',
    'repair_photo',
  ],
}
const typeFields = ['type', 'attachment_type', 'category', 'file_type', 'tag', 'usage', 'purpose']
const phaseFields = [
  'phase',
  'stage',
  'photo_stage',
  'photo_type',
  'photoType',
  'image_type',
  'imageType',
  'position',
  'kind',
]
const wordsIn = (entry: unknown, names: readonly string[]) =>
  names
    .map((name) => firstText(entry, [name]))
    .filter(Boolean)
    .join('|')
    .toLowerCase()

const signs = {
  before: /before|worn|pre[_-]?photo|old[_-]?part/,
  after: /after|replaced|post[_-]?photo|new[_-]?part/,
}

/** What a file says by its fields and its name; '' when it speaks of both, or of neither. */
export function getAttachmentPhase(entry: unknown): Phase | '' {
  if (!isRecord(entry)) return ''
  const name = firstText(entry, ['file_name', 'filename', 'name']) || getPhotoUrl(entry)
  const text = [wordsIn(entry, phaseFields), wordsIn(entry, typeFields), name.toLowerCase()].join('|')
  const [isBefore, isAfter] = [signs.before.test(text), signs.after.test(text)]
  if (isBefore === isAfter) return ''
  return isBefore ? 'before' : 'after'
}

const isOf = (phase: Phase) => (entry: unknown) =>
  typeWords[phase].some((word) => wordsIn(entry, typeFields).includes(word)) ||
  getAttachmentPhase(entry) === phase

/** An item's own photos, else those among its files and the ones of its work order. */
export function getItemPhotoList(item: object, phase: Phase, orderFiles: readonly unknown[] = []): string[] {
  const values = item as Record<string, unknown>
  const own = fields[phase].map((field) => addressesOf(values[field])).find((found) => found.length)
  if (own) return own
  const files = ['attachments', 'files', 'file_list', 'photos', 'images'].flatMap((field) => {
    const list = values[field]
    return Array.isArray(list) ? (list as unknown[]) : []
  })
  return addressesOf([...files, ...orderFiles].filter(isOf(phase)))
}
