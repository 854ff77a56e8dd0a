/** Camera or album? `components/base/ConfirmHost.vue` draws the sheet. */
import { computed, shallowRef } from 'vue'
import { stack, whenTopCloses, type Screen } from '@/platform/screens/pages'
import { translate } from '@/utils/i18n'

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

/** What the catalogue calls these texts for photos: "repair.photo" with "PickerTitle", "CameraDesc" and so on. */
export const sourceTexts = (stem: string, hint = `${stem}PickerHint`): SourceSheetTexts => ({
  title: translate(`${stem}PickerTitle`),
  hint: translate(hint),
  camera: translate(`${stem}CameraTitle`),
  cameraHint: translate(`${stem}CameraDesc`),
  album: translate(`${stem}AlbumTitle`),
  albumHint: translate(`${stem}AlbumDesc`),
})

export interface SourceQuestion {
  texts: SourceSheetTexts
  screen: Screen | undefined
  answer(source: Source | null): void
}

const question = shallowRef<SourceQuestion | null>(null)
export const openSourceQuestion = computed(() => question.value)

/** null when the user backed out. The sheet is gone before the answer comes. */
export function chooseSource(texts: SourceSheetTexts): Promise<Source | null> {
  question.value?.answer(null)
  return new Promise((resolve) => {
    const stopWatching = whenTopCloses(() => answer(null))
    function answer(source: Source | null): void {
      stopWatching()
      if (question.value === own) question.value = null
      resolve(source)
    }
    const own: SourceQuestion = { texts, screen: stack.value.at(-1), answer }
    question.value = own
  })
}
