/** Half-filled forms: what would throw one away asks first. */
import { getCurrentScope, hasInjectionContext, inject, onScopeDispose } from 'vue'
import { screenKey, stack, type Screen } from '@/platform/screens/pages'
import { translate } from '@/utils/i18n'
import { confirm } from './confirm'

interface Form {
  screen?: Screen
  isUnsaved(): boolean
}
const forms = new Set<Form>()

/** Tells of a form as long as its owner lives. */
export function useUnsaved(isUnsaved: () => boolean): void {
  const form = { isUnsaved, screen: hasInjectionContext() ? inject(screenKey, undefined) : undefined }
  forms.add(form)
  if (getCurrentScope()) onScopeDispose(() => forms.delete(form))
}

/** Whether a form of this screen is half filled in. */
export const isUnsaved = (screen: Screen): boolean =>
  [...forms].some((form) => form.screen === screen && form.isUnsaved())

export const askToDiscard = async (): Promise<boolean> =>
  (await confirm({
    title: translate('common.discardTitle'),
    ok: translate('common.discard'),
    cancel: translate('common.keepEditing'),
    danger: true,
  })) !== false

const mayGo = async (concerned: (form: Form) => boolean) =>
  ![...forms].some((form) => concerned(form) && form.isUnsaved()) || askToDiscard()

/** Whether something else may take the place of what is open on the top screen. The forms of those below stay. */
export const mayReplace = (): Promise<boolean> =>
  mayGo(({ screen }) => !screen || screen === stack.value.at(-1))

/** Whether another screen may take the place of all. */
export const mayReplaceAll = (): Promise<boolean> => mayGo(() => true)
