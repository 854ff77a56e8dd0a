/**
 * Photos of the finished work, for a quotation that is agreed. Each change of a group waits for the one before it, and
 * shows at once. Photos that the server doesn't have yet stay on this phone, marked, until they are sent or removed.
 */
import { ref } from 'vue'
import { getItemPhotoList, joined } from '@/components/quotation/photos'
import { itemId, type QuotationItem } from '@/components/quotation/quotation'
import { share } from '@/composables/reading/known'
import { useDraft } from '@/composables/writing/drafts'
import { failureWords } from '@/composables/writing/failure-words'
import { uploadAll } from '@/composables/writing/photos'
import { useSureWrite } from '@/composables/writing/sure-write'
import { toast } from '@/platform/messages/toast'
import type { LocalFile } from '@/types'
import { updateQuotationItemAfterImages, uploadImage } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { failureText } from '@/utils/server/failure'
import { soon } from '@/utils/within'
import { afterPhotos, type ItemGroup } from './groups'
import { log, readQuotation, useShownQuotation, type ShownQuotation } from './shown-quotation'

interface Waiting {
  group: string
  photo: LocalFile
  /** Once it is uploaded; the quotation doesn't name it yet. */
  address?: string
}

const t = (key: string) => translate(`quotationView.${key}`)
/** Its key changes when more is known about where it comes from. */
const nameOf = ({ key, items }: ItemGroup) => itemId(items[0]!) || key

export function useAfterPhotos(shown: ShownQuotation) {
  const { id, quotation, sources } = shown
  const waiting = ref<Waiting[]>([])
  const sending = ref<LocalFile[]>([])
  const removing = ref<string[]>([])
  const draft = useDraft({
    type: 'quotation_photos',
    typing: false,
    read: () => ({ waiting: waiting.value }),
    show: (kept) => (waiting.value = kept.waiting),
    isStarted: () => waiting.value.length > 0,
  })
  if (id) void draft.open(id)

  let last: Promise<unknown> = Promise.resolve()
  const inTurn = (work: () => Promise<void>): Promise<void> => {
    // A reply that was asked for before may still undo what shows.
    const done = last.then(work).finally(() => void quotation.renew())
    last = done.catch(() => {})
    return done
  }

  const write = useSureWrite<string[]>()
  const saveItem = (item: string, photos: string[]) =>
    write(
      JSON.stringify([item, photos]),
      async () => {
        const reply = await updateQuotationItemAfterImages(id, item, photos)
        return Array.isArray(reply?.after_images) ? (reply.after_images as string[]) : photos
      },
      async () => {
        const found = (await readQuotation(id))?.items?.find((one) => itemId(one) === item)
        return found && getItemPhotoList(found, 'after').join() === photos.join() ? photos : undefined
      },
    )

  /**
   * As the server has it now: a save replaces all photos, also those that a colleague has added since. Undefined when
   * nobody can tell.
   */
  async function current(name: string): Promise<ItemGroup | undefined> {
    const now = await soon(readQuotation(id))
    if (now) quotation.set(now)
    // Some photos stand only at the work order: a save that doesn't know them yet would drop them.
    const known = sources.value.value?.isWhole ? sources.value.value : await sources.read()
    if (!known?.isWhole) return undefined
    return shown.groups.value.find((group) => nameOf(group) === name)
  }
  function show(items: readonly QuotationItem[], photos: string[]) {
    const ids = items.map(itemId)
    const shownNow = quotation.value.value
    if (!shownNow) return
    quotation.set({
      ...shownNow,
      items: shownNow.items?.map((one) =>
        ids.includes(itemId(one)) ? { ...one, ...afterPhotos(photos) } : one,
      ),
    })
  }
  /** Every item of the group gets the same photos. */
  async function save(group: ItemGroup, photos: string[]): Promise<void> {
    for (const item of group.items) {
      // One after another: what was saved before a failure stays.
      show([item], itemId(item) ? await saveItem(itemId(item), photos) : photos)
    }
  }

  async function send(name: string): Promise<void> {
    const own = waiting.value.filter((one) => one.group === name)
    if (!own.length) return
    sending.value = own.map(({ photo }) => photo)
    let problem: unknown
    try {
      await uploadAll(
        own.filter(({ address }) => !address).map(({ photo }) => photo),
        uploadImage,
        {
          onDone: (file, address) => (own.find(({ photo }) => photo === file)!.address = address),
          onFailed: (_, error) => (problem = error),
        },
      )
      const group = await current(name)
      const arrived = own.filter((one) => one.address && waiting.value.includes(one))
      if (arrived.length && group) {
        await save(
          group,
          joined(
            group.photos.after,
            arrived.map(({ address }) => address!),
          ),
        )
        waiting.value = waiting.value.filter((one) => !arrived.includes(one))
      }
    } catch (error) {
      log('photos', error)
      problem = error
    } finally {
      sending.value = []
      void draft.keep()
    }
    const count = waiting.value.filter((one) => own.includes(one)).length
    if (!count) return toast(t('uploadSuccess'), { icon: 'success' })
    const missing = translate('tasks.photosMissing', { count })
    const reason = failureText(problem, '', { status: { 403: t('noPermission') } })
    toast([missing, reason].filter(Boolean).join(' · '))
  }

  const namedIn = ({ photos }: ItemGroup) => photos.after.filter((one) => !removing.value.includes(one))

  return {
    sending,
    photosOf: (group: ItemGroup) =>
      joined(
        namedIn(group),
        waiting.value.filter((one) => one.group === nameOf(group)).map(({ photo }) => photo),
      ),
    /** The last one would come back from the work order. */
    lastingOf(group: ItemGroup): string[] {
      const named = namedIn(group)
      return named.length === 1 ? named.filter((one) => group.filed.includes(one)) : []
    },
    async add(group: ItemGroup, files: readonly LocalFile[]): Promise<void> {
      const name = nameOf(group)
      waiting.value = [...waiting.value, ...files.map((photo) => ({ group: name, photo }))]
      void draft.keep()
      await inTurn(() => send(name))
    },
    again: (group: ItemGroup) => inTurn(() => send(nameOf(group))),
    async remove(group: ItemGroup, photo: string): Promise<void> {
      if (waiting.value.some((one) => one.photo === photo)) {
        waiting.value = waiting.value.filter((one) => one.photo !== photo)
        void draft.keep()
        return
      }
      const say = failureWords()
      removing.value = [...removing.value, photo]
      await inTurn(async () => {
        try {
          const now = await current(nameOf(group))
          if (!now) throw new Error('nobody can tell its photos')
          await save(
            now,
            now.photos.after.filter((one) => one !== photo),
          )
          toast(t('photoRemoved'), { icon: 'success' })
        } catch (error) {
          log('photos', error)
          toast(say(error, translate('common.deleteFailed'), { 403: t('noPermission') }))
        } finally {
          removing.value = removing.value.filter((one) => one !== photo)
        }
      })
    },
  }
}

/** Photos on their way belong to the quotation, not to the view that began them: whoever comes back finds them so. */
export function openQuotation(id: string) {
  const quotation = share(`quotation ${id}`, () => {
    const shown = useShownQuotation(id)
    return { shown, photos: useAfterPhotos(shown) }
  })
  quotation.shown.clear()
  return quotation
}
