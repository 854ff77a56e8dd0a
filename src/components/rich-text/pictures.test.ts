import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { request } from '@/platform/network/http'
import { usePictures } from './pictures'

vi.mock('@/platform/network/http', async (original) => ({ ...(await original<object>()), request: vi.fn() }))

// What the server answers when it is asked for the picture; null is no answer.
it.each([
  [404, false],
  [200, true],
  [401, true],
  [503, true],
  [null, true],
])('a picture that failed is waited for unless the server has none: %s', async (status, isAwaited) => {
  vi.mocked(request).mockImplementation(async () => {
    if (!status) throw new Error('no answer')
    return { status, headers: {}, body: '' } as never
  })
  const scope = effectScope()
  const pictures = scope.run(usePictures)!
  const picture = Object.assign(new Image(), { src: 'http://own:8000/rope.png' })
  pictures.follow([picture])
  const fail = async () => {
    pictures.settle({ type: 'error', target: picture } as unknown as Event)
    await flushPromises()
    return pictures.failed.value
  }
  const first = await fail()
  pictures.retry()
  expect([first, await fail()]).toEqual([isAwaited, isAwaited])
  scope.stop()
})
