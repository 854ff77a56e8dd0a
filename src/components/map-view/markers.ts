/** The markers on the map. Only those that have changed are drawn again. */
import { icon, Marker, type Map as LeafletMap, type MarkerOptions, type Point } from 'leaflet'
import type { Position } from '@/platform/device/location'
import { withRoom } from './crowd'
import { toMap } from './tiles'

/** Its bottom centre stands on the position. */
interface MarkerPicture {
  /** An address for <img>. */
  icon: string
  /** Pixels. */
  width: number
  height: number
}

export interface MapMarker extends Position, MarkerPicture {
  id: string
  /** What it is called by those who can't see it. */
  name: string
  /** Before all others, such as one that was chosen. */
  isInFront?: boolean
  /** Drawn in its place where it would lie on another marker. */
  pin?: MarkerPicture
  callout?: { color: string; background: string; display: 'always' | 'tap' }
}

const iconOf = ({ icon: iconUrl, width, height }: MarkerPicture) =>
  icon({ iconUrl, iconSize: [width, height], iconAnchor: [width / 2, height] })

const isSamePicture = (one: MarkerPicture, other: MarkerPicture) =>
  one.icon === other.icon && one.width === other.width && one.height === other.height

/**
 * With each step of a zoom the library sorts its markers anew and gives each a layer of the graphics memory. Hundreds of
 * them are too much for a phone.
 */
class LightMarker extends Marker {
  constructor(shown: MapMarker, options: MarkerOptions) {
    super(toMap(shown), options)
  }
  protected _setPos({ x, y }: Point): void {
    const element = this.getElement()
    if (element) element.style.transform = `translate(${x}px, ${y}px)`
  }
  protected _updateZIndex(): void {}
}

/** One further south stands in front. */
function place(drawn: Marker, { isInFront }: MapMarker): void {
  const south = isInFront ? 180 : 90 - drawn.getLatLng().lat
  const element = drawn.getElement()
  if (element) element.style.zIndex = `${Math.round(south * 1e5)}`
}

function nameIt(drawn: Marker, { name }: MapMarker): void {
  const image = drawn.getElement()
  image?.setAttribute('alt', name)
  image?.setAttribute('aria-label', name)
}

function callOut(drawn: Marker, { name, height, callout }: MapMarker): void {
  drawn.unbindTooltip()
  if (!callout || !name) return
  const label = document.createElement('span')
  label.textContent = name
  label.style.cssText = `color:${callout.color};background:${callout.background}`
  drawn.bindTooltip(label, {
    permanent: callout.display === 'always',
    direction: 'top',
    offset: [0, -height],
    className: 'map-callout',
  })
}

export function drawMarkers(map: LeafletMap, tapped: (id: string) => void) {
  const onMap = new Map<string, { drawn: Marker; shown: MapMarker; picture: MarkerPicture }>()

  function add(shown: MapMarker): void {
    const drawn = new LightMarker(shown, { icon: iconOf(shown), alt: shown.name })
    drawn.on('click', () => tapped(shown.id)).addTo(map)
    nameIt(drawn, shown)
    place(drawn, shown)
    if (shown.callout) callOut(drawn, shown)
    onMap.set(shown.id, { drawn, shown, picture: shown })
  }

  function change(drawn: Marker, before: MapMarker, next: MapMarker): void {
    const isMoved = before.latitude !== next.latitude || before.longitude !== next.longitude
    if (isMoved) drawn.setLatLng(toMap(next))
    if (isMoved || before.isInFront !== next.isInFront) place(drawn, next)
    if (before.name !== next.name) nameIt(drawn, next)
    if (before.name !== next.name || before.callout?.background !== next.callout?.background)
      callOut(drawn, next)
  }

  /** The nearer one looks, the more of them have room for all that they say. */
  function makeRoom(): void {
    const all = [...onMap.values()]
    const roomy = withRoom(
      all.map(({ drawn, shown }) => {
        const { x, y } = map.project(drawn.getLatLng())
        return { ...shown, x, y }
      }),
    )
    for (const [index, marker] of all.entries()) {
      const { drawn, shown, picture } = marker
      const next = roomy[index] ? shown : (shown.pin ?? shown)
      if (!isSamePicture(picture, next)) drawn.setIcon(iconOf(next))
      marker.picture = next
    }
  }
  map.on('zoomend', makeRoom)

  return function draw(markers: readonly MapMarker[]): void {
    const ids = new Set(markers.map(({ id }) => id))
    for (const [id, { drawn }] of onMap) {
      if (ids.has(id)) continue
      drawn.remove()
      onMap.delete(id)
    }
    for (const next of markers) {
      const old = onMap.get(next.id)
      if (!old) add(next)
      else if (old.shown !== next) {
        change(old.drawn, old.shown, next)
        old.shown = next
      }
    }
    makeRoom()
  }
}
