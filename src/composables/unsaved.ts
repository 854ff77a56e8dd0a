/** Half-filled forms: what would throw one away asks first. */
import { getCurrentScope, onScopeDispose } from 'vue'
import { translate } from '@/utils/i18n'
import { confirm } from './confirm'

const forms = new Set<() => boolean>()

/** Tells of a form as long as its owner lives. */
export function useUnsaved(isUnsaved: () => boolean): void {
  forms.add(isUnsaved)
  if (getCurrentScope()) onScopeDispose(() => forms.delete(isUnsaved))
}

export const askToDiscard = async (): Promise<boolean> =>
  (await confirm({
    title: translate('common.discardTitle'),
    ok: translate('common.discard'),
    cancel: translate('common.keepEditing'),
    danger: true,
  })) !== false

/** Whether something else may take the place of what is open. */
export const mayReplace = async (): Promise<boolean> =>
  ![...forms].some((isUnsaved) => isUnsaved()) || askToDiscard()
