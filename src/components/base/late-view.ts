import {
  defineAsyncComponent,
  h,
  ref,
  watchEffect,
  type AsyncComponentLoader,
  type Component,
  type FunctionalComponent,
} from 'vue'
import { failure } from '@/platform/failures'
import { system } from '@/platform/device/system'
import { toast } from '@/platform/messages/toast'

/** A view that is loaded when it is needed first. When it can't be, the user hears why, and `close` ends the waiting for it. */
export function lateView<View extends Component>(load: AsyncComponentLoader<View>, close: () => void): View {
  return defineAsyncComponent({
    loader: load,
    onError(_error, _retry, fail) {
      toast(failure('network').message)
      close()
      fail()
    },
  })
}

/**
 * The same for a drawer that a screen always has: it is drawn when it is opened first, and stays from then on. One that
 * couldn't be loaded is tried afresh when it is asked for again.
 */
export function lateDrawer<View extends Component>(
  load: AsyncComponentLoader<View>,
  isOpen: () => unknown,
  close: () => void,
): View {
  // Fetched ahead, so that the first tap doesn't wait for it.
  system.whenIdle(() => void load().catch(() => {}))
  const isUsed = ref(false)
  watchEffect(() => {
    if (isOpen()) isUsed.value = true
  })
  const view: Component = lateView(load, () => {
    close()
    isUsed.value = false
  })
  const drawer: FunctionalComponent = (_props, { attrs, slots }) =>
    isUsed.value ? h(view, attrs, slots) : null
  drawer.inheritAttrs = false
  return drawer as Component as View
}
