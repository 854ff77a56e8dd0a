import { askToDiscard, useUnsaved } from '@/composables/asking/unsaved'
import { useBackCloses } from './layer'

/** For a screen that is a form: what leads back asks first, by its header as well as by the back key. */
export function useFormScreen(isUnsaved: () => boolean, back: () => unknown): () => Promise<void> {
  let isAsking = false
  async function leave(): Promise<void> {
    if (isAsking) return
    isAsking = true
    const mayGo = !isUnsaved() || (await askToDiscard())
    isAsking = false
    if (mayGo) await back()
  }
  useUnsaved(isUnsaved)
  useBackCloses(
    isUnsaved,
    () => void leave(),
    () => undefined,
  )
  return leave
}
