/*
 * Drives an update from the feed's answer to the restart, with the network, the files and the
 * device's updater mocked. A test sets the feed's answer, calls checkAppUpdate and finds the offer
 * in prompts; a confirm on the bus then runs the download, whose events land in steps in the order
 * they came. The check has to come first, because an offer registers the listeners for confirm and
 * cancel. Stored prompts outlive a test, so they are cleared before each.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import * as bus from '@/platform/bus'
import * as store from '@/platform/storage/store'
import { shownToast } from '@/platform/messages/toast'
import * as updater from '@/platform/device/updater'
import type { UpdatePrompt } from '@/types'
import { checkAppUpdate } from './app-update'
import { ensureTexts, initLocale } from './i18n'

/**
 * Vitest lifts vi.mock above the imports, so what its factories name is created by vi.hoisted; a
 * plain constant would not be initialised yet.
 */
const request = vi.hoisted(() => vi.fn())
const read = vi.hoisted(() => vi.fn())
vi.mock('@/platform/network/http', () => ({ request }))
vi.mock('@/platform/device/files', () => ({ read, remove: async () => {} }))
/** Stands in for the Android shell. */
vi.mock('@/platform/device/updater', () => ({
  supported: true,
  download: vi.fn(),
  install: vi.fn(),
  restart: vi.fn(),
}))

/** The installed version is 117. */
const latest = { versionCode: 120, versionName: '1.2.0', apkFileName: 'kalvio-1.2.0.apk' }
const feed = (fields: object = {}) => ({ status: 200, body: { latestVersion: { ...latest, ...fields } } })

/** The shortest archive: a file's signature, and the closing directory. */
const wholePackage = Uint8Array.from([0x50, 0x4b, 3, 4, 0x50, 0x4b, 5, 6, ...Array<number>(18).fill(0)])

const prompts: UpdatePrompt[] = []
const steps: unknown[] = []
const hour = 3_600_000

// The toasts are compared with Chinese texts, and translate gives '' for a namespace still on its
// way, so both loads end first.
beforeAll(async () => {
  store.set('kalvio_language', 'zh-CN')
  await initLocale()
  await ensureTexts()
})
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout'] })
  prompts.length = 0
  steps.length = 0
  shownToast.value = null
  // Left in place, these would make wasOffered silence the next test's silent check.
  for (const key of ['last_prompt_ts', 'last_prompt_ver', 'skipped_version'] as const) {
    store.remove(`kalvio_update_${key}`)
  }
  request.mockReset().mockResolvedValue(feed())
  read.mockReset().mockResolvedValue(wholePackage)
  vi.mocked(updater.download).mockReset().mockResolvedValue({ status: 200, file: 'local://1/new.apk' })
  vi.mocked(updater.install).mockReset().mockResolvedValue()
  vi.mocked(updater.restart).mockReset()
  bus.on('app-update:show', (prompt) => prompts.push(prompt))
  bus.on('app-update:download-progress', ({ percent }) => steps.push(percent))
  bus.on('app-update:install-launched', () => steps.push('launched'))
  bus.on('app-update:download-error', ({ message }) => steps.push(message))
})
afterEach(() => {
  for (const event of [
    'app-update:show',
    'app-update:download-progress',
    'app-update:install-launched',
    'app-update:download-error',
  ] as const) {
    bus.off(event)
  }
  vi.useRealTimers()
})

describe('the feed', () => {
  // 117 is refused before forceUpdate is read; '120' in quotes fails the typeof test in readFeed,
  // and '../evil.apk' its pattern for bare names.
  it.each([
    ['a failure of the server', { status: 500, body: {} }, '检查更新失败'],
    ['nothing', { status: 200, body: '' }, '检查更新失败'],
    ['no version', { status: 200, body: {} }, '检查更新失败：返回数据异常'],
    ['a version code in quotes', feed({ versionCode: '120' }), '检查更新失败：返回数据异常'],
    ['a package elsewhere', feed({ apkFileName: '../evil.apk' }), '检查更新失败：返回数据异常'],
    ['the installed version', feed({ versionCode: 117, forceUpdate: true }), '已是最新版本'],
    ['no answer', new Error('offline'), '网络异常，无法检查更新'],
  ])('with %s offers nothing, and says so only when asked', async (_, answer, text) => {
    request.mockImplementation(async () => {
      if (answer instanceof Error) throw answer
      return answer
    })
    await checkAppUpdate()
    expect(shownToast.value).toBeNull()
    await checkAppUpdate({ silent: false })
    expect(shownToast.value?.text).toBe(text)
    expect(prompts).toEqual([])
  })

  // A minimum of 118 exceeds the installed 117, as a number or as a string that parseInt reads;
  // 117 does not. 0 counts as no minimum, and the string 'true' is not the boolean that
  // isCompulsory wants.
  it.each([
    [{ minSupportedVersionCode: 118 }, true],
    [{ minSupportedVersionCode: '118' }, true],
    [{ minSupportedVersionCode: 117 }, false],
    [{ minSupportedVersionCode: 0, forceUpdate: 'true' }, false],
    [{ forceUpdate: true }, true],
  ])('with %o is compulsory: %s', async (fields, isForce) => {
    request.mockResolvedValue(feed(fields))
    await checkAppUpdate()
    expect(prompts).toMatchObject([{ versionCode: 120, versionName: '1.2.0', isForce }])
  })
})

