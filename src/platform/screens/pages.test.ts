/*
 * Mounts a one-component screen and checks what `usePage` gives it: the query, delayed actions and
 * the channel to its opener.
 */
import { defineComponent } from 'vue'
import { expect, it, vi } from 'vitest'
import { usePage, type Page } from './pages'
import { mountScreen } from '../test-screen'

function open(id: unknown) {
  let page!: Page<'workorder-detail'>
  const view = defineComponent(() => {
    page = usePage('workorder-detail')
    return () => null
  })
  const test = mountScreen(view, 'workorder-detail', { id: id as string })
  return { page, test }
}

it('hands the query over as texts', () => {
  expect(open(7).page.query).toEqual({ id: '7' })
  expect(open('100% 设备').page.query.id).toBe('100% 设备')
  // A missing value is left out instead of becoming the text "undefined".
  expect(open(undefined).page.query).toEqual({})
})

it('acts later only while the screen is on top', () => {
  vi.useFakeTimers()
  const { page, test } = open('1')
  const act = vi.fn()
  page.later(100, () => act('on top'))
  vi.advanceTimersByTime(100)
  // This timer runs out while the screen is covered, so its action is dropped and not made up for
  // after `uncover`.
  page.later(100, () => act('covered'))
  test.cover()
  vi.advanceTimersByTime(100)
  test.uncover()
  // The second pair of brackets calls the returned stop function at once.
  page.later(100, () => act('stopped'))()
  page.later(100, () => act('closed'))
  test.close()
  vi.advanceTimersByTime(100)
  expect(act.mock.calls).toEqual([['on top']])
})

it('carries messages between a screen and its opener', () => {
  const { page, test } = open('1')
  const heard: unknown[] = []
  page.opener.on('setLocations', (data) => heard.push(data))
  // Each end hears only what the other one emits.
  test.screen.opened.on('selectLocation', (data) => heard.push(data))
  test.screen.opened.emit('setLocations', 1)
  test.screen.opened.emit('setLocations', 2)
  page.opener.emit('selectLocation', 'a')
  expect(heard).toEqual([1, 2, 'a'])
})
