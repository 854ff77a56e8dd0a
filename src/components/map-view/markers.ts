/** The markers on the map. Only those that have changed are drawn again. */
import { icon, Marker, type Map as LeafletMap, type MarkerOptions, type Point } from 'leaflet'
import type { Position } from '@/platform/location'
import { toMap } from './tiles'

export interface MapMarker extends Position {
  id: string
  /** What it is called by those who can't see it. */
  name: string
  /** Before all others, such as one that was chosen. */
  isInFront?: boolean
  /** An address for <img>. Its bottom centre stands on the position. */
  icon: string
  /** Pixels. */
  width: number
  height: number
  callout?: { color: string; background: string; display: 'always' | 'tap' }
}

const iconOf = ({ icon: iconUrl, width, height }: MapMarker) =>
  icon({ iconUrl, iconSize: [width, height], iconAnchor: [width / 2, height] })

const isSameIcon = (one: MapMarker, other: MapMarker) =>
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
  const known = new Map<string, { drawn: Marker; shown: MapMarker }>()

  function add(shown: MapMarker): void {
    const drawn = new LightMarker(shown, { icon: iconOf(shown), alt: shown.name })
    drawn.on('click', () => tapped(shown.id)).addTo(map)
    nameIt(drawn, shown)
    place(drawn, shown)
    if (shown.callout) callOut(drawn, shown)
    known.set(shown.id, { drawn, shown })
  }

  function change(drawn: Marker, before: MapMarker, next: MapMarker): void {
    const isMoved = before.latitude !== next.latitude || before.longitude !== next.longitude
    if (isMoved) drawn.setLatLng(toMap(next))
    if (isMoved || before.isInFront !== next.isInFront) place(drawn, next)
    if (!isSameIcon(before, next)) drawn.setIcon(iconOf(next))
    if (before.name !== next.name) nameIt(drawn, next)
    if (before.name !== next.name || before.callout?.background !== next.callout?.background)
      callOut(drawn, next)
  }

  return function draw(markers: readonly MapMarker[]): void {
    const ids = new Set(markers.map(({ id }) => id))
    for (const [id, { drawn }] of known) {
      if (ids.has(id)) continue
      drawn.remove()
      known.delete(id)
    }
    for (const next of markers) {
      const old = known.get(next.id)
      if (!old) add(next)
      else if (old.shown !== next) {
        change(old.drawn, old.shown, next)
        old.shown = next
      }
    }
  }
}
