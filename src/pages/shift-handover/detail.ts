/** One handover: what the list knows of it at once, then all of it. */
import { computed, shallowRef } from 'vue'
import { useLoad } from '@/composables/reading/load'
import { toast } from '@/platform/messages/toast'
import { getShiftHandover } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { isGone } from '@/utils/server/failure'
import type { ShiftHandover } from './handovers'

export function useDetail(gone: () => unknown) {
  const tapped = shallowRef<ShiftHandover | null>(null)
  const full = useLoad(getShiftHandover, {
    about: () => tapped.value?.handover_id,
    failed(error) {
      // Anything else is told in its place, above what the list knows.
      if (!isGone(error)) return
      toast(translate('common.loadFailed'))
      tapped.value = null
      void gone()
    },
  })
  const load = () => tapped.value && full.load(tapped.value.handover_id)
  function close(): void {
    tapped.value = null
    full.clear()
  }
  return {
    shown: computed(() => tapped.value && (full.value.value ?? tapped.value)),
    full,
    load,
    open(handover: ShiftHandover): void {
      tapped.value = handover
      void load()
    },
    close,
    async renew(): Promise<void> {
      if (!tapped.value) return
      await full.renew(tapped.value.handover_id)
      if (isGone(full.error.value)) close()
    },
  }
}
export type Detail = ReturnType<typeof useDetail>
