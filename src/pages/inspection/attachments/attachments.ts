/** Files of the order on the screen: those that it has, and new photos. */
import { computed, onScopeDispose, shallowReactive, watch } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { useLoad } from '@/composables/reading/load'
import { fetchFile, openFile } from '@/composables/documents/open-file'
import { pickPhotos } from '@/composables/writing/photos'
import { sourceTexts } from '@/composables/asking/choose-source'
import { preview } from '@/platform/device/images'
import { system } from '@/platform/device/system'
import { loading } from '@/platform/messages/loading'
import { isImage, mergeFiles, type OrderFile } from '@/records/files'
import type { LocalFile } from '@/types'
import { getWorkOrderAttachments, uploadWorkOrderFile } from '@/utils/api'
import { failureText, isRefusal, statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { firstText } from '@/utils/server/replies'
import { isOwnServer } from '@/utils/session/server-address'
import { showSizedToast } from '@/utils/text/sized-toast'
import type { InspectionCore } from '../screen'
import { log } from '../log'

/** Signatures are files too, but they stand with their items. */
const isSignature = (file: unknown) =>
  ['inspection_signature', 'signature'].includes(
    firstText(file, ['type', 'attachment_type', 'category', 'file_type']).toLowerCase(),
  )
export const filesIn = (reply: unknown): OrderFile[] => mergeFiles(reply).filter((file) => !isSignature(file))

export function useAttachments({ current, items, readOnly, addPart }: InspectionCore) {
  const shownId = () => current.value?.id ?? ''
  const files = useLoad(async () => filesIn(await getWorkOrderAttachments(shownId())), {
    about: shownId,
    failed(error) {
      log('attachments not read:', error)
      showSizedToast(isRefusal(statusOf(error)) ? reasonOf(error) : t('inspection.offlineLabel'))
    },
  })
  const reasonOf = (error: unknown) => failureText(error, t('inspection.attachmentLoadFailed'))

  /** The server shows its files only to whoever is signed in, which an <img> isn't. */
  const thumbnails = shallowReactive<Record<string, LocalFile>>({})
  /** Another host needn't let a page read its files, but shows its pictures to everybody. */
  const pictureOf = (file: OrderFile) =>
    isImage(file) && !isOwnServer(file.url) ? file.url : thumbnails[file.url]
  const left = new AbortController()
  onScopeDispose(() => left.abort())
  async function readThumbnails(): Promise<void> {
    for (const file of (files.value.value ?? []).filter((each) => each.url && isImage(each))) {
      const { url } = file
      try {
        // One after the other: what is entered goes out first on a weak line. A document may lie above meanwhile.
        if (!pictureOf(file)) thumbnails[url] = await fetchFile(url, { until: left.signal })
      } catch (error) {
        log('no thumbnail:', url, error)
      }
    }
  }
  const read = async (how: 'load' | 'renew') => {
    await files[how]()
    void readThumbnails()
  }

  addPart('workOrderAttachments', {
    read: () => files.value.value,
    show(kept) {
      if (kept) files.set(kept as OrderFile[])
      else files.clear()
    },
    load: () => read('renew'),
  })

  /** Photos of the items are files of the order, too, once they have arrived. */
  const arrived = computed(() => items.value.flatMap((item) => item.photo_urls ?? []).length)
  watch([current, arrived], ([now, count], [before, had]) => {
    if (now === before && count > had && files.value.value) void read('renew')
  })

  const uploading = useBusy()
  async function upload(): Promise<void> {
    const inspection = current.value
    if (!inspection || readOnly.value) return
    const failed = t('inspection.uploadFailed')
    const [photo] = await pickPhotos({
      max: 1,
      have: 0,
      source: { ask: sourceTexts('repair.photo') },
      failed,
    })
    if (!photo) return
    const end = loading(t('inspection.uploading'))
    try {
      const added = filesIn([await uploadWorkOrderFile(inspection.id, photo, 'inspection_attachment')].flat())
      showSizedToast({ title: t('inspection.uploadSuccess'), icon: 'success' })
      // Beside files that could not be read, the new one would look like the only one.
      if (inspection === current.value && files.value.value) files.set(mergeFiles(added, files.value.value))
    } catch (error) {
      log('attachment not sent:', inspection.id, error)
      showSizedToast(failureText(error, failed))
    } finally {
      end()
    }
    // Also after a failure: only the reply may have been lost. The next photo doesn't wait for it.
    if (inspection === current.value) void read('renew')
  }

  return {
    files: computed(() => files.value.value ?? []),
    known: computed(() => files.value.value !== undefined),
    loading: files.loading,
    failure: computed(() => (files.failed.value ? reasonOf(files.error.value) : '')),
    pictureOf,
    readOnly,
    refresh: () => void read('load'),
    upload: () => uploading.run(upload),

    async open(file: OrderFile): Promise<void> {
      if (!file.url) {
        showSizedToast(t('inspection.cannotOpenAttachment'))
      } else if (pictureOf(file)) {
        preview([pictureOf(file)!])
      } else if (!isOwnServer(file.url)) {
        system.openOutside(file.url)
      } else {
        await openFile(file.url, {
          title: file.filename,
          busy: t('common.loading'),
          failed: t('inspection.attachmentDownloadFailed'),
          noReply: t('inspection.attachmentLoadFailed'),
          cannotOpen: t('inspection.cannotOpenFileType'),
        })
      }
    },
  }
}
export type Attachments = ReturnType<typeof useAttachments>
