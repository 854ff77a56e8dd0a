/*
 * Tests the equipment map from the pure helpers for positions, names and colours up to the
 * composables for tags, markers and the map itself. Server and phone position are mocked, while
 * layout, filtering and the choice of what the map shows run for real. Composables run in an
 * effect scope made anew for each test, and the map tests drive them as a screen would: change
 * filters, load, then read target, selection and rows.
 */
import { flushPromises } from '@vue/test-utils'
import { computed, effectScope, reactive, ref, shallowRef, type EffectScope } from 'vue'
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import type { Sight } from '@/components/map-view/view'
import type { Position } from '@/platform/device/location'
import { failure } from '@/platform/failures'
import * as location from '@/platform/device/location'
import { shownToast } from '@/platform/messages/toast'
import type { Equipment } from '@/types'
import * as api from '@/utils/api'
import type { EquipmentScreen } from '../view'
import { calculateMarkerOffsets, positionOf } from './layout'
import { useEquipmentMap } from './map'
import { useMarkers } from './markers'
import { darkenColor, tagSize, truncateMarkerName, type TagLook } from './tag-picture'
import { useTags } from './tags'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), getGISEquipments: vi.fn() }))
vi.mock('@/utils/offline/copies', () => ({ keepReply: vi.fn(), keptReply: vi.fn() }))
// The whole module is replaced, so `fix` gives undefined until a test says where the phone is.
vi.mock('@/platform/device/location', () => ({ fix: vi.fn() }))

describe('the layout', () => {
  const at = (latitude: number, longitude: number) => ({ latitude, longitude })

  it('spreads what stands at one point around the first', () => {
    // Three of the four share a point. The first stays; the second gets the angle 2π · 1 / 2 = π
    // and lands 0.0002 to the west, the third gets 2π and lands as far to the east. The lone one
    // at 2, 2 keeps its position and its index.
    const [first, alone, second, third] = calculateMarkerOffsets([at(1, 1), at(2, 2), at(1, 1), at(1, 1)])
    expect([first, alone]).toEqual([at(1, 1), at(2, 2)])
    expect(second!.longitude).toBeCloseTo(0.9998, 6)
    expect(third!.longitude).toBeCloseTo(1.0002, 6)
    // The ninth has number 8, where a wider ring begins: 0.0002 · (1 + 0.5 · 1) = 0.0003, at the
    // angle 2π.
    const ninth = calculateMarkerOffsets(Array.from({ length: 9 }, () => at(1, 1))).at(-1)!
    expect(ninth.longitude).toBeCloseTo(1.0003, 6)
  })

  // Text from the server counts as a number. A missing coordinate becomes NaN and null becomes 0;
  // both mean no position, as does an entered 0.
  test.each([
    [{ gps_latitude: '31.2', gps_longitude: 121 }, at(31.2, 121)],
    [{ gps_latitude: 0, gps_longitude: 121 }, null],
    [{ gps_latitude: null }, null],
  ])('%o stands at %o', (fields, position) =>
    expect(positionOf({ equipment_id: 'E', ...fields })).toEqual(position),
  )
})

describe('a tag', () => {
  // Thirteen characters are cut to twelve and an ellipsis. A number at the end, such as QD-01,
  // outlives the cut, since it tells machines of the same kind apart.
  test.each([
    ['1234567890123', '123456789012…'],
    ['Bridge crane QD-01', 'Bridge… QD-01'],
    ['Bridge crane on the east side', 'Bridge crane…'],
    [' 吊车 ', '吊车'],
    [' ', ''],
  ])('for %j says %j', (name, shown) => expect(truncateMarkerName(name)).toBe(shown))

  // A tag without words still has a width of 80.
  test.each([
    [0, { tag: 80, width: 57, height: 66 }],
    [300, { tag: 300, width: 178, height: 66 }],
  ])('with words %s wide is %o', (text, size) => expect(tagSize(text)).toEqual(size))

  // A tenth off each channel: 0x52 is 82, 82 · 0.9 = 73.8, rounded 74, which is 0x4a. The # may be
  // missing, and a colour that isn't hexadecimal comes back as it was.
  test.each([
    ['#52c41a', 0.1, '#4ab017'],
    ['52C41A', undefined, '#43a115'],
    ['red', 0.5, 'red'],
  ])('darkens %s by %s to %s', (colour, by, darker) => expect(darkenColor(colour, by)).toBe(darker))
})

