/** The document that the server makes of a completed inspection. */
import { computed, ref } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { openFile } from '@/composables/documents/open-file'
import { copy } from '@/platform/device/clipboard'
import { titleOf } from '@/records/orders'
import { path } from '@/utils/server/address'
import { translate as t } from '@/utils/i18n'
import { firstText } from '@/utils/server/replies'
import { send } from '@/utils/server/request-send'
import { buildApiUrl, resolveFileUrl } from '@/utils/session/server-address'
import { requestHeaders } from '@/utils/session/session-headers'
import { showSizedToast } from '@/utils/text/sized-toast'
import type { InspectionCore } from '../screen'
import { log } from '../log'

/**
 * Names under which a record may carry the document; `archiveIn` adds two that lie inside
 * `archive`.
 */
const fields = ['archive_pdf_url', 'archive_pdf', 'snapshot_pdf', 'pdf_path', 'pdfUrl', 'url', 'pdf_url']

/** '' as long as there is none. */
export const archiveIn = (record: unknown): string =>
  resolveFileUrl(firstText(record, [...fields, 'archive.pdf_path', 'archive.pdf_url']))

/**
 * Offers the document of the current inspection: its address comes from the order, or from a later
 * `refresh` that found one.
 */
export function useArchive({ current, order }: InspectionCore) {
  /** What was asked for later than the order, with whose it is. */
  const found = ref({ id: '', url: '' })
  const { busy, run } = useBusy()
  // The id keeps a found address with its own inspection: one found for '7' is not used once '8'
  // is current. An empty address also falls back to the order's.
  const url = computed(
    () => (found.value.id === current.value?.id && found.value.url) || archiveIn(order.value),
  )

  return {
    isShown: computed(() => Boolean(current.value?.readOnly)),
    url,
    refreshing: busy,

    refresh: () =>
      run(async () => {
        // Read once before the request, so that the answer is stored under the id it was asked for
        // even if `current` changes meanwhile.
        const id = current.value?.id
        if (!id) return
        const address = buildApiUrl(path`/api/v1/work-orders/${id}/archive-pdf`)
        try {
          // A reply without an address is stored as '' and raises no toast; `url` then uses the
          // order's.
          found.value = { id, url: archiveIn(await send(address, { header: requestHeaders(address) })) }
        } catch (error) {
          // `found` is not touched on failure, so an address known before stays usable.
          log('archive not found:', id, error)
          showSizedToast(t('inspection.archivePdfFailed'))
        }
      }),

    // Needs a loaded order, because the document's name is taken from it.
    open: () =>
      openFile(url.value, {
        ok: '2xx',
        title: t('inspection.archivePdf'),
        name: titleOf(order.value!),
        busy: t('inspection.downloading'),
        failed: t('inspection.downloadFailed'),
        cannotOpen: t('inspection.openFileFailed'),
      }),

    async copyLink(): Promise<void> {
      // Awaited first, so the success toast doesn't appear when copying fails; the error goes on
      // to the caller.
      await copy(url.value)
      showSizedToast({ title: t('inspection.linkCopied'), icon: 'success' })
    },
  }
}
export type Archive = ReturnType<typeof useArchive>
