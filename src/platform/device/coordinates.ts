/**
 * Satellites and most of the world give WGS-84; maps of China are drawn in GCJ-02, which lies up to some hundred
 * metres beside it. Outside China the two are equal.
 */
export interface Position {
  latitude: number
  longitude: number
}

export type CoordinateSystem = 'gcj02' | 'wgs84'

const axis = 6378245
const flatness = 0.006693421622965943

const isInChina = ({ latitude, longitude }: Position) =>
  longitude >= 72.004 && longitude <= 137.8347 && latitude >= 0.8293 && latitude <= 55.8271

const wave = (value: number, ...parts: [amplitude: number, period: number][]) =>
  parts.reduce((sum, [amplitude, period]) => sum + amplitude * Math.sin((value / period) * Math.PI), 0) *
  (2 / 3)

function shiftAt({ latitude, longitude }: Position): Position {
  const x = longitude - 105
  const y = latitude - 35
  const common = wave(x, [20, 1 / 6], [20, 1 / 2])
  const root = Math.sqrt(Math.abs(x))
  const north =
    -100 +
    2 * x +
    3 * y +
    0.2 * y * y +
    0.1 * x * y +
    0.2 * root +
    common +
    wave(y, [20, 1], [40, 3], [160, 12], [320, 30])
  const east =
    300 +
    x +
    2 * y +
    0.1 * x * x +
    0.1 * x * y +
    0.1 * root +
    common +
    wave(x, [20, 1], [40, 3], [150, 12], [300, 30])
  const radians = (latitude / 180) * Math.PI
  const curve = 1 - flatness * Math.sin(radians) ** 2
  return {
    latitude: (north * 180) / (((axis * (1 - flatness)) / curve ** 1.5) * Math.PI),
    longitude: (east * 180) / ((axis / Math.sqrt(curve)) * Math.cos(radians) * Math.PI),
  }
}

export function toGcj02(position: Position): Position {
  if (!isInChina(position)) return { latitude: position.latitude, longitude: position.longitude }
  const shift = shiftAt(position)
  return {
    latitude: position.latitude + shift.latitude,
    longitude: position.longitude + shift.longitude,
  }
}

/** There is no formula back: a few corrections bring it within centimetres. */
export function toWgs84(position: Position): Position {
  let guess: Position = { latitude: position.latitude, longitude: position.longitude }
  for (let step = 0; step < 4; step++) {
    const reached = toGcj02(guess)
    guess = {
      latitude: guess.latitude + position.latitude - reached.latitude,
      longitude: guess.longitude + position.longitude - reached.longitude,
    }
  }
  return guess
}
