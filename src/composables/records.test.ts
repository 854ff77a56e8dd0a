/*
 * These tests drive the batch start, the favourite star, the document viewer and the offline queue
 * against a scripted server. The API, the permission check and `push` are mocks, while storage and
 * the queue are real. Each test sets the replies first, then acts, then checks what is shown,
 * called or stored. Stored data outlives a single step, so the order of steps within a test
 * matters.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import * as store from '@/platform/store'
import type { FavoriteTarget } from '@/types'
import * as api from '@/utils/api'
import { openBatchInspection, runEach } from './writing/batch'
import { useFavorite } from './equipment/favorite'
import { OfflineStorage } from '@/utils/offline-storage'
import { pendingRows, sendOrQueue, strikeArrived } from './writing/offline-queue'
import { useSop } from './documents/sop'

/**
 * `vi.mock` factories run before the imports, so the mock they share has to be hoisted as well.
 */
const push = vi.hoisted(() => vi.fn())
vi.mock('@/platform/pages', async (original) => ({ ...(await original<object>()), push }))
vi.mock('@/utils/permissions', () => ({ can: () => true }))
vi.mock('@/utils/api', () => ({
  addFavorite: vi.fn(),
  checkFavorite: vi.fn(),
  getHierarchyGroups: vi.fn(),
  getWorkOrder: vi.fn(),
  matchSopLinks: vi.fn(),
  removeFavorite: vi.fn(),
  updateWorkOrderStatus: vi.fn(),
}))

beforeEach(() => {
  vi.resetAllMocks()
  // The last test removes the token, and without one an unanswered write is refused instead of
  // queued.
  store.set('kalvio_token', 'token')
})
/**
 * Without a status it stands for a request that got no answer; with one, the server has answered.
 */
const refusal = (status?: number) => Object.assign(new Error('no'), { status })

const odd = async (n: number) => {
  if (n % 2 === 0) throw refusal()
}

describe('openBatchInspection', () => {
  const orders = [
    { work_order_id: '1', status: 'PENDING' },
    { work_order_id: '2', status: 'in-progress' },
    { work_order_id: '3', status: '待处理' },
    { work_order_id: '4', status: 'pending' },
  ]
  // Order 2 is in progress already and is not started. One after another, the refusal of 3 ends
  // the run before 4; at once, 4 is sent regardless.
  it.each([
    [false, ['1', '3']],
    [true, ['1', '3', '4']],
  ])('opens whatever failed (at once: %s)', async (atOnce, started) => {
    vi.mocked(api.updateWorkOrderStatus).mockImplementation(async (id) => {
      if (id === '3') throw refusal()
    })
    await openBatchInspection({ groupId: 'HG', groupName: 'A & B', orders, atOnce, from: 'home' })
    expect(vi.mocked(api.updateWorkOrderStatus).mock.calls.map(([id]) => id)).toEqual(started)
    // All four ids go along, including the one that was not started and the one that failed.
    const query = { batch: 'true', groupId: 'HG', groupName: 'A & B', ids: '1,2,3,4', from: 'home' }
    expect(push).toHaveBeenCalledWith('inspection', query)
  })
  it('waits some seconds for a silent server, and no longer', async () => {
    vi.useFakeTimers()
    vi.mocked(push).mockClear()
    // The first start never settles, so only the time limit can lead on to the page.
    vi.mocked(api.updateWorkOrderStatus).mockReturnValueOnce(new Promise(() => {}))
    // Not awaited: the clock moves only by hand below, so awaiting here would hang.
    void openBatchInspection({ groupId: 'HG', orders })
    // Still waiting at 7000 ms and opened by 8000 ms: the limit lies between the two.
    await vi.advanceTimersByTimeAsync(7000)
    expect(push).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1000)
    expect(push).toHaveBeenCalledOnce()
    vi.useRealTimers()
  })
  it('tells what was done and what failed', async () => {
    expect(await runEach([1, 2, 3], odd)).toEqual({ done: [1, 3], failed: [2] })
    expect(await runEach([1, 2, 3], odd, { stopOnError: true })).toEqual({ done: [1], failed: [2] })
  })
})

describe('useFavorite', () => {
  const target: FavoriteTarget = {
    target_type: 'work_order',
    target_id: 'WO',
    target_title: '',
    target_metadata: {},
  }

  // The scope gives the composable an owner, as a component would.
  const starOf = (shown: () => FavoriteTarget | null, options = {}) =>
    effectScope().run(() => useFavorite(shown, options))!
  // A timer runs after the promise callbacks already queued, so the first mocked reply has been
  // taken in by then.
  const settle = () => new Promise((resolve) => setTimeout(resolve))
  const marked = { is_favorited: true, favorite_id: 'F' }

  it('follows the server, adds again without an id and keeps the state after a failure', async () => {
    const changed = vi.fn()
    // The first reply has no `favorite_id`, so there is nothing to remove by; the tap adds again,
    // and the next check brings the id.
    vi.mocked(api.checkFavorite).mockResolvedValueOnce({ is_favorited: true }).mockResolvedValue(marked)
    const { state, toggle } = starOf(() => target, { changed })
    await settle()
    // The second tap comes while the first is under way and must not send another request.
    await Promise.all([toggle(), toggle()])
    expect(api.addFavorite).toHaveBeenCalledTimes(1)
    vi.mocked(api.removeFavorite).mockRejectedValue(refusal())
    await toggle()
    // The failed removal leaves the star marked, and `changed` has been called for the successful
    // add only.
    expect(state.value).toEqual({ ...marked, loading: false })
    expect(changed).toHaveBeenCalledTimes(1)
  })

  it('asks before it changes what could not be read: a tap that means "remove" must not add', async () => {
    // The first reading fails, the tap reads again and learns of F, and the check after the
    // removal says it is gone.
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
    // `here` follows whatever `shown` holds, while `there` stays with the first record.
    const shown = shallowRef(target)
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
    // Checked without waiting: the mark of WO must be gone at once, before any reply about WO-2.
    expect(here.state.value.is_favorited).toBe(false)
  })
})

