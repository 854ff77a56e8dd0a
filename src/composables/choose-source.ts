/** Camera or album? `components/base/ConfirmHost.vue` draws the sheet. */
import { computed, shallowRef } from 'vue'
import { stack, whenTopCloses, type Screen } from '@/platform/pages'

export interface SourceSheetTexts {
  title: string
  hint?: string
  camera: string
  cameraHint?: string
  album: string
  albumHint?: string
  cancel?: string
}

export type Source = 'camera' | 'album'

export interface SourceQuestion {
  texts: SourceSheetTexts
  screen: Screen | undefined
  answer(source: Source | null): void
}

/**
 * Shallow, because `answer` compares the held object with `own`: a deep ref would hand back a
 * proxy, which is never the same object.
 */
const question = shallowRef<SourceQuestion | null>(null)
export const openSourceQuestion = computed(() => question.value)

/** null when the user backed out. The sheet is gone before the answer comes. */
export function chooseSource(texts: SourceSheetTexts): Promise<Source | null> {
  // A question that is still open is answered null first; otherwise its caller would wait for ever
  // once the new one takes its place.
  question.value?.answer(null)
  return new Promise((resolve) => {
    const stopWatching = whenTopCloses(() => answer(null))
    function answer(source: Source | null): void {
      stopWatching()
      // A late answer to a replaced sheet must not clear the newer question.
      if (question.value === own) question.value = null
      resolve(source)
    }
    const own: SourceQuestion = { texts, screen: stack.value.at(-1), answer }
    question.value = own
  })
}
