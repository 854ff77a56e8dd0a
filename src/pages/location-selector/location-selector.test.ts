/*
 * Plays the screen that opened the selector: places go in by the setLocations event, and the
 * tapped one comes back by selectLocation. Going back is replaced by a mock.
 */
import { expect, it, vi } from 'vitest'
import { mountScreen } from '@/platform/test-screen'
import LocationSelector from './location-selector.vue'

vi.mock('@/platform/screens/pages', async (original) => ({ ...(await original<object>()), back: vi.fn() }))

it('shows the places that were handed in last, and hands the chosen one back', async () => {
  const { screen, wrapper } = mountScreen(LocationSelector, 'location-selector', { current: 'b' })
  const chosen = vi.fn()
  screen.opened.on('selectLocation', chosen)
  screen.opened.emit('setLocations', { locations: [{ value: 'a', label: 'East' }] })
  screen.opened.emit('setLocations', {
    locations: [{ value: 'b', label: 'West hall' }, { value: 'c', label: 'West gate' }, { value: 'd' }],
  })
  // Blanks around the word and capitals don't count, so ' GATE ' finds West gate. The place 'd'
  // has no label and must not break the search.
  await wrapper.get('input').setValue(' GATE ')
  const rows = wrapper.findAll('li button')
  expect(rows.map((row) => row.text())).toEqual(['West gate'])
  await rows[0]!.trigger('click')
  expect(chosen).toHaveBeenCalledWith({ value: 'c', label: 'West gate' })
})
