import { computed, onScopeDispose, shallowReactive, type ComputedRef } from 'vue'
import { request } from '@/platform/network/http'
import { system } from '@/platform/device/system'
import { isGone } from '@/utils/server/failure'

type Outcome = 'loading' | 'there' | 'failed'

export interface Pictures {
  /** None is on its way or could be loaded with another try. */
  whole: ComputedRef<boolean>
  failed: ComputedRef<boolean>
  follow(pictures: readonly HTMLImageElement[]): void
  /** Bound to `load` and `error`, which have to be captured: they don't bubble. */
  settle(event: Event): void
  retry(): void
}

/** Which pictures of a text are there. Those that got lost on the way come when the network is back, or on demand. */
export function usePictures(): Pictures {
  const outcomes = shallowReactive(new Map<EventTarget, Outcome>())
  const some = (outcome: Outcome) => [...outcomes.values()].includes(outcome)

  /** Nobody waits for a picture that the server doesn't have. */
  async function lookFor(picture: HTMLImageElement): Promise<void> {
    const isMissing =
      picture.src.startsWith('data:') ||
      (await request({ url: picture.src, method: 'HEAD' }).then(isGone, () => false))
    if (outcomes.get(picture) === 'failed' && isMissing) outcomes.set(picture, 'there')
  }

  function retry(): void {
    for (const [picture, outcome] of outcomes) {
      if (outcome !== 'failed' || !(picture instanceof HTMLImageElement)) continue
      outcomes.set(picture, 'loading')
      picture.setAttribute('src', picture.src)
    }
  }
  onScopeDispose(system.onNetwork((online) => online && retry()))

  return {
    whole: computed(() => !some('loading') && !some('failed')),
    failed: computed(() => some('failed')),
    follow(pictures) {
      outcomes.clear()
      for (const picture of pictures) outcomes.set(picture, 'loading')
    },
    settle({ type, target }) {
      if (!(target instanceof HTMLImageElement) || !outcomes.has(target)) return
      outcomes.set(target, type === 'load' ? 'there' : 'failed')
      if (type === 'error') void lookFor(target)
    },
    retry,
  }
}
