/** Where the device is. Coordinates are GCJ-02 everywhere in the app. */
import { failure } from './failures'

export interface Position {
  latitude: number
  longitude: number
}

export interface Fix extends Position {
  /** Metres. */
  accuracy: number
}

export const supported: boolean = typeof navigator !== 'undefined' && 'geolocation' in navigator

/** `accurate` waits up to 3 s for the best fix; both give up after 10 s. */
export function fix(_options: { accurate?: boolean } = {}): Promise<Fix> {
  return Promise.reject(failure('unsupported'))
}

/** Opens the place in a map application. */
export function openMap(_place: Position & { name: string; zoom?: number }): void {}
