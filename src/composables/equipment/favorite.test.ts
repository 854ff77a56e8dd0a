/*
 * Runs `useFavorite` against mocked API replies, while the event bus and the store stay real, so
 * stars can hear each other. The order of the queued `checkFavorite` replies matters: the first
 * goes to the read on creation, later ones to the reads around a toggle.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import { on } from '@/platform/bus'
import * as store from '@/platform/storage/store'
import type { FavoriteTarget } from '@/types'
import * as api from '@/utils/api'
import { useFavorite } from './favorite'

vi.mock('@/utils/permissions', () => ({ can: () => true }))
vi.mock('@/utils/api', () => ({ addFavorite: vi.fn(), checkFavorite: vi.fn(), removeFavorite: vi.fn() }))

beforeEach(() => {
  vi.resetAllMocks()
  store.set('kalvio_token', 'token')
})
const refusal = (status?: number) => Object.assign(new Error('no'), { status })

const target: FavoriteTarget = {
  target_type: 'work_order',
  target_id: 'WO',
  target_title: '',
  target_metadata: {},
}

/**
 * The scope owns the watcher and computed values, as no component is mounted here.
 */
const starOf = (shown: () => FavoriteTarget | null, options = {}) =>
  effectScope().run(() => useFavorite(shown, options))!
/**
 * A timer fires after pending promise callbacks, so the first read has landed by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve))
const marked = { is_favorited: true, favorite_id: 'F' }

it('follows the server, adds again without an id and keeps the state after a failure', async () => {
  const changed = vi.fn()
  // Marked but without an id, so the first toggle adds again and reads back `F`.
  vi.mocked(api.checkFavorite).mockResolvedValueOnce({ is_favorited: true }).mockResolvedValue(marked)
  const off = on('workbench-favorite-changed', changed)
  const { state, toggle } = starOf(() => target)
  await settle()
  // The second tap comes while the first is busy and is dropped.
  await Promise.all([toggle(), toggle()])
  expect(api.addFavorite).toHaveBeenCalledTimes(1)
  vi.mocked(api.removeFavorite).mockRejectedValue(refusal())
  await toggle()
  expect(state.value).toEqual({ ...marked, loading: false })
  // Still one: the failed removal announces nothing.
  expect(changed).toHaveBeenCalledTimes(1)
  off()
})

it('asks before it changes what could not be read: a tap that means "remove" must not add', async () => {
  // The first read fails, so the toggle reads again, finds `F` and removes it.
  vi.mocked(api.checkFavorite).mockRejectedValueOnce(refusal()).mockResolvedValueOnce(marked)
  vi.mocked(api.checkFavorite).mockResolvedValue({ is_favorited: false })
  const { state, toggle } = starOf(() => target)
  await settle()
  await toggle()
  expect([api.addFavorite, api.removeFavorite].map((call) => vi.mocked(call).mock.calls)).toEqual([
    [],
    [['F']],
  ])
  expect(state.value.is_favorited).toBe(false)
})

it('shows each change of its record, whichever star made it, and nothing of another record', async () => {
  const shown = shallowRef(target)
  // One empty reply for each star's first read; both start unmarked.
  vi.mocked(api.checkFavorite).mockResolvedValueOnce({}).mockResolvedValueOnce({})
  const [here, there] = [starOf(() => shown.value), starOf(() => target)]
  await settle()
  vi.mocked(api.checkFavorite).mockResolvedValue(marked)
  await here.toggle()
  expect([here, there].map(({ state }) => state.value)).toEqual([
    { ...marked, loading: false },
    { ...marked, loading: false },
  ])
  expect(store.get('kalvio_workbench_favorite_refresh_version')).toBeGreaterThan(0)
  shown.value = { ...target, target_id: 'WO-2' }
  // No waiting is needed: the known mark belongs to `WO`, and its key no longer matches `WO-2`.
  expect(here.state.value.is_favorited).toBe(false)
})

it('is a favourite once the server has it, though the answer got lost', async () => {
  vi.mocked(api.checkFavorite).mockResolvedValueOnce({}).mockResolvedValue(marked)
  // The add fails, but the read after it finds the mark that was wanted, which counts as success.
  vi.mocked(api.addFavorite).mockRejectedValue(refusal())
  const { state, toggle } = starOf(() => target)
  await settle()
  await toggle()
  expect(state.value).toEqual({ ...marked, loading: false })
})
