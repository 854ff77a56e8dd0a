/*
 * Checks which main tab a screen's path lights and when a switch of tabs replaces the screens. The
 * screen stack is mocked, and `showing` sets its top and depth; the stored tab isn't mocked, so
 * its key is removed before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { failure } from '@/platform/failures'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { shownToast } from '@/platform/messages/toast'
import * as tabs from './main-tab'

vi.mock('@/platform/screens/pages', async (original) => ({
  ...(await original<object>()),
  top: vi.fn(),
  depth: vi.fn(),
  push: vi.fn(async () => {}),
  replaceAll: vi.fn(async () => {}),
}))

const showing = (top: string, depth: number) => {
  vi.mocked(pages.top).mockReturnValue(top as 'index')
  vi.mocked(pages.depth).mockReturnValue(depth)
}

beforeEach(() => {
  vi.clearAllMocks()
  store.remove('kalvio_main_tab_source')
})

// `dispatch` has no owner and falls back to home. An empty path is stored as `__none__`, which
// reads back as '' where a missing value would give the fallback.
it.each([
  ['/pages/approval-detail/approval-detail', '/pages/approval/approval'],
  ['/pages/inspection/inspection', '/pages/workorders/workorders'],
  ['/pages/dispatch/dispatch', '/pages/index/index'],
  ['/pages/inspection-create/inspection-create', '/pages/index/index'],
  ['', ''],
])('a screen behind %j lights %j', (path, source) => {
  expect(tabs.setMainTabSource(path)).toBe(source)
  expect(tabs.getMainTabSource('', true)).toBe(source)
})

it('replaces all screens by the tab, unless it is the only one', () => {
  expect(tabs.getMainTabSource()).toBe('/pages/index/index')
  showing('approval', 1)
  expect(tabs.switchToMainTab('/pages/approval/approval')).toBe(false)
  showing('approval', 2)
  expect(tabs.switchToMainTab('/pages/approval/approval')).toBe(true)
  expect(pages.replaceAll).toHaveBeenCalledExactlyOnceWith('approval')
})

it('says when the screen of a tab can not be fetched, and leaves the light where it was', async () => {
  showing('calendar', 2)
  tabs.setMainTabSource('/pages/index/index')
  vi.mocked(pages.replaceAll).mockRejectedValueOnce(failure('network'))
  // The switch lights the workbench at once. When the replacing rejects, the handler shows the
  // toast and then puts back the tab read before, here home.
  tabs.switchToMainTab('/pages/workbench/workbench')
  await vi.waitFor(() => expect(shownToast.value?.text).toBe(failure('network').message))
  expect(tabs.getMainTabSource()).toBe('/pages/index/index')
})
