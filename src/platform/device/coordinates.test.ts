/*
 * Converts known places to GCJ-02 and back; Sydney lies outside China and must not move.
 */
import { expect, it } from 'vitest'
import { toGcj02, toWgs84 } from './coordinates'

it.each([
  ['Shanghai', 31.1774276, 121.5272106, 31.175304, 121.5315419],
  ['Shenzhen', 22.543847, 113.912316, 22.5407961, 113.9171765],
  ['Beijing', 39.911954, 116.377817, 39.9133455, 116.3840472],
  ['Sydney', -33.8688, 151.2093, -33.8688, 151.2093],
])('converts %s there and back', (_place, latitude, longitude, mapLatitude, mapLongitude) => {
  const converted = toGcj02({ latitude, longitude })
  // Five digits allow an error of 0.000005 degrees, about half a metre; the way back is held to a
  // tenth of that.
  expect(converted.latitude).toBeCloseTo(mapLatitude, 5)
  expect(converted.longitude).toBeCloseTo(mapLongitude, 5)
  const back = toWgs84(converted)
  expect(back.latitude).toBeCloseTo(latitude, 6)
  expect(back.longitude).toBeCloseTo(longitude, 6)
})
