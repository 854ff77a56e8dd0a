import { defineComponent, h, nextTick, ref } from 'vue'
import { expect, it, vi } from 'vitest'
import { mountScreen } from '@/platform/test-screen'
import { useReload } from './reload'

it('reads on each return to the screen, also what a part reads that came late', async () => {
  const renew = vi.fn()
  const part = (name: string) =>
    defineComponent(() => {
      useReload({ load: vi.fn(), renew: () => renew(name) }, { onReturn: true })
      return () => null
    })
  const [early, late] = [part('early'), part('late')]
  const isLoaded = ref(false)
  const screen = mountScreen(
    defineComponent(() => () => [h(early), isLoaded.value ? h(late) : null]),
    'index',
  )
  isLoaded.value = true
  await nextTick()
  expect(renew).not.toHaveBeenCalled()
  screen.cover()
  screen.uncover()
  expect(renew.mock.calls).toEqual([['early'], ['late']])
  screen.close()
})