describe('a silent check', () => {
  const promptsAfter = async (hours: number, fields: object = {}) => {
    vi.setSystemTime(Date.now() + hours * hour)
    request.mockResolvedValue(feed(fields))
    prompts.length = 0
    await checkAppUpdate()
    return prompts.length
  }

  // The clock adds up over the calls: at 23 h less than promptGapMs has passed, at 25 h more, as
  // the refused check left the stored time alone. Version 121 differs from the stored 120, so no
  // gap applies.
  it('asks about a version once a day, and about a newer one at once', async () => {
    expect(await promptsAfter(0)).toBe(1)
    expect(await promptsAfter(23)).toBe(0)
    expect(await promptsAfter(2)).toBe(1)
    expect(await promptsAfter(0, { versionCode: 121 })).toBe(1)
  })

  it('leaves alone what was put off, unless it became compulsory or the user asks', async () => {
    await checkAppUpdate()
    bus.emit('app-update:cancel', prompts[0]!)
    expect(await promptsAfter(48)).toBe(0)
    expect(await promptsAfter(0, { forceUpdate: true })).toBe(1)
    await checkAppUpdate({ silent: false })
    expect(prompts).toHaveLength(2)
  })
})

describe('an accepted update', () => {
  const accept = async () => {
    bus.emit('app-update:confirm', prompts[0]!)
    await vi.advanceTimersByTimeAsync(1000)
  }

  it('can be accepted again after a failed download, and restarts the app when it is installed', async () => {
    request.mockResolvedValue(feed({ forceUpdate: true }))
    await checkAppUpdate()
    vi.mocked(updater.download).mockResolvedValueOnce({ status: 404, file: '' })
    await accept()
    expect(steps).toEqual(['下载失败 (HTTP 404)'])
    // Works because the confirm listener stays after its first use and downloading is reset in
    // finally.
    await accept()
    expect(steps.slice(1)).toEqual([100, 'launched'])
    expect(vi.mocked(updater.download).mock.lastCall![0]).toMatch(/\/app\/download\/kalvio-1\.2\.0\.apk$/)
    expect(updater.restart).toHaveBeenCalledOnce()
  })

  it('tells its progress five times a second, and isn’t offered again meanwhile', async () => {
    await checkAppUpdate()
    vi.mocked(updater.download).mockImplementation(async (_url, _name, onProgress) => {
      for (let part = 1; part <= 10; part += 1) {
        await new Promise((resolve) => setTimeout(resolve, 50))
        onProgress(part * 5, 100)
      }
      await checkAppUpdate({ silent: false })
      return { status: 200, file: 'local://1/new.apk' }
    })
    await accept()
    // Reports come every 50 ms and pass at gaps of 200 ms: parts 1, 5 and 9, at 50, 250 and 450
    // ms, give 5, 25 and 45. Part 10 is dropped; 100 follows once the file is read.
    expect(steps).toEqual([5, 25, 45, 100, 'launched'])
    expect(prompts).toHaveLength(1)
  })

  // The first doesn't open as an archive; the second has 20 bytes, fewer than the 22 that the
  // closing directory takes. 100 still comes first, since it is reported before isWholePackage
  // runs.
  it.each([
    ['is no archive', Uint8Array.from([60, 33, 100])],
    ['ends too early', wholePackage.slice(0, 20)],
  ])('is not installed when its package %s', async (_, bytes) => {
    read.mockResolvedValue(bytes)
    await checkAppUpdate()
    await accept()
    expect(steps).toEqual([100, '安装包不完整，请重新下载'])
    expect(updater.install).not.toHaveBeenCalled()
  })
})
