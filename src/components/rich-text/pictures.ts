import { computed, onScopeDispose, shallowReactive, type ComputedRef } from 'vue'
import { request } from '@/platform/http'
import { system } from '@/platform/system'
import { isGone } from '@/utils/server/failure'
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

  /** Whether another try could bring it: the line was the cause, or may have been. */
  async function mayCome(picture: HTMLImageElement): Promise<boolean> {
    const url = picture.src
    if (url.startsWith('data:')) return false
    // Other hosts answer pictures only.
    if (!isOwnServer(url)) return !triedAgain.has(picture) || !system.online()
    const reply = await request({ url, method: 'HEAD' }).catch(() => null)
    if (!reply) return true
    // The server may have one that it doesn't hand out, or that this browser can't draw.
    return !isGone(reply) && !(reply.status < 500 && triedAgain.has(picture))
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
