/** Whether the app is in front, and the link that opened it. */
import type { Off } from '@/types'

export function onShow(_listener: () => void): Off {
  return () => {}
}

export function onHide(_listener: () => void): Off {
  return () => {}
}

export function inForeground(): boolean {
  return true
}

/** The raw link that the app was opened with, or ''. */
export function launchArgument(): string {
  return ''
}

/** A link that arrives while the app runs. */
export function onLaunchArgument(_listener: (raw: string) => void): Off {
  return () => {}
}
