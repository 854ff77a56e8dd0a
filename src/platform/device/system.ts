/** The device and the installed app. */
import type { Off } from '@/types'

const agent = navigator.userAgent
/** An iPad calls itself a Mac; only the touch points tell them apart. */
const isApple = /iPhone|iPad|iPod/.test(agent) || (/Macintosh/.test(agent) && navigator.maxTouchPoints > 1)

export type SystemName = 'android' | 'ios' | 'other'

export const system = {
  os: (/Android/.test(agent) ? 'android' : isApple ? 'ios' : 'other') as SystemName,
  version: { name: '1.1.7', code: 117 },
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
  /** Only "no connection" is offline; an unknown network counts as online. */
  online: (): boolean => navigator.onLine !== false,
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
  /** Tells when the keyboard comes up and goes. It takes its part of the window, as a second app beside this one does. */
  onKeyboard(listener: (isUp: boolean) => void): Off {
    let [width, height] = [innerWidth, innerHeight]
    const measure = () => {
      if (innerWidth !== width || innerHeight > height) [width, height] = [innerWidth, innerHeight]
      const isWriting = Boolean(document.activeElement?.matches('input, textarea'))
      listener(isWriting && innerHeight < 0.78 * height)
    }
    // The tap that ends the writing has to hit what was there.
    const measureLater = () => void setTimeout(measure, 300)
    addEventListener('resize', measure)
    addEventListener('focusout', measureLater)
    return () => {
      removeEventListener('resize', measure)
      removeEventListener('focusout', measureLater)
    }
  },
  /** Layout units in pixels, by the same rule as the style sheets. */
  px(units: number): number {
    const width = innerWidth
    const isFixed = width > 640 || (width > 480 && innerHeight <= 480)
    return units === 750 ? width : (units * (isFixed ? 375 : width)) / 750
  },
  /** http and https only. */
  openOutside(address: string): void {
    if (/^https?:\/\//i.test(address)) open(address, '_blank', 'noopener')
  },
}
