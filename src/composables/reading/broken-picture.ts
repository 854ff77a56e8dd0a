import { onScopeDispose, ref, watch, type Ref } from 'vue'
import { system } from '@/platform/device/system'

/** Whether a picture can't be shown. One that got lost on the way is tried again when the network is back. */
export function useBrokenPicture(address: () => unknown): Ref<boolean> {
  const isBroken = ref(false)
  const tryAgain = () => (isBroken.value = false)
  watch(address, tryAgain)
  onScopeDispose(system.onNetwork((online) => online && tryAgain()))
  return isBroken
}
