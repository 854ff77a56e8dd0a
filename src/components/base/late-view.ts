import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { failure } from '@/platform/failures'
import { toast } from '@/platform/toast'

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
