import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { request } from '@/platform/http'
import { storeServerAddress } from '@/utils/session/server-address'
import { usePictures } from './pictures'

vi.mock('@/platform/http', async (original) => ({ ...(await original<object>()), request: vi.fn() }))

// What the server answers when it is asked for the picture; null is no answer.
it.each([
  ['http://own:8000/missing.png', 404, [false, false]],
  ['http://own:8000/cannot-be-drawn.heic', 200, [true, false]],
  ['http://own:8000/for-members.png', 401, [true, false]],
  ['http://own:8000/lost.png', null, [true, true]],
  ['http://own:8000/busy.png', 503, [true, true]],
  ['https://else/gone.png', null, [true, false]],
])('is %s waited for, first and when it fails again', async (src, status, expected) => {
  storeServerAddress('http://own:8000')
  vi.mocked(request).mockImplementation(async () => {
    if (!status) throw new Error('no answer')
    return { status, headers: {}, body: '' } as never
  })
  const scope = effectScope()
  const pictures = scope.run(usePictures)!
  const picture = Object.assign(new Image(), { src })
  pictures.follow([picture])
  const fail = async () => {
    pictures.settle({ type: 'error', target: picture } as unknown as Event)
    await flushPromises()
    return pictures.failed.value
  }
  const first = await fail()
  pictures.retry()
  expect([first, await fail()]).toEqual(expected)
  scope.stop()
})
