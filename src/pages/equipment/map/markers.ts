/** What the map draws for each equipment: its tag, and a plain pin until that is there. */
import { computed, type ComputedRef } from 'vue'
import { inSight } from '@/components/map-view/crowd'
import type { MapMarker } from '@/components/map-view/markers'
import type { Sight } from '@/components/map-view/view'
import { system } from '@/platform/device/system'
import { equipmentTitle } from '@/records/localized-record'
import type { Equipment } from '@/types'
import { isPale, markerColours } from '../marker-colours'
import { calculateMarkerOffsets, fewMachines, positionOf } from './layout'
import { truncateMarkerName, type TagLook } from './tag-picture'
import { tagDrawer, tagKey, useTags } from './tags'

/**
 * Resolved colours by the name of their custom property, shared by the whole module: a name is
 * read from the document once, and its value then stays.
 */
const values = new Map<string, string>()

/** A drawing needs the colour itself. */
function valueOf(colour: string): string {
  // The value of a custom property can come with a space before it; untrimmed, darkenColor would
  // not recognise it as #rrggbb and would leave it undarkened.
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

/**
 * The # of a colour would begin a fragment and cut the picture off, hence the encoding.
 */
const pinPicture = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 28 28"><path d="M14 27C9 20 5 16 5 11a9 9 0 0 1 18 0c0 5-4 9-9 16z" fill="${colour}" stroke="#fff" stroke-width="2"/><circle cx="14" cy="11" r="3" fill="#fff"/></svg>`,
  )}`

/**
 * The steps are computed one from another, so a moved map picks other records without placing them
 * all anew.
 */
export function useMarkers(
  shown: () => readonly Equipment[],
  chosen: () => string | undefined,
  sight: () => Sight | undefined,
): ComputedRef<MapMarker[]> {
  // Every shown record must have a position. Offsets are worked out over all of them, not just
  // those in sight, so a marker keeps its place while the map moves.
  const placed = computed(() => {
    const positions = calculateMarkerOffsets(shown().map((record) => positionOf(record)!))
    return shown().map((record, index) => ({ ...positions[index]!, id: record.equipment_id, record }))
  })
  /** Thousands at once would hold a phone up for seconds. */
  const drawn = computed(() => {
    const all = placed.value
    if (all.length <= fewMachines) return all
    const seen = sight()
    // Until the map tells its sight, a crowd is reduced to the chosen record; that one stays even
    // when it is out of sight.
    const isSeen = seen ? inSight(all, seen) : []
    return all.filter(({ id }, index) => isSeen[index] || id === chosen())
  })
  const looks = computed(() => drawn.value.map(({ record }) => lookOf(record)))
  const tags = useTags(() => looks.value, tagDrawer())
  return computed(() =>
    drawn.value.map(({ record, id, latitude, longitude }, index) => {
      const look = looks.value[index]!
      // Undefined while the tag is still to be drawn, null when drawing failed: both show the pin,
      // but only null brings the callout.
      const tag = tags.value.get(tagKey(look))
      const pin = pinOf(look.colour)
      return {
        id,
        latitude,
        longitude,
        name: equipmentTitle(record),
        isInFront: id === chosen(),
        ...(tag ? { icon: tag.path, width: tag.w, height: tag.h } : pin),
        pin,
        // The name stands on the map once: on the tag, and beside the pin only where there will be none.
        callout:
          tag === null
            ? { color: look.text, background: look.colour, display: system.os === 'ios' ? 'tap' : 'always' }
            : undefined,
      }
    }),
  )
}
