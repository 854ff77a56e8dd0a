import { computed, onScopeDispose, shallowReactive, type ComputedRef } from 'vue'
import { fetchFile } from '@/composables/documents/open-file'
import { isLocal, url } from '@/platform/device/files'
import { request } from '@/platform/network/http'
import { system } from '@/platform/device/system'
import { MobileAuth } from '@/utils/mobile-auth'
import { isGone, isRefusal, statusOf } from '@/utils/server/failure'
import { isOwnServer } from '@/utils/session/server-address'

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

  const triedAgain = new WeakSet<EventTarget>()

  /** Whether another try could bring it. What fails again is fetched whole: a weak line may have cut it off. */
  async function mayCome(picture: HTMLImageElement): Promise<boolean> {
    const { src } = picture
    if (isLocal(src)) return false
    if (!triedAgain.has(picture))
      return !(await request({ url: src, method: 'HEAD' }).then(isGone, () => false))
    try {
      picture.src = url(await fetchFile(src))
      return true
    } catch (error) {
      if (isOwnServer(src)) return !isRefusal(statusOf(error))
      // Other hosts needn't let a page read their files: the own server tells whether the line works.
      return (await MobileAuth.checkSession()) !== 'valid'
    }
  }

  /** Nobody waits for a picture that won't come. */
  async function lookFor(picture: HTMLImageElement): Promise<void> {
    if (!(await mayCome(picture)) && outcomes.get(picture) === 'failed') outcomes.set(picture, 'there')
  }

  function retry(): void {
    for (const [picture, outcome] of outcomes) {
      if (outcome !== 'failed' || !(picture instanceof HTMLImageElement)) continue
      outcomes.set(picture, 'loading')
      triedAgain.add(picture)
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
