/** Photos of the rows: they show at once, are uploaded one after another, and wait on this phone when that fails. */
import { ref } from 'vue'
import { joined, type Phase } from '@/components/quotation/photos'
import { toast } from '@/platform/messages/toast'
import { isLocal } from '@/platform/device/files'
import type { LocalFile } from '@/types'
import { uploadImage } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { failureText } from '@/utils/server/failure'
import { getItemGroupKey, type QuotationEditorRow, type RowGroup } from './rows'

const phases: Phase[] = ['before', 'after']

/** `keep` stores the form: a phone whose camera needs room closes apps. */
export function useRowPhotos(rows: () => QuotationEditorRow[], keep: () => unknown) {
  const sending = ref<string[]>([])
  let running: Promise<string> | undefined

  const change = (
    wanted: (row: QuotationEditorRow) => boolean,
    next: (photos: string[], phase: Phase) => string[],
  ) => {
    for (const row of rows().filter(wanted)) for (const phase of phases) row[phase] = next(row[phase], phase)
  }
  const local = () => joined(...rows().map(({ before, after }) => [...before, ...after])).filter(isLocal)

  async function sendEach(): Promise<string> {
    const tried = new Set<string>()
    let problem: unknown
    const next = () => {
      sending.value = local().filter((photo) => !tried.has(photo))
      return sending.value[0]
    }
    for (let photo = next(); photo; photo = next()) {
      tried.add(photo)
      const file = photo as LocalFile
      try {
        // Together they would be too much for a weak network.
        // oxlint-disable-next-line no-await-in-loop
        const address = await uploadImage(file)
        change(
          () => true,
          (photos) => (photos.includes(file) ? photos.map((one) => (one === file ? address : one)) : photos),
        )
      } catch (error) {
        writeLog('warn', 'pages/quotation-create', '[Quotation] photo:', error)
        problem = error
      }
    }
    const count = local().length
    if (!count) return ''
    const reason = failureText(problem, { status: { 403: null }, server: true, fallback: '' })
    return [translate('tasks.photosMissing', { count }), reason].filter(Boolean).join(' · ')
  }

  /** Uploads what still lies on this phone. Answers what is missing, '' when nothing is. */
  const send = (): Promise<string> => (running ??= sendEach().finally(() => (running = undefined)))

  async function sendAndTell(): Promise<void> {
    if (running) return
    const missing = await send()
    if (missing) toast(missing)
    else toast(translate('quotationCreateMobile.photoUploadSuccess'), { icon: 'success' })
  }

  const isIn = (group: RowGroup) => (row: QuotationEditorRow) => getItemGroupKey(row) === group.key
  return {
    sending,
    send,
    sendAndTell,
    /** Every row of the group gets them. */
    add(group: RowGroup, phase: Phase, files: readonly string[]): void {
      change(isIn(group), (photos, of) => (of === phase ? [...photos, ...files] : photos))
      void keep()
      void sendAndTell()
    },
    remove: (group: RowGroup, phase: Phase, photo: string): void =>
      change(isIn(group), (photos, of) => (of === phase ? photos.filter((one) => one !== photo) : photos)),
  }
}
