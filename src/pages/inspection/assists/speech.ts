/** Writes down what somebody says for an item. */
import { computed, reactive } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { useLatest } from '@/composables/reading/latest'
import { useTimer } from '@/composables/screen/timers'
import { read } from '@/platform/device/files'
import * as recorder from '@/platform/device/recorder'
import { isFailure } from '@/platform/failures'
import { PlatformError } from '@/types'
import { apiRequest } from '@/utils/api'
import { failureText, kindOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { RequestError } from '@/utils/server/request-error'
import { showSizedToast } from '@/utils/text/sized-toast'
import { within } from '@/utils/within'
import { checkNumericValue, isAutoNormalText } from '../checklist/answers'
import { getCheckType } from '../checklist/check-type'
import type { ChecklistItem } from '../checklist/item'
import { audioFormat, extractSpokenText, firstNumber } from './number-reading'

/** A shorter press is a slip of the finger. */
const shortestPress = 150
/**
 * In milliseconds. It covers stopping the recorder and reading the file as well as the request,
 * since `transcribe` does all three.
 */
const longestRecognition = 30_000

const say = (key: string) => showSizedToast(t(`inspection.${key}`))
const tell = (title: string) => showSizedToast({ title, icon: 'success' })

/**
 * Stops the recorder and returns the trimmed transcription, '' when nothing was understood. Each
 * step that fails throws its own translated message, which `recognize` passes to `failureText`.
 */
async function transcribe(): Promise<string> {
  const file = await recorder.stop().catch((error: unknown) => {
    throw new PlatformError('failed', t('inspection.recordingFailed'), { cause: error })
  })
  if (!file) throw new PlatformError('failed', t('inspection.recordingNotExist'))
  const sound = await read(file, 'base64')
  if (!sound) throw new PlatformError('failed', t('inspection.recordingEmpty'))
  const reply = await apiRequest('/api/v1/voice/transcribe', {
    method: 'POST',
    data: {
      audio_base64: sound,
      audio_format: audioFormat(file),
      scene: 'inspection_note',
      language: 'zh',
      provider: 'aliyun',
    },
  })
  try {
    return extractSpokenText(reply).trim()
  } catch (error) {
    // The request itself went through; only its content couldn't be read, so it gets a message of
    // its own.
    throw new RequestError(t('inspection.recognitionParseFailed'), undefined, error)
  }
}

/**
 * Numeric items take just the first number: '温度 -3.5 度' becomes '-3.5'. Other items take the
 * words, appended to what somebody wrote but replacing an automatic text.
 */
export function fillIn(item: ChecklistItem, text: string): void {
  if (getCheckType(item) !== 'numeric') {
    item.result_value = isAutoNormalText(item) ? text : `${item.result_value ?? ''}${text}`
    tell(t('inspection.suggestionApplied'))
    return
  }
  const value = firstNumber(text)
  // Without a number the item keeps its earlier value.
  if (!value) return void say('noContentRecognized')
  item.result_value = value
  checkNumericValue(item)
  tell(t('inspection.recognizedValue', { value }))
}

export function useSpeech() {
  const state = reactive({
    item: null as ChecklistItem | null,
    status: 'idle' as 'idle' | 'recording' | 'processing',
  })
  const timer = useTimer()
  const latest = useLatest()
  // Does nothing until the first press, so `release` and `press` can call it without a check.
  let cancelPress = () => {}

  async function record(): Promise<void> {
    // Set before the recorder has started, so that letting go during the start still leads to
    // `recognize`.
    state.status = 'recording'
    try {
      await recorder.start()
    } catch (error) {
      writeLog('warn', 'pages/inspection', '[Voice] not recorded:', error)
      // The button may have been released while the start was failing; the status then belongs to
      // `recognize` and is left alone.
      if (state.status === 'recording') state.status = 'idle'
      if (isFailure(error, 'denied')) showSizedToast(error.message)
      else say(kindOf(error) === 'unsupported' ? 'voiceNotSupported' : 'recordingFailed')
    }
  }

  /** What was said for an item that is closed by now isn't lost. */
  function show(text: string): void {
    if (text) void confirm({ title: t('inspection.ocrResult'), message: text, cancel: false })
  }

  async function recognize(): Promise<void> {
    // Remembered now, because `close` empties `state.item` while the transcription runs.
    const { item } = state
    const isOpen = latest.start()
    state.status = 'processing'
    // Kept in a variable of its own, since giving up after the time limit doesn't end it and the
    // `catch` below still waits for its text.
    const transcription = transcribe()
    try {
      const text = await within(longestRecognition, transcription, t('inspection.recognitionTimeout'))
      // The item stays open after silence, so the person can press again.
      if (!text) say('noVoiceContent')
      else if (isOpen() && item) {
        fillIn(item, text)
        state.item = null
      } else show(text)
    } catch (error) {
      // Given up on, it may still come.
      transcription.then(show, () => {})
      writeLog('warn', 'pages/inspection', '[Voice] not recognised:', error)
      showSizedToast(failureText(error, t('inspection.voiceTranscribeFailed')))
    } finally {
      // A recognition that a newer one has followed must not reset the status of that newer one.
      if (latest.isLast(isOpen)) state.status = 'idle'
    }
  }

  function release(): void {
    // Let go within 150 ms, the timer is cancelled and the status is still 'idle', so nothing is
    // recorded or sent.
    cancelPress()
    if (state.status === 'recording') void recognize()
  }

  return {
    state,
    listening: computed(() => state.item),
    openVoiceForItem(item: ChecklistItem): void {
      state.item = item
    },
    press(): void {
      // One recording at a time: presses while recording or processing are ignored.
      if (state.status !== 'idle') return
      cancelPress()
      cancelPress = timer.after(shortestPress, () => void record())
    },
    release,
    close(): void {
      // Closing during a recording still has it transcribed. This must come before `drop` and the
      // reset: `recognize` takes the item and its mark first, and `drop` then outdates the mark,
      // so the text goes to `show` and not into the closed item.
      release()
      latest.drop()
      Object.assign(state, { item: null, status: 'idle' })
    },
  }
}
export type Speech = ReturnType<typeof useSpeech>
