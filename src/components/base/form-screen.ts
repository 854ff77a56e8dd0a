import type { Ref } from 'vue'
import { askToDiscard, useUnsaved } from '@/composables/asking/unsaved'
import { toast } from '@/platform/messages/toast'
import { translate } from '@/utils/i18n'
import { useBackCloses } from './layer'

export interface Sending {
  busy: Readonly<Ref<boolean>>
  /** Leads back, and keeps what was entered. */
  leave(): unknown
}

/**
 * For a screen that is a form: what leads back asks first, by its header as well as by the back key. What is being sent
 * can't be discarded any more: its user may go on, and finds it in the form again should it fail. `isView`: it leads back
 * to another view of the same screen, also when nothing is entered.
 */
export function useFormScreen(
  isUnsaved: () => boolean,
  back: () => unknown,
  sending?: Sending,
  isView = () => false,
): () => Promise<void> {
  const isAsked = () => isUnsaved() && !sending?.busy.value
  let isAsking = false
  async function leave(): Promise<void> {
    if (isAsking) return
    if (sending && isUnsaved() && !isAsked()) {
      toast(translate('common.submitting'))
      await sending.leave()
      return
    }
    isAsking = true
    const mayGo = !isAsked() || (await askToDiscard())
    isAsking = false
    if (mayGo) await back()
  }
  useUnsaved(isAsked)
  useBackCloses(
    () => isUnsaved() || isView(),
    () => void leave(),
    () => undefined,
    // What stands above the form is closed first, also when the form was begun in it.
    true,
  )
  return leave
}
