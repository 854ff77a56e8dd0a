/** For unit tests: a screen on the stack, loaded and shown, without a browser. */
import { mount, type VueWrapper } from '@vue/test-utils'
import type { Component } from 'vue'
import type { RouteName, Routes } from '@/types'
import { newScreen, screenKey, stack, tell, type Screen } from './screens/pages'

export interface TestScreen {
  wrapper: VueWrapper
  screen: Screen
  /** As when another screen opens above it, or closes again. */
  cover(): void
  uncover(): void
  close(): void
}

export function mountScreen<N extends RouteName>(view: Component, name: N, query?: Routes[N]): TestScreen {
  const screen = newScreen(name, query, view)
  stack.value = [...stack.value, screen]
  const wrapper = mount(view, { global: { provide: { [screenKey as symbol]: screen } } })
  const others = () => stack.value.filter((other) => other !== screen)
  const uncover = () => {
    stack.value = [...others(), screen]
    tell(screen, 'show')
  }
  uncover()
  return {
    wrapper,
    screen,
    uncover,
    cover() {
      stack.value = [...others(), newScreen('index')]
      tell(screen, 'hide')
    },
    close() {
      tell(screen, 'unload')
      stack.value = others()
      wrapper.unmount()
    },
  }
}
