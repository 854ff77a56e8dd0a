/*
 * Mounts the update dialog in the document, presses its buttons by their text and plays the
 * download by events on the bus. What the dialog answers on the bus is collected in `heard`, which
 * is emptied before each test, and whether it is still open is read from the document itself.
 */
import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import * as bus from '@/platform/bus'
import * as store from '@/platform/storage/store'
import type { UpdatePrompt } from '@/types'
import { ensureTexts, initLocale } from '@/utils/i18n'
import UpdateDialog from './UpdateDialog.vue'

/**
 * The changelog has an empty line between its two entries; the first test expects two list items,
 * so that line must not become a third.
 */
const prompt: UpdatePrompt = {
  versionName: '1.2.0',
  versionCode: 120,
  changelog: 'faster\r\n\r\nsafer',
  apkSize: '',
  publishTime: '',
  isForce: false,
}
const heard: string[] = []
let dialog: VueWrapper

const panel = () => document.querySelector('[role=dialog]')
const buttons = () => [...document.querySelectorAll<HTMLButtonElement>('[role=dialog] footer button')]
/**
 * Matches the whole trimmed text, and throws when no such button is there, so a wrong label fails
 * at once.
 */
const press = async (text: string) => {
  buttons()
    .find((button) => button.textContent?.trim() === text)!
    .click()
  await dialog.vm.$nextTick()
}
const open = (given: Partial<UpdatePrompt> = {}) => {
  dialog = mount(UpdateDialog, { props: { prompt: { ...prompt, ...given } }, attachTo: document.body })
}
const tell = async (...event: Parameters<typeof bus.emit<'app-update:download-error'>>) => {
  bus.emit(...event)
  await dialog.vm.$nextTick()
}

beforeAll(async () => {
  store.set('kalvio_language', 'zh-CN')
  await initLocale()
  await ensureTexts()
})
beforeEach(() => {
  heard.length = 0
  for (const event of ['app-update:confirm', 'app-update:cancel', 'app-update:retry'] as const) {
    bus.on(event, () => heard.push(event))
  }
})
afterEach(() => {
  // The queries search the whole document: a dialog left mounted would be found by the next test.
  dialog.unmount()
  for (const event of ['app-update:confirm', 'app-update:cancel', 'app-update:retry'] as const) bus.off(event)
  vi.useRealTimers()
})

it('can be put off', async () => {
  open()
  expect([...document.querySelectorAll('li')].map((line) => line.textContent)).toEqual(['faster', 'safer'])
  await press('稍后再说')
  expect(heard).toEqual(['app-update:cancel'])
  expect(panel()).toBeNull()
})

it('brings a compulsory prompt back after a failure, and it works again', async () => {
  open({ isForce: true })
  expect(buttons()).toHaveLength(1)
  await press('立即更新')
  // With an empty message the dialog has to show its own text about the network.
  await tell('app-update:download-error', { message: '' })
  expect(panel()!.textContent).toContain('网络异常，请检查后重试')
  await press('关闭')
  await press('立即更新')
  expect(heard).toEqual(['app-update:confirm', 'app-update:confirm'])
  panel()!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  await dialog.vm.$nextTick()
  expect(panel()).not.toBeNull()
})

it('shows the progress and goes when the installer has opened', async () => {
  // Before the dialog is mounted, so that the delay before it closes runs on the faked clock.
  vi.useFakeTimers()
  open()
  // 130 percent is shown as 100; 1536 / 1024 gives 1.5 KB, and 1,048,576 is 1024 * 1024, so 1.0
  // MB.
  bus.emit('app-update:download-progress', { percent: 130, downloaded: 1536, total: 1_048_576 })
  await dialog.vm.$nextTick()
  expect(panel()!.textContent).toContain('100%1.5 KB / 1.0 MB')
  bus.emit('app-update:install-launched')
  await vi.advanceTimersByTimeAsync(500)
  expect(panel()).toBeNull()
})
