/*
 * Checks how long a reader is kept waiting for a picture that failed to load. A row plays a
 * failure, a retry and another failure through `usePictures`, with the server's answer replaced by
 * one status, and compares `failed` after both rounds with the pair at its end.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { fetchFile } from '@/composables/documents/open-file'
import { request } from '@/platform/network/http'
import { MobileAuth } from '@/utils/mobile-auth'
import { RequestError } from '@/utils/server/request-error'
import { storeServerAddress } from '@/utils/session/server-address'
import { usePictures } from './pictures'

vi.mock('@/platform/network/http', async (original) => ({ ...(await original<object>()), request: vi.fn() }))
vi.mock('@/composables/documents/open-file', () => ({ fetchFile: vi.fn() }))

// What the server answers when it is asked for the picture; null is no answer.
it.each([
  ['that the server does not have', 'http://own:8000/rope.png', 404, 'valid', [false, false]],
  ['that no browser draws', 'http://own:8000/rope.heic', 200, 'valid', [true, false]],
  ['that is refused', 'http://own:8000/rope.png', 410, 'valid', [true, false]],
  ['of a busy server', 'http://own:8000/rope.png', 503, 'valid', [true, true]],
  ['that a weak line cuts off', 'http://own:8000/rope.png', null, 'valid', [true, true]],
  ['behind a dead link elsewhere', 'https://else/rope.png', null, 'valid', [true, false]],
  ['from elsewhere, without a network', 'https://else/rope.png', null, 'unknown', [true, true]],
] as const)(
  'is a picture %s awaited, first and when it fails again',
  async (_, src, status, session, awaited) => {
    storeServerAddress('http://own:8000')
    vi.spyOn(MobileAuth, 'checkSession').mockResolvedValue(session)
    // Any status resolves, even 404, so that `isGone` can judge it; null rejects like a broken
    // line.
    vi.mocked(request).mockImplementation(async () => {
      if (!status) throw new Error('no answer')
      return { status, headers: {}, body: '' }
    })
    // Used from the second failure on, when `mayCome` fetches the picture whole; the status
    // travels in the error.
    vi.mocked(fetchFile).mockImplementation(async () => {
      if (status !== 200) throw new RequestError('', status ?? undefined)
      return 'blob:rope'
    })
    // `usePictures` calls `onScopeDispose`, which needs an active scope.
    const scope = effectScope()
    const pictures = scope.run(usePictures)!
    const picture = Object.assign(new Image(), { src })
    pictures.follow([picture])
    const fail = async () => {
      pictures.settle({ type: 'error', target: picture } as unknown as Event)
      // `settle` doesn't wait for `lookFor`, so its verdict is there only after this.
      await flushPromises()
      return pictures.failed.value
    }
    const first = await fail()
    pictures.retry()
    // With status 200 this failure merely swaps in the blob address and `failed` stays true; one
    // more failure settles it.
    await fail()
    // Whole on the phone, it can't be drawn either.
    expect([first, picture.src.startsWith('blob:') ? await fail() : pictures.failed.value]).toEqual(awaited)
    scope.stop()
  },
)
