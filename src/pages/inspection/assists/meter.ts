/** Reads a meter or a text from a photo into an item. */
import { reactive } from 'vue'
import { useLatest } from '@/composables/reading/latest'
import { read } from '@/platform/device/files'
import { pick } from '@/platform/device/images'
import { PlatformError } from '@/types'
import { apiRequest, submitOcrCorrection } from '@/utils/api'
import { failureText } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { firstText } from '@/utils/server/replies'
import { showSizedToast } from '@/utils/text/sized-toast'
import { checkNumericValue } from '../checklist/answers'
import { getCheckType } from '../checklist/check-type'
import type { ChecklistItem } from '../checklist/item'
import { extractOCRText, type RecognitionType } from './number-reading'

const log = (text: string, error: unknown) => writeLog('warn', 'pages/inspection', `[OCR] ${text}`, error)
const tellDone = (key: string) => showSizedToast({ title: t(`inspection.${key}`), icon: 'success' })

/**
 * Returns a new object each time. It serves as the first state and as the reset on opening and
 * closing, so a field added here is cleared everywhere.
 */
const closed = () => ({
  item: null as ChecklistItem | null,
  status: 'idle' as 'idle' | 'processing' | 'done' | 'error',
  /** The photo on this phone. */
  photo: '',
  text: '',
  error: '',
  /** 0 to 1, when the server tells. */
  confidence: null as number | null,
  manual: false,
  /** The server's name of the recognition, and what it first read. */
  logId: '',
  original: '',
})

export function useMeterReading() {
  const state = reactive(closed())
  const latest = useLatest()

  const typeOf = (item: ChecklistItem): RecognitionType =>
    getCheckType(item) === 'numeric' ? 'meter_reading' : 'text_general'

  // Sends the photo in `state` and writes the outcome back there. `failed` is the message key for
  // an error that has no better text, which is how a first try and a retry differ.
  async function recognize(failed: string): Promise<void> {
    const { item, photo } = state
    if (!item) return
    // Taken before the first await; it tells afterwards whether this recognition is still the
    // current one.
    const isCurrent = latest.start()
    Object.assign(state, { status: 'processing', text: '', error: '', confidence: null, manual: false })
    try {
      // Reached by a retry after no picture could be taken. Throwing inside the `try` shows it
      // like other failures.
      if (!photo) throw new PlatformError('failed', t('inspection.ocrNoImage'))
      const type = typeOf(item)
      const reply = await apiRequest<{ confidence_score?: unknown }>('/api/v1/ocr/recognize', {
        method: 'POST',
        data: { image_base64: await read(photo, 'base64'), recognition_type: type, provider: 'aliyun' },
      })
      // The item may have been closed while the request ran; its reply must not fill the state of
      // the next one.
      if (!isCurrent()) return
      // Tested by type and not by truth, so a confidence of 0 stays 0 and doesn't become "not
      // told".
      const score = reply?.confidence_score
      const text = extractOCRText(reply, type)
      Object.assign(state, {
        confidence: typeof score === 'number' ? score : null,
        logId: firstText(reply, ['log_id']),
        original: text,
        text,
        status: text ? 'done' : 'error',
        error: text ? '' : t('inspection.ocrNoContent'),
      })
      if (text) tellDone('ocrCompleted')
    } catch (error) {
      log('not recognised', error)
      // An outdated failure is logged above but not shown, since the state now belongs to
      // something else.
      if (!isCurrent()) return
      state.status = 'error'
      state.error = failureText(error, t(`inspection.${failed}`))
    }
  }

  /** Teaches the server; the text is used whatever comes of it. */
  async function correct(): Promise<void> {
    // Read before the first await. `apply` relies on this, as it resets the state right after
    // calling.
    const { logId, photo, text } = state
    // A photo that can't be read any more doesn't stop the correction; it goes out with an empty
    // image.
    const image = photo ? await read(photo, 'base64').catch(() => '') : ''
    await submitOcrCorrection(logId, image, text)
  }

  function close(): void {
    // Makes a recognition under way outdated, so its late reply changes nothing after the reset.
    latest.drop()
    Object.assign(state, closed())
  }

  return {
    state,
    openOCRForItem: (item: ChecklistItem) => void Object.assign(state, closed(), { item }),
    close,

    async choose(from: 'camera' | 'album'): Promise<void> {
      // Kept to compare with once the picker returns. Both sides are read through `state`, so they
      // are the same reactive proxy as long as the item is the same.
      const { item } = state
      try {
        const [photo] = await pick({ from })
        // Closed, or opened for another item meanwhile.
        if (!photo || state.item !== item) return
        state.photo = photo
      } catch (error) {
        log('no picture', error)
        if (state.item !== item) return
        Object.assign(state, { status: 'error', error: t('inspection.getImageFailed') })
        return
      }
      await recognize('ocrServiceUnavailable')
    },
    // Uses the photo already in `state`, without opening the picker again.
    retry: () => recognize('ocrRetryFailed'),

    async correctByHand(): Promise<void> {
      // Set even without a log id.
      state.manual = true
      if (!state.logId) return void showSizedToast(t('inspection.ocrNoRecord'))
      try {
        // Awaited, unlike in `apply`, because here the person asked for the correction and is told
        // how it went.
        await correct()
        tellDone('ocrCorrectionSubmitted')
      } catch (error) {
        log('correction not sent', error)
        showSizedToast(t('inspection.ocrCorrectionFailed'))
      }
    },

    apply(): void {
      // Copied out before `close` empties the state.
      const { item, text, logId, manual, original } = state
      if (!item || !text) return
      // With a log id, '12.5' edited to '12.6' is sent as a correction, and an unchanged '12.5'
      // only if it was marked by hand.
      if (logId && (manual || text !== original)) {
        // Not awaited: the item gets its text at once, and a failed correction is only logged.
        correct().catch((error: unknown) => log('correction not sent', error))
      }
      item.result_value = text
      // Comes after the assignment, since the check is given the item and not the text.
      if (getCheckType(item) === 'numeric') checkNumericValue(item)
      tellDone('ocrApplied')
      close()
    },
  }
}
export type MeterReading = ReturnType<typeof useMeterReading>