let scope: EffectScope
beforeEach(() => {
  // Answers set with `mockResolvedValue` would otherwise last into the next test, and `shownToast`
  // is shared by the whole module as well.
  vi.resetAllMocks()
  scope = effectScope()
  shownToast.value = null
})
// Ends the watchers and computed values that the test started outside of any component.
afterEach(() => scope.stop())

it('draws all tags in passes, each look once, and tries a failed one again for the next list', async () => {
  vi.useFakeTimers()
  const look = (name: number): TagLook => ({ name: `${name}`, isPale: false, colour: '#fff', text: '#000' })
  // 300 objects but only 150 different looks: 0 and 150 are equal in content, not in identity, so
  // drawing each once means comparing what is in them.
  const looks = shallowRef(Array.from({ length: 300 }, (_, index) => look(index % 150)))
  const draw = vi.fn(({ name }: TagLook) => ({ path: name, w: 1, h: 1 }))
  // Only the first drawing fails. It must not stop the other 149.
  draw.mockImplementationOnce(() => {
    throw new Error('no memory')
  })
  const tags = scope.run(() => useTags(() => looks.value, draw))!
  await vi.runAllTimersAsync()
  expect(draw).toHaveBeenCalledTimes(150)
  expect([...tags.value.values()].filter(Boolean)).toHaveLength(149)
  // A new list is what sets off the second try: look 0 is drawn again, look 1 is taken from
  // before, hence 151 calls and not 152.
  looks.value = [look(0), look(1)]
  await vi.runAllTimersAsync()
  expect(draw).toHaveBeenCalledTimes(151)
  expect([...tags.value.values()].every(Boolean)).toBe(true)
  vi.useRealTimers()
})