describe('useSop', () => {
  it('shows a block for each order, marked where the documents failed, and nothing after closing', async () => {
    vi.mocked(api.matchSopLinks).mockImplementation(async (query) => {
      if ((query as { equipment_id?: string }).equipment_id === 'E2') throw refusal()
      return { items: [{ link_id: 'L' }] }
    })
    const { viewer, openGroup, close } = useSop()
    const orders = ['E1', 'E2'].map((id) => ({ work_order_id: `WO-${id}`, equipment_id: id }))
    await openGroup(orders, 'HG')
    // A failed block yields true, any other its number of documents: E1 gives 1, E2 gives true.
    expect(viewer.value.batchGroups.map(({ items, failed }) => failed || items.length)).toEqual([1, true])
    // Closed while the replies are still on their way; their arrival must not open the viewer
    // again.
    const late = openGroup(orders, 'HG')
    close()
    await late
    expect(viewer.value.visible).toBe(false)
  })

  it('keeps read documents for the cellar, but not for who may no longer see them', async () => {
    const order = { work_order_id: 'WO-9', equipment_id: 'E9', type: 'repair' }
    const { viewer, openOrder } = useSop()
    // Opens the same order each time and gives the number of documents and whether they are marked
    // as older.
    const shown = async () => {
      await openOrder(order)
      return [viewer.value.items.length, Boolean(viewer.value.older)]
    }
    vi.mocked(api.matchSopLinks).mockResolvedValue({ items: [{ link_id: 'L' }] })
    expect(await shown()).toEqual([1, false])
    // No answer: the documents read before are shown, marked as older.
    vi.mocked(api.matchSopLinks).mockRejectedValue(refusal())
    expect(await shown()).toEqual([1, true])
    // A 403 also drops the kept documents, so the unanswered request after it finds none.
    vi.mocked(api.matchSopLinks).mockRejectedValue(refusal(403))
    expect(await shown()).toEqual([0, false])
    vi.mocked(api.matchSopLinks).mockRejectedValue(refusal())
    expect(await shown()).toEqual([0, false])
  })
})

describe('sendOrQueue', () => {
  const write = { url: '/x', body: { part_id: 'P' }, type: 'material', workOrderId: 'WO' } as const

  it('strikes off one of two equal writes when the server lists one', async () => {
    const waiting = () => pendingRows('material', ['WO-2'], () => 1)
    const silent = () => Promise.reject(refusal())
    await sendOrQueue(silent, { ...write, workOrderId: 'WO-2', fields: ['part_id'] })
    await sendOrQueue(silent, { ...write, workOrderId: 'WO-2', fields: ['part_id'] })
    // An empty list proves no arrival, so both writes stay.
    await strikeArrived('material', 'WO-2', { items: [] })
    expect(await waiting()).toHaveLength(2)
    // One listed row accounts for one write only: of two equal ones, one remains.
    await strikeArrived('material', 'WO-2', {
      items: [{ part_id: 'P', created_at: new Date().toISOString() }],
    })
    expect(await waiting()).toHaveLength(1)
    // The next test counts the whole queue, so nothing may be left in it.
    await OfflineStorage.clearOfflineQueue()
  })

  it('queues what got no answer and hands back refusals', async () => {
    expect(await sendOrQueue(async () => 1, write)).toEqual({ sent: 1 })
    const refuse = (status?: number) => sendOrQueue(() => Promise.reject(refusal(status)), write)
    // A 422 is the server's decision and goes back to the caller; a 503 or no answer leaves the
    // write queued.
    expect(await refuse(422)).toHaveProperty('refused')
    expect(await refuse(503)).toHaveProperty('queued')
    expect(await refuse()).toHaveProperty('queued')
    store.remove('kalvio_token')
    expect(await refuse()).toHaveProperty('refused')
    const rows = await pendingRows('material', ['WO'], (_, body) => body.part_id)
    // Only the 503 and the unanswered write made with a token were queued, hence two rows.
    expect(rows).toEqual(['P', 'P'])
    expect(await pendingRows('material', ['other'], () => 1)).toEqual([])

    // The app may be closed while it is on its way.
    await new Promise<void>((resolve) => {
      // The outer promise resolves when sending begins, while the request itself never ends.
      void sendOrQueue(() => new Promise(() => resolve()), write)
    })
    // Two waiting and one on its way make three stored; the one being sent is not among the
    // pending requests.
    expect(await OfflineStorage.getStorageInfo()).toMatchObject({ offlineQueue: { count: 3 } })
    expect(await OfflineStorage.getPendingRequests()).toHaveLength(2)
  })
})
