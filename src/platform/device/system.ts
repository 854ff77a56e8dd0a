/** The device and the installed app. */
import type { Off } from '@/types'
import { version, versionCode } from '../../../package.json'

const agent = navigator.userAgent
/** An iPad calls itself a Mac; only the touch points tell them apart. */
const isApple = /iPhone|iPad|iPod/.test(agent) || (/Macintosh/.test(agent) && navigator.maxTouchPoints > 1)

/** When the server answered last, in ms. */
let answeredAt = 0
addEventListener('offline', () => (answeredAt = 0))

type SystemName = 'android' | 'ios' | 'other'

export const system = {
  os: (/Android/.test(agent) ? 'android' : isApple ? 'ios' : 'other') as SystemName,
  version: { name: version, code: versionCode },
  get language(): string {
    return navigator.language ?? ''
  },
  /** The language of the texts on the screen. Chinese and Japanese write the same characters differently. */
  showLanguage(code: string): void {
    document.documentElement.lang = code
  },
  showTitle(title: string): void {
    document.title = title
  },
  /**
   * Chromium tells the style sheets how large the user wants texts to be. An iPhone only has a font of that size, which
   * is 17 px high unless it was changed.
   */
  followTextSize(): void {
    if (!isApple || !CSS.supports('font', '-apple-system-body')) return
    const measure = () => {
      const probe = document.createElement('span')
      probe.style.font = '-apple-system-body'
      document.body.append(probe)
      const size = parseFloat(getComputedStyle(probe).fontSize) / 17
      probe.remove()
      document.documentElement.style.setProperty('--device-text-scale', String(size || 1))
    }
    measure()
    document.addEventListener('visibilitychange', () => !document.hidden && measure())
  },
  /** For work that nobody waits for. */
  whenIdle(work: () => void): void {
    if (typeof requestIdleCallback === 'function') requestIdleCallback(work, { timeout: 5000 })
    else setTimeout(work, 1000)
  },
  /** Where the page came from. */
  pageHost: (): string => location.hostname,
  /**
   * Only "no connection" is offline; an unknown network counts as online. iPhones say so for a while after they wake up
   * or join a network: an answer of a moment ago knows better.
   */
  online: (): boolean => navigator.onLine !== false || Math.abs(Date.now() - answeredAt) < 20_000,
  noteAnswer(): void {
    answeredAt = Date.now()
  },
  onNetwork(listener: (online: boolean) => void): Off {
    const on = () => listener(true)
    const off = () => listener(false)
    addEventListener('online', on)
    addEventListener('offline', off)
    return () => {
      removeEventListener('online', on)
      removeEventListener('offline', off)
    }
  },
  /** http and https only. */
  openOutside(address: string): void {
    if (/^https?:\/\//i.test(address)) open(address, '_blank', 'noopener')
  },
}
