/** Where the device is. Coordinates are GCJ-02 everywhere in the app. */
import { toGcj02, toWgs84, type CoordinateSystem, type Position } from './coordinates'
import { failure } from '../failures'
import { system } from './system'

export type { Position } from './coordinates'

interface Fix extends Position {
  /** Metres. */
  accuracy: number
}

const giveUpAfter = 10_000
const improveFor = 3000
/** Better than this no phone gets: no need to wait on. */
const goodEnough = 10

/** On an insecure page browsers refuse every fix, whatever the user allows. */
export const supported: boolean = globalThis.isSecureContext !== false && 'geolocation' in navigator

/** `accurate` waits up to 3 s after the first fix for a better one. Both give up after 10 s without any. */
export function fix({ accurate = false } = {}): Promise<Fix> {
  if (!supported) return Promise.reject(failure('unsupported'))
  return new Promise((resolve, reject) => {
    let best: GeolocationCoordinates | undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    const finish = () => {
      clearTimeout(timer)
      navigator.geolocation.clearWatch(watch)
      if (best) resolve({ ...toGcj02(best), accuracy: best.accuracy })
    }
    // The browser's own time-out: it stands still while the user is asked for permission.
    const watch = navigator.geolocation.watchPosition(
      ({ coords }) => {
        if (!best || coords.accuracy < best.accuracy) best = coords
        if (!accurate || best.accuracy <= goodEnough) finish()
        else timer ??= setTimeout(finish, improveFor)
      },
      (error) => {
        if (!best) reject(failure(kindOf(error), error))
        finish()
      },
      { enableHighAccuracy: accurate, timeout: giveUpAfter, maximumAge: accurate ? 0 : 60_000 },
    )
  })
}

const kindOf = ({ code }: GeolocationPositionError) =>
  code === 1 ? 'denied' : code === 3 ? 'timeout' : 'unavailable'

const mapLink =
  import.meta.env.VITE_MAP_LINK ||
  'https://www.openstreetmap.org/?mlat={latitude}&mlon={longitude}#map={zoom}/{latitude}/{longitude}'
const mapLinkSystem: CoordinateSystem = import.meta.env.VITE_MAP_LINK_SYSTEM === 'gcj02' ? 'gcj02' : 'wgs84'

/** A street with its houses. */
const zoom = 18

/** Opens the place in a map application. */
export function openMap({ name, ...place }: Position & { name: string }): void {
  if (system.os === 'android') {
    const { latitude, longitude } = toWgs84(place)
    location.href = `geo:${latitude},${longitude}?z=${zoom}&q=${latitude},${longitude}(${encodeURIComponent(name)})`
    return
  }
  const { latitude, longitude } = mapLinkSystem === 'gcj02' ? place : toWgs84(place)
  const values: Record<string, string | number> = {
    latitude,
    longitude,
    zoom,
    name: encodeURIComponent(name),
  }
  system.openOutside(mapLink.replace(/\{(\w+)\}/g, (whole, key: string) => String(values[key] ?? whole)))
}
