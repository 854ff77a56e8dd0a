/** Where the pictures of the map come from: a setting of the build, together with its coordinate system. */
import { tileLayer, type Map as LeafletMap } from 'leaflet'
import { toWgs84, type Position } from '@/platform/device/coordinates'
import { system } from '@/platform/device/system'
import type { Off } from '@/types'
import { zooms } from './view'

const tiles = {
  address: import.meta.env.VITE_MAP_TILES || 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
  credit: import.meta.env.VITE_MAP_TILES_CREDIT || '© OpenStreetMap contributors',
}

const isGcj02 = import.meta.env.VITE_MAP_TILES_SYSTEM === 'gcj02'

export function toMap(position: Position): [latitude: number, longitude: number] {
  const { latitude, longitude } = isGcj02 ? position : toWgs84(position)
  return [latitude, longitude]
}

/** After so long without a single picture there is none. */
const late = 5000

/** Draws the ground below the markers, and tells whether any of it has come. */
export function showTiles(map: LeafletMap, tell: (isFound: boolean) => void): Off {
  const layer = tileLayer(tiles.address, {
    attribution: tiles.credit,
    maxZoom: zooms.most,
    // While two fingers zoom, the pictures that are there have to do.
    updateWhenZooming: false,
  })
  let found = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const ended = () => {
    clearTimeout(timer)
    if (!found) tell(false)
  }
  layer
    .on('loading', () => {
      found = 0
      clearTimeout(timer)
      timer = setTimeout(ended, late)
    })
    .on('tileload', () => {
      if (!found++) tell(true)
    })
    .on('load', ended)
    .addTo(map)
  const stopListening = system.onNetwork((online) => online && layer.redraw())
  return () => {
    clearTimeout(timer)
    stopListening()
  }
}
