/**
 * Updates by package, which only the Android shell can install. The check asks the feed and offers a newer version;
 * the update dialog and the download talk over the bus.
 */
import * as bus from '@/platform/bus'
import * as files from '@/platform/device/files'
import { request } from '@/platform/network/http'
import { loading } from '@/platform/messages/loading'
import * as store from '@/platform/storage/store'
import { system } from '@/platform/device/system'
import { toast } from '@/platform/messages/toast'
import * as updater from '@/platform/device/updater'
import type { Off, UpdatePrompt } from '@/types'
import { translate } from './i18n'
import { writeLog } from './log'
import { defaultServerAddress } from './session/server-address'

const promptGapMs = 86_400_000
const progressGapMs = 200
const restartDelayMs = 600

/** The folder that holds the feed and the packages. */
const downloads = import.meta.env.VITE_UPDATE_ADDRESS || `${defaultServerAddress}/app/download/`

interface LatestVersion extends Partial<Omit<UpdatePrompt, 'isForce'>> {
  versionCode: number
  minSupportedVersionCode?: number | string
  forceUpdate?: boolean
  apkFileName: string
}

const log = (level: 'log' | 'warn' | 'error', ...parts: unknown[]) =>
  writeLog(level, 'app-update', '[更新]', ...parts)

export const getLocalAppVersion = (): { name: string; code: number } => system.version
export const getAppVersionName = (): string => system.version.name

/** What the feed says, or null when it can't be used. The package is a file of the folder, never an address. */
function readFeed(feed: unknown): LatestVersion | null {
  const latest = (feed as { latestVersion?: Partial<LatestVersion> } | null)?.latestVersion
  if (typeof latest?.versionCode !== 'number') return null
  const bareName = typeof latest.apkFileName === 'string' && /^[\w-][\w.-]*\.apk$/i.test(latest.apkFileName)
  return bareName ? (latest as LatestVersion) : null
}

function isCompulsory(latest: LatestVersion, installed: number): boolean {
  const least = Number.parseInt(String(latest.minSupportedVersionCode), 10)
  return latest.forceUpdate === true || (least > 0 && installed < least)
}

/** Whether a silent check keeps quiet: the user put this version off, or was asked within the last day. */
function wasOffered(versionCode: number): boolean {
  if (store.get('kalvio_update_skipped_version') === versionCode) return true
  const since = Date.now() - (store.get('kalvio_update_last_prompt_ts') ?? 0)
  return store.get('kalvio_update_last_prompt_ver') === versionCode && since < promptGapMs
}

export async function checkAppUpdate({ silent = true }: { silent?: boolean } = {}): Promise<void> {
  const tell = (text: string, options?: Parameters<typeof toast>[1]) => {
    if (!silent) toast(text, options)
  }
  if (!updater.supported) {
    log('log', 'no package updates on this device')
    tell(translate('update.androidOnly'))
    return
  }
  const done = silent ? undefined : loading(translate('update.checking'))
  try {
    const reply = await request({ url: `${downloads}version.json?t=${Date.now()}` })
    done?.()
    if (reply.status !== 200 || !reply.body) {
      log('warn', 'feed answered', reply.status)
      tell(translate('update.checkFailed'))
      return
    }
    const latest = readFeed(reply.body)
    if (!latest) {
      log('warn', 'feed is unreadable')
      tell(translate('update.unreadable'))
      return
    }
    const installed = getLocalAppVersion().code
    if (latest.versionCode <= installed) {
      log('log', 'up to date')
      tell(translate('update.upToDate'), { icon: 'success', duration: 1800 })
      return
    }
    const isForce = isCompulsory(latest, installed)
    // A second offer would hide how far a running download is.
    if (downloading) return
    if (!silent || isForce || !wasOffered(latest.versionCode)) offer(latest, isForce)
  } catch (error) {
    done?.()
    log('error', 'feed did not answer:', error)
    tell(translate('update.checkOffline'))
  }
}

let downloading = false

/** The listeners of the prompt that stands; the next one replaces them. */
let answers: Off[] = []

function offer(latest: LatestVersion, isForce: boolean): void {
  store.set('kalvio_update_last_prompt_ts', Date.now())
  store.set('kalvio_update_last_prompt_ver', latest.versionCode)
  answers.forEach((end) => end())
  const start = () => void downloadAndInstallUpdate(latest)
  answers = [
    // Not once: after a failed download of a compulsory update the prompt stands again and has to work.
    bus.on('app-update:confirm', start),
    bus.on('app-update:retry', start),
    bus.on('app-update:cancel', () => store.set('kalvio_update_skipped_version', latest.versionCode)),
  ]
  bus.emit('app-update:show', {
    versionName: latest.versionName || '',
    versionCode: latest.versionCode,
    changelog: latest.changelog || [],
    apkSize: latest.apkSize || '',
    publishTime: latest.publishTime || '',
    isForce,
  })
}

/** Whether the bytes are a whole package: an archive with its closing directory. The system checks who signed it. */
function isWholePackage(bytes: Uint8Array): boolean {
  const startsAt = (position: number, signature: number[]) =>
    signature.every((byte, index) => bytes[position + index] === byte)
  if (!startsAt(0, [0x50, 0x4b, 0x03, 0x04])) return false
  const shortest = bytes.length - 22
  for (let position = shortest; position >= Math.max(0, shortest - 0xffff); position -= 1) {
    if (startsAt(position, [0x50, 0x4b, 0x05, 0x06])) return true
  }
  return false
}

export async function downloadAndInstallUpdate(latest: LatestVersion): Promise<void> {
  if (downloading) return
  downloading = true
  const url = `${downloads}${encodeURIComponent(latest.apkFileName)}`
  log('log', 'download', url)
  bus.emit('app-update:download-start', { url })
  try {
    if (!updater.supported) {
      bus.emit('app-update:download-error', { message: translate('update.restartFirst') })
      return
    }
    let reportedAt = 0
    const { status, file } = await updater.download(url, latest.apkFileName, (downloaded, total) => {
      if (!total || Date.now() - reportedAt < progressGapMs) return
      reportedAt = Date.now()
      const percent = Math.floor((downloaded * 100) / total)
      bus.emit('app-update:download-progress', { percent, downloaded, total })
    })
    if (status !== 200) throw new Error(translate('update.downloadFailed', { status }))
    const bytes = await files.read(file, 'bytes')
    const size = bytes.length
    bus.emit('app-update:download-progress', { percent: 100, downloaded: size, total: size })
    if (!isWholePackage(bytes)) {
      await files.remove(file)
      throw new Error(translate('update.incomplete'))
    }
    bus.emit('app-update:installing')
    await updater.install(file)
    log('log', 'installer launched')
    bus.emit('app-update:install-launched')
    setTimeout(updater.restart, restartDelayMs)
  } catch (error) {
    log('error', 'update failed:', error)
    bus.emit('app-update:download-error', { message: (error as Error).message, canFallback: true })
  } finally {
    downloading = false
  }
}
