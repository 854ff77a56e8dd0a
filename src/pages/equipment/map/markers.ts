/** What the map draws for each equipment: its tag, and a plain pin until that is there. */
import { computed, type ComputedRef } from 'vue'
import type { MapMarker } from '@/components/map-view/markers'
import { system } from '@/platform/device/system'
import { equipmentTitle } from '@/records/localized-record'
import type { Equipment } from '@/types'
import { isPale, markerColours } from '../marker-colours'
import { calculateMarkerOffsets, positionOf } from './layout'
import { truncateMarkerName, type TagLook } from './tag-picture'
import { tagDrawer, tagKey, useTags } from './tags'

const values = new Map<string, string>()

/** A drawing needs the colour itself. */
function valueOf(colour: string): string {
  const value =
    values.get(colour) ?? getComputedStyle(document.documentElement).getPropertyValue(colour).trim()
  values.set(colour, value)
  return value
}

function lookOf(record: Equipment): TagLook {
  const { ground, text } = markerColours(record.status)
  return {
    name: truncateMarkerName(equipmentTitle(record)),
    isPale: isPale(record.status),
    colour: valueOf(ground),
    text: valueOf(text),
  }
}

const pinSize = 28

const pinOf = (colour: string) => ({ icon: pinPicture(colour), width: pinSize, height: pinSize })

const pinPicture = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 28 28"><path d="M14 27C9 20 5 16 5 11a9 9 0 0 1 18 0c0 5-4 9-9 16z" fill="${colour}" stroke="#fff" stroke-width="2"/><circle cx="14" cy="11" r="3" fill="#fff"/></svg>`,
  )}`

export function useMarkers(
  shown: () => readonly Equipment[],
  chosen: () => string | undefined,
): ComputedRef<MapMarker[]> {
  const looks = computed(() => shown().map(lookOf))
  const tags = useTags(() => looks.value, tagDrawer())
  return computed(() => {
    const positions = calculateMarkerOffsets(shown().map((record) => positionOf(record)!))
    return shown().map((record, index) => {
      const look = looks.value[index]!
      const tag = tags.value.get(tagKey(look))
      const pin = pinOf(look.colour)
      return {
        ...positions[index]!,
        id: record.equipment_id,
        name: equipmentTitle(record),
        isInFront: record.equipment_id === chosen(),
        ...(tag ? { icon: tag.path, width: tag.w, height: tag.h } : pin),
        pin,
        // The name stands on the map once: on the tag, and beside the pin only where there will be none.
        callout:
          tag === null
            ? { color: look.text, background: look.colour, display: system.os === 'ios' ? 'tap' : 'always' }
            : undefined,
      }
    })
  })
}
