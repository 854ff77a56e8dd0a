/*
 * Checks the composables that guard screens against late, doubled and failed requests. Where the
 * order of replies matters, they are promises that the test settles by hand, so it can bring them
 * in the wrong order and look at the state in between. The tests share one store and don't reset
 * the tenant, so those that need a change write an id of their own.
 */
import { effectScope } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import * as bus from '@/platform/bus'
import * as store from '@/platform/store'
import { shownToast } from '@/platform/toast'
import { useBusy } from './busy'
import { useLatest } from './latest'
import { useOptions } from './options'
import { usePagedList, type Page } from './paged-list'
import { useSearch } from './search'

/** Replies that the test gives when it wants to. */
function answers<T>() {
  // Entries stay here after they are settled, in the order of asking, so `waiting[1]` is the
  // second request and the length counts all requests so far.
  const waiting: { asked: unknown; give: (value: T) => void; refuse: (error: Error) => void }[] = []
  const ask = (asked: unknown) =>
    new Promise<T>((give, refuse) => {
      waiting.push({ asked, give, refuse })
    })
  return { waiting, ask }
}

/**
 * A real timer fires only after the queued promise callbacks have run; under fake timers this
 * would hang, so the search test advances the clock instead.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve))

describe('useLatest', () => {
  it('lets only the newest start of the same tenant and a living owner go on', () => {
    const scope = effectScope()
    const latest = scope.run(useLatest)!
    const first = latest.start()
    const second = latest.start()
    expect([first(), second()]).toEqual([false, true])
    store.set('kalvio_tenant_id', 'T-2')
    // Still the newest start, but it noted the tenant of its beginning, which the store no longer
    // holds.
    expect(second()).toBe(false)
    const third = latest.start()
    expect(third()).toBe(true)
    // Disposal counts one further, from 3 to 4, so the third start is no longer the newest.
    scope.stop()
    expect(third()).toBe(false)
  })
})

describe('useBusy', () => {
  it('runs once at a time, ends in every outcome and can be held', async () => {
    const { busy, run } = useBusy()
    const { waiting, ask } = answers<string>()
    const first = run(() => ask(1))
    // The second action isn't called at all: the length of 1 below proves that its request was not
    // sent.
    expect(await run(() => ask(2))).toBeUndefined()
    waiting[0]!.refuse(new Error('no'))
    await expect(first).rejects.toThrow('no')
    expect([waiting.length, busy.value]).toEqual([1, false])
    await run(async () => 'saved', { hold: (result) => result === 'saved' })
    expect(busy.value).toBe(true)
  })
})

describe('useSearch', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  it('asks once for the latest text, drops late replies and clears at once', async () => {
    const { waiting, ask } = answers<string[]>()
    const { text, rows, searching } = useSearch({ find: ask, keep: (row, wanted) => row.includes(wanted) })
    text.value = 'bear'
    // One millisecond short of the pause: nothing is asked yet, but the search already shows as
    // running.
    vi.advanceTimersByTime(299)
    expect(searching.value).toBe(true)
    text.value = 'bearing '
    vi.advanceTimersByTime(300)
    expect(waiting.map(({ asked }) => asked)).toEqual(['bearing'])
    text.value = 'belt'
    vi.advanceTimersByTime(300)
    waiting[1]!.give(['belt 1', 'pulley'])
    await vi.advanceTimersByTimeAsync(0)
    waiting[0]!.give(['bearing 1'])
    await vi.advanceTimersByTimeAsync(0)
    expect([rows.value, searching.value]).toEqual([['belt 1'], false])
    text.value = ' '
    expect(rows.value).toEqual([])
    vi.advanceTimersByTime(1000)
    expect(waiting).toHaveLength(2)
  })
})

const setUp = (options: { onFail: 'empty' | 'keep'; clearOnReset?: boolean }) => {
  const { waiting, ask } = answers<Page<string>>()
  return { waiting, list: usePagedList({ load: ask, failed: () => 'failed', ...options }) }
}
const page = (rows: string[], more = true) => ({ rows, more, total: 9 })

describe('usePagedList', () => {
  it('asks for a failed page again and never for two at once', async () => {
    const { waiting, list } = setUp({ onFail: 'empty' })
    void list.reset()
    waiting[0]!.give(page(['a']))
    await settle()
    void list.more()
    void list.more()
    waiting[1]!.refuse(new Error('gone'))
    await settle()
    expect([list.rows.value, list.failed.value, shownToast.value?.text]).toEqual([['a'], true, 'failed'])
    // The failure didn't count page 2 as read, so 2 is asked again. Its reply says that there is
    // no more, so the last call sends nothing.
    void list.more()
    waiting[2]!.give(page(['b'], false))
    await settle()
    void list.more()
    expect(waiting.map(({ asked }) => asked)).toEqual([1, 2, 2])
    expect([list.rows.value, list.hasMore.value, list.total.value]).toEqual([['a', 'b'], false, 9])
  })

  it('lets a reset overtake a running page, and no page a reset', async () => {
    const { waiting, list } = setUp({ onFail: 'keep' })
    void list.reset()
    waiting[0]!.give(page(['old']))
    await settle()
    void list.more()
    void list.reset()
    // The reply for page 2 comes after the reset began, so its row is dropped and the reset still
    // shows as loading.
    waiting[1]!.give(page(['late']))
    await settle()
    expect([list.rows.value, list.loading.value]).toEqual([['old'], true])
    waiting[2]!.give(page(['new']))
    await settle()
    expect([list.rows.value, list.loading.value, list.loadingMore.value]).toEqual([['new'], false, false])
    void list.reset({ silent: true })
    void list.more()
    expect(waiting.map(({ asked }) => asked)).toEqual([1, 2, 1, 1])
  })

  it.each([
    ['empty', []],
    ['keep', ['a']],
  ] as const)('a failed first page leaves the list %s', async (onFail, left) => {
    const { waiting, list } = setUp({ onFail })
    void list.reset()
    waiting[0]!.give(page(['a']))
    await settle()
    void list.reset({ refresh: true })
    waiting[1]!.refuse(new Error('gone'))
    await settle()
    expect([list.rows.value, list.refreshing.value]).toEqual([left, false])
    // Rows of another tenant go even with 'keep', which otherwise holds on to them after a
    // failure.
    store.set('kalvio_tenant_id', `T-${onFail}`)
    void list.reset()
    waiting[2]!.refuse(new Error('gone'))
    await settle()
    expect(list.rows.value).toEqual([])
  })
})

describe('useOptions', () => {
  it('asks once, again after an empty or failed list, and anew for another tenant', async () => {
    const scope = effectScope()
    const load = vi.fn(async () => [] as string[])
    const fallback = vi.fn(async () => ['fallback'])
    const { options, ensure } = scope.run(() => useOptions(load, { fallback }))!
    expect(await ensure()).toEqual([])
    load.mockResolvedValue(['a'])
    // Both callers get the one running promise and the third finds the list filled, so `load` ran
    // twice in all: once for the empty list, once here.
    await Promise.all([ensure(), ensure()])
    await ensure()
    expect([options.value, load.mock.calls.length]).toEqual([['a'], 2])

    store.set('kalvio_tenant_id', 'T-3')
    // The screen's own listener may come first and ask for the new list.
    load.mockRejectedValueOnce(new Error('403'))
    const asked = ensure()
    // `ensure` has already noted T-3, so the listener sees no change and lets the request run.
    // Were it to forget again, the reply would count as overtaken and `asked` would resolve with
    // an empty list.
    bus.emit('tenant-changed', { tenantId: 'T-3' })
    expect(await asked).toEqual(['fallback'])
    expect(options.value).toEqual(['fallback'])
    scope.stop()
  })
})
