import { inject, nextTick, provide, shallowRef, type InjectionKey, type Ref } from 'vue'
import { toast } from '@/platform/messages/toast'

/** Whether somebody has tapped the grey button of a form: from then on its empty fields say that they are needed. */
const key: InjectionKey<Ref<boolean>> = Symbol('missing')

export function provideMissing(): Ref<boolean> {
  const asked = shallowRef(false)
  provide(key, asked)
  return asked
}
export const useMissing = (asked = inject(key, null)) => ({
  isAsked: () => asked?.value ?? false,
  /** Marks what is missing around the tapped button, and leads to the first. `reason` is told when no field says it. */
  async tell({ currentTarget }: Event, reason?: string | boolean) {
    if (asked) asked.value = true
    await nextTick()
    const form = (currentTarget as HTMLElement).closest('[role=dialog], [data-screen], .card')
    const field = form?.querySelector('.field.wrong')
    if (!field && typeof reason === 'string') toast(reason)
    field?.scrollIntoView({ block: 'center', behavior: 'smooth' })
    const control = field?.querySelector<HTMLElement>('input, textarea, button:not(:disabled)')
    control?.focus({ preventScroll: true })
  },
})
