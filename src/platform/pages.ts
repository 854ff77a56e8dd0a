/** The stack of live screens. */
import type { Off, PlainRoute, RouteName, Routes } from '@/types'
import { failure } from './failures'

export type QueryOf<N extends RouteName> = N extends PlainRoute ? [query?: Routes[N]] : [query: Routes[N]]

/** Messages between a screen and the one that it opened. */
export interface Channel {
  emit(event: string, data?: unknown): void
  on<T = unknown>(event: string, listener: (data: T) => void): Off
}

export interface Page<N extends RouteName = RouteName> {
  query: Routes[N]
  /** Also the first time, and at each return from a screen above or from the background. */
  onShow(listener: () => void): void
  onHide(listener: () => void): void
  onUnload(listener: () => void): void
  isTop(): boolean
  /** Runs `action` after the time, unless the screen is closed or covered by then. */
  later(milliseconds: number, action: () => void): Off
  opener: Channel
}

/** Resolves when the new screen is loaded, shown and drawn; rejects, the stack unchanged, when it can't open. */
export function push<N extends RouteName>(_name: N, ..._query: QueryOf<N>): Promise<Channel> {
  return Promise.reject(failure('unsupported'))
}

export function redirect<N extends RouteName>(_name: N, ..._query: QueryOf<N>): Promise<void> {
  return Promise.reject(failure('unsupported'))
}

export function replaceAll<N extends RouteName>(_name: N, ..._query: QueryOf<N>): Promise<void> {
  return Promise.reject(failure('unsupported'))
}

/** Rejects when there is no screen below. */
export function back(): Promise<void> {
  return Promise.reject(failure('unsupported'))
}

export function top(): RouteName | '' {
  return ''
}

export function depth(): number {
  return 0
}

/** "/pages/x/x", as it is stored and compared. */
export function routePath(name: string): string {
  return `/pages/${name}/${name}`
}

/** The screen that the calling component belongs to. */
export function usePage<N extends RouteName>(_name: N): Page<N> {
  throw failure('unsupported')
}
