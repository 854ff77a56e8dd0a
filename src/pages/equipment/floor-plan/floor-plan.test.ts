/*
 * Tests what becomes of a floor plan's entries and when a plan is asked for at all. Replies pass
 * through the real `plannedEquipment`, `isPlaced` and `useFloorPlan`; only the request and the
 * offline copies are replaced. The last test walks one plan through three states of the place
 * filter, so its steps depend on their order.
 */
import { computed, effectScope, reactive } from 'vue'
import { beforeEach, expect, it, test, vi } from 'vitest'
import * as api from '@/utils/api'
import type { EquipmentScreen } from '../view'
import { tidied } from '@/utils/server/tidy-reply'
import { isPlaced, plannedEquipment, useFloorPlan } from './floor-plan'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest: vi.fn() }))
// Both give undefined, so a failed request isn't made up for by a kept copy.
vi.mock('@/utils/offline/copies', () => ({ keepReply: vi.fn(), keptReply: vi.fn() }))
const ask = vi.mocked(api.apiRequest)
beforeEach(() => ask.mockReset())

// `isPlaced` compares `has_position` with false strictly, so the 0 of the third row counts only
// because `tidied` comes first.
test.each([
  [{ floorplan_x: 0, floorplan_y: 0 }, true],
  [{ floorplan_x: 5, floorplan_y: null }, false],
  [{ floorplan_x: 0, floorplan_y: 0, has_position: 0 }, false],
])('%o has a place on the plan: %s', (entry, placed) =>
  expect(isPlaced(plannedEquipment(tidied({ id: 'E', ...entry })))).toBe(placed),
)

it('reads an equipment whose record stands beside or inside what the plan knows of it', () => {
  const equipment = { equipment_id: 'E', name: 'Crane', status: 'IDLE' }
  expect(plannedEquipment({ equipment, floorplan_x: 5 })).toMatchObject({ ...equipment, floorplan_x: 5 })
  // What the plan says itself wins: `id` F comes before the inner E, and FAULT before IDLE.
  expect(plannedEquipment({ id: 'F', equipment_status: 'FAULT', equipment })).toMatchObject({
    equipment_id: 'F',
    name: 'Crane',
    status: 'FAULT',
  })
})

it('asks for no plan of all places, and never shows that of another place', async () => {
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
    passes: () => true,
    open: vi.fn(),
  }
  const scope = effectScope()
  const plan = scope.run(() => useFloorPlan(screen))!
  await plan.load()
  expect(ask).not.toHaveBeenCalled()

  filters.locationId = 'L 1'
  ask.mockResolvedValueOnce({ has_floor_plan: true, floor_plan: { image_url: 'http://server/1.png' } })
  await plan.load()
  expect(ask.mock.calls[0]![0]).toBe('/api/v1/locations/L%201/floor-plan?include_components=false')
  expect(plan.plan.value?.picture).toBe('http://server/1.png')

  filters.locationId = 'L 2'
  // The plan of L 1 is still held here; it has to go although nothing replaces it.
  ask.mockRejectedValueOnce(new Error('offline'))
  await plan.load()
  expect([plan.plan.value, plan.failed.value]).toEqual([undefined, true])
  scope.stop()
})