describe('the map', () => {
  // Coordinates come longitude first, as in GeoJSON; without any, the feature has no geometry.
  const feature = (equipment_id: string, ...coordinates: number[]) => ({
    properties: { equipment_id, name: equipment_id },
    geometry: coordinates.length ? { coordinates: coordinates as [number, number] } : null,
  })
  const place = { latitude: 30, longitude: 120, accuracy: 5 }

  function open() {
    const filters = reactive({
      keyword: '',
      status: 'all',
      locationId: 'all',
      customerId: 'all',
      includeComponents: false,
    })
    const screen: EquipmentScreen = {
      filters,
      placeName: computed(() => ''),
      found: computed(() => []),
      passes: ({ name }) => name!.includes(filters.keyword),
      open: vi.fn(),
    }
    return { filters, map: scope.run(() => useEquipmentMap(screen))! }
  }

  it('shows what has a position, and keeps it when it can’t be read again', async () => {
    const { filters, map } = open()
    vi.mocked(api.getGISEquipments).mockRejectedValueOnce(new Error('offline'))
    await map.load()
    const found: Equipment = { equipment_id: 'X', name: 'X', gps_latitude: 31, gps_longitude: 121 }
    // After a failed first load `focus` refuses even a record with a position, as that one alone
    // would look like the whole stock.
    expect([map.focus(found), map.isUnknown.value]).toEqual([false, true])

    // C has no geometry and D lies at 0, 0, so neither gets onto the map. The overview centres
    // between A and B: (121 + 121.2) / 2 = 121.1.
    vi.mocked(api.getGISEquipments).mockResolvedValueOnce({
      features: [feature('A', 121, 31), feature('B', 121.2, 31.2), feature('C'), feature('D', 0, 0)],
    })
    await map.load()
    expect(map.shown.value.map(({ equipment_id }) => equipment_id)).toEqual(['A', 'B'])
    expect([map.isUnknown.value, map.isListOpen.value]).toEqual([false, true])
    expect(map.target.value.center.longitude).toBeCloseTo(121.1)

    filters.keyword = 'A'
    // The watcher of keyword and status runs after the current tick, so the new target has to be
    // waited for.
    await flushPromises()
    expect(map.target.value.center.longitude).toBe(121)

    // A failed renewal leaves the old rows: A is still shown, while B is held back by the keyword.
    vi.mocked(api.getGISEquipments).mockRejectedValueOnce(new Error('offline'))
    await map.renew()
    expect(map.shown.value).toHaveLength(1)
    map.select(map.shown.value[0]!)
    map.drop({ equipment_id: 'A' })
    expect(map.shown.value).toHaveLength(0)

    // A belongs to the former place. Once its rows are gone, the selection goes too, even though
    // no answer for the new place is set up here.
    filters.locationId = 'elsewhere'
    await map.load()
    expect(map.selected.value).toBeNull()
  })

  it('goes to the phone by itself only as long as nothing else has its place on it', async () => {
    vi.mocked(location.fix).mockResolvedValue(place)
    const { map } = open()
    // False means that nobody asked: the map follows the phone only while nothing has been placed
    // or moved.
    await map.locate(false)
    expect(map.target.value).toEqual({ center: place })

    const record: Equipment = { equipment_id: 'X', name: 'X', gps_latitude: 31, gps_longitude: 121 }
    // No load has failed yet, so the record is accepted. From here on only an explicit request may
    // take the map away from it.
    expect(map.focus(record)).toBe(true)
    await map.locate(false)
    expect(map.target.value).toEqual({ center: { latitude: 31, longitude: 121 }, zoom: 17 })
    await map.locate(true)
    expect(map.target.value).toEqual({ center: place })

    vi.mocked(location.fix).mockRejectedValue(failure('denied'))
    await map.locate(false)
    expect(shownToast.value).toBeNull()
    await map.locate(true)
    expect(shownToast.value).not.toBeNull()
  })

  it('leaves an equipment without a position to the popup', () =>
    expect(open().map.focus({ equipment_id: 'X' })).toBe(false))

  it('draws of thousands one for each spot in sight, and the chosen one, and lists them when asked to', async () => {
    const { map } = open()
    // 2000 is above the limit of 500, so `showAll` leaves the list closed.
    const features = Array.from({ length: 2000 }, (_, n) => feature(`${n}`, 121 + n / 1000, 31))
    vi.mocked(api.getGISEquipments).mockResolvedValue({ features })
    await map.load()
    map.showAll()
    expect(map.isListOpen.value).toBe(false)

    const sight = shallowRef<Sight>()
    const chosen = ref('')
    const markers = scope.run(() =>
      useMarkers(
        () => map.shown.value,
        () => chosen.value,
        () => sight.value,
      ),
    )!
    const drawn = () => markers.value.map(({ id }) => id)
    expect(drawn()).toEqual([])
    // Five pixels lie between two of them, and the map ends after the tenth.
    const pointOf = ({ longitude }: Position) =>
      longitude < 121.0095 ? { x: Math.round((longitude - 121) * 5000), y: 0 } : null
    // Numbers 0 to 9 are in sight at x = 0, 5 … 45. Of those too close together the first is
    // drawn: 0, 4 and 8 stand 20 pixels apart.
    sight.value = { isClosest: false, pointOf }
    expect(drawn()).toEqual(['0', '4', '8'])
    // The chosen one is drawn although `pointOf` gives null for it.
    chosen.value = '1999'
    expect(drawn()).toEqual(['0', '4', '8', '1999'])
    // At the closest zoom nothing is thinned out any more: ten in sight and the chosen one.
    sight.value = { isClosest: true, pointOf }
    expect(drawn()).toHaveLength(11)
  })

  it('leaves the map where the user moved it while it was loading or is renewed', async () => {
    const { map } = open()
    const before = map.target.value
    vi.mocked(api.getGISEquipments).mockResolvedValue({ features: [feature('A', 121, 31)] })
    // Not awaited yet, because the move has to fall between the request and its answer; `load`
    // itself forgets earlier moves.
    const loaded = map.load()
    map.moved()
    await loaded
    expect([map.target.value, map.shown.value.length]).toEqual([before, 1])
  })
})
