/*
 * Drives the composables for lists with replies that the tests settle by hand, so that late,
 * failed and overtaken replies come in a fixed order. Requests collect in `waiting` in the order
 * in which they were made; a test gives or refuses one by its index, lets the promise callbacks
 * run, and then compares rows, flags and the pages asked for. The tests of kept lists also wait
 * for the copy on the phone, which is written and removed on its own time.
 */
import { effectScope, ref } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import * as bus from '@/platform/bus'
import * as store from '@/platform/storage/store'
import { shownToast } from '@/platform/messages/toast'
import { keptReply } from '@/utils/offline/copies'
import { PlatformError } from '@/types'
import { noReply, RequestError } from '@/utils/server/request-error'
import { useBusy } from '../screen/busy'
import { useLatest } from './latest'
import { useOptions } from './options'
import type { Page } from '@/utils/server/replies'
import { usePagedList } from './paged-list'
import { useSearch } from './search'

/** Replies that the test gives when it wants to. */
function answers<T>() {
  const waiting: { asked: unknown; give: (value: T) => void; refuse: (error: Error) => void }[] = []
  const ask = (asked: unknown) =>
    new Promise<T>((give, refuse) => {
      waiting.push({ asked, give, refuse })
    })
  return { waiting, ask }
}

/**
 * The timer fires after the promise callbacks already queued and those that they queue in turn, so
 * a chain of awaits is through by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve))

describe('useLatest', () => {
  it('lets only the newest start of the same tenant and a living owner go on', () => {
    const scope = effectScope()
    const latest = scope.run(useLatest)!
    const first = latest.start()
    const second = latest.start()
    expect([first(), second()]).toEqual([false, true])
    // `second` is still the last start, but it remembers the tenant it began with and compares it
    // at each call.
    store.set('kalvio_tenant_id', 'T-2')
    expect(second()).toBe(false)
    const third = latest.start()
    expect(third()).toBe(true)
    // Stopping the scope runs the drop that `useLatest` registered, so even the newest start no
    // longer counts.
    scope.stop()
    expect(third()).toBe(false)
  })
})

describe('useBusy', () => {
  it('runs once at a time, ends in every outcome and can be held', async () => {
    const { busy, run } = useBusy()
    const { waiting, ask } = answers<string>()
    const first = run(() => ask(1))
    // The second run is turned away without calling its function, which is why `waiting` holds one
    // entry below.
    expect(await run(() => ask(2))).toBeUndefined()
    waiting[0]!.refuse(new Error('no'))
    await expect(first).rejects.toThrow('no')
    expect([waiting.length, busy.value]).toEqual([1, false])
    // `hold` sees the result; when it answers true, busy stays on after the run has ended.
    await run(async () => 'saved', { hold: (result) => result === 'saved' })
    expect(busy.value).toBe(true)
  })
})

describe('useSearch', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  it('asks once for the latest text, drops late replies and clears at once', async () => {
    const { waiting, ask } = answers<string[]>()
    const { text, rows, searching } = useSearch({ find: ask })
    text.value = 'bear'
    // One millisecond before the request is due, the search already shows as running. The next
    // change of text starts the 300 ms again, so 'bear' is never asked for.
    vi.advanceTimersByTime(299)
    expect(searching.value).toBe(true)
    text.value = 'bearing '
    vi.advanceTimersByTime(300)
    expect(waiting.map(({ asked }) => asked)).toEqual(['bearing'])
    text.value = 'belt'
    vi.advanceTimersByTime(300)
    // The newer request is answered first; the reply for 'bearing' then comes too late and must
    // not replace its rows.
    waiting[1]!.give(['belt 1'])
    // `settle` would hang here, since its timer is faked too; advancing by 0 lets the promise
    // callbacks run.
    await vi.advanceTimersByTimeAsync(0)
    waiting[0]!.give(['bearing 1'])
    await vi.advanceTimersByTimeAsync(0)
    expect([rows.value, searching.value]).toEqual([['belt 1'], false])
    // A blank text empties the rows in the same step. The second that passes afterwards shows that
    // no delayed request follows.
    text.value = ' '
    expect(rows.value).toEqual([])
    vi.advanceTimersByTime(1000)
    expect(waiting).toHaveLength(2)
  })
})

const page = (rows: string[], more = true) => ({ rows, more, total: 9 })

describe('usePagedList', () => {
  const setUp = (grows = false) => {
    const { waiting, ask } = answers<Page<string>>()
    const list = usePagedList({ load: ask, id: (row) => row, failed: () => 'failed', grows })
    const give = async (at: number, ...rows: string[]) => {
      waiting[at]!.give(page(rows))
      await settle()
    }
    const refuse = async (at: number) => {
      waiting[at]!.refuse(new Error('gone'))
      await settle()
    }
    return { list, waiting, give, refuse, asked: () => waiting.map(({ asked }) => asked) }
  }

  it('asks for a failed page again, never for two at once, and shows each row once', async () => {
    const { list, waiting, give, refuse, asked } = setUp()
    void list.load()
    await give(0, 'a')
    void list.more()
    // Ignored, as page 2 is already on its way.
    void list.more()
    await refuse(1)
    expect([list.rows.value, list.failed.value, shownToast.value?.text]).toEqual([['a'], true, 'failed'])
    // The failed page was not counted, so this asks for page 2 again, and its repeated 'a' is
    // shown once.
    void list.more()
    waiting[2]!.give(page(['a', 'b'], false))
    await settle()
    // The last reply said that there is no more, so this adds no fourth request.
    void list.more()
    expect(asked()).toEqual([1, 2, 2])
    expect([list.rows.value, list.hasMore.value, list.total.value]).toEqual([['a', 'b'], false, 9])
  })

  it('keeps what changed on the device while a further page was on its way', async () => {
    const { list, give } = setUp()
    void list.load()
    await give(0, 'a', 'b')
    void list.more()
    // The further page has to join the rows as they are when it arrives; joined to those from when
    // it was asked for, it would bring 'a' back.
    list.update((rows) => rows.filter((row) => row !== 'a'))
    await give(1, 'c')
    expect(list.rows.value).toEqual(['b', 'c'])
  })

  it('lets a load overtake a running page, and keeps the rows when it fails', async () => {
    const { list, give, refuse } = setUp()
    void list.load()
    await give(0, 'old')
    void list.more()
    void list.load()
    // This is the reply to the overtaken page 2: it adds no row and must not end the loading that
    // belongs to the newer load.
    await give(1, 'late')
    expect([list.rows.value, list.loading.value]).toEqual([['old'], true])
    await refuse(2)
    expect([list.rows.value, list.loading.value, list.loadingMore.value]).toEqual([['old'], false, false])
    store.set('kalvio_tenant_id', 'T-other')
    // Rows of another tenant go as soon as the request starts, not when its reply comes.
    void list.refresh()
    expect([list.rows.value, list.refreshing.value]).toEqual([[], true])
    await refuse(3)
    // A list that could not be loaded is not called empty.
    expect([list.failed.value, list.empty.value]).toEqual([true, false])
  })

  it('renews all that is shown, without a word and without taking the user from the place', async () => {
    const { list, give, refuse, asked } = setUp()
    void list.load()
    await give(0, 'a', 'b')
    void list.more()
    await give(1, 'c', 'd')
    shownToast.value = null
    void list.renew()
    await refuse(2)
    expect([list.rows.value.length, list.failed.value, shownToast.value]).toEqual([4, false, null])
    void list.renew()
    // Two pages are shown, so two are read again. The first reply alone changes nothing; the rows
    // are replaced once page 2 is there as well.
    await give(3, 'new', 'a')
    expect(list.rows.value.length).toBe(4)
    await give(4, 'b', 'c')
    // The new row pushes 'd' out of the two pages that were read, yet it stays at the end, so the
    // list doesn't get shorter under the user.
    expect([list.rows.value, asked()]).toEqual([
      ['new', 'a', 'b', 'c', 'd'],
      [1, 2, 1, 1, 2],
    ])
  })

  it('reads older rows again after a further page, which says nothing about them', async () => {
    const { list, give, refuse, asked } = setUp()
    void list.load()
    await give(0, 'a')
    void list.load()
    await refuse(1)
    expect(list.older.value).toBe('common.notUpdated')
    void list.more()
    await give(2, 'b')
    // Nobody asked for this one: after the further page the list itself reads pages 1 and 2 again,
    // because its first rows were still marked as not updated.
    await give(3, 'new', 'a')
    await give(4, 'b')
    expect([list.rows.value, asked()]).toEqual([
      ['new', 'a', 'b'],
      [1, 1, 2, 1, 2],
    ])
  })

  it('keeps the rows of another choice until its own are there, and begins anew with them', async () => {
    const choice = ref('red')
    const { waiting, ask } = answers<Page<string>>()
    const list = usePagedList({ load: ask, narrowed: () => choice.value })
    void list.load()
    waiting[0]!.give(page(['a']))
    await settle()
    choice.value = 'blue'
    void list.load()
    waiting[1]!.refuse(new Error('gone'))
    await settle()
    expect([list.rows.value, list.outdated.value]).toEqual([['a'], true])
    // With rows of 'red' under the choice 'blue', a further page would mix the two, so `more` asks
    // for page 1.
    void list.more()
    waiting[2]!.give(page(['b']))
    await settle()
    expect([list.rows.value, list.outdated.value, waiting[2]!.asked]).toEqual([['b'], false, 1])
  })

  it('joins new rows on top without reading on, and lets a further page go first', async () => {
    const { list, give, asked } = setUp(true)
    void list.load()
    await give(0, 'c', 'd')
    void list.more()
    await give(1, 'e', 'f')
    void list.renew()
    // The further page overtakes the renewal, whose request 2 is never answered here. Once page 3
    // has come, page 1 is asked for again as request 4.
    void list.more()
    await give(3, 'f', 'g')
    // 'c' is already shown, so the new rows join there and page 2 need not be read.
    await give(4, 'b', 'c')
    expect([list.rows.value, asked()]).toEqual([
      ['b', 'c', 'd', 'e', 'f', 'g'],
      [1, 2, 1, 3, 1],
    ])
  })
})

describe('a list that is kept', () => {
  const open = () => {
    const { waiting, ask } = answers<Page<string>>()
    const list = usePagedList({ load: ask, id: (row) => row, kept: () => 'tasks' })
    void list.load()
    return { list, waiting }
  }

  it('shows what was read before the app was closed, and says why it is not newer', async () => {
    const first = open()
    first.waiting[0]!.give(page(['a']))
    await vi.waitFor(async () => expect(await keptReply('tasks')).toBeDefined())

    const { list, waiting } = open()
    // The request of this second list is still open, so the row can only come from the phone.
    await vi.waitFor(() => expect(list.rows.value).toEqual(['a']))
    const older: string[] = []
    // No reply at all and a refusal by the server give different texts. The load at the end of
    // each pass makes the request that the next one refuses.
    for (const reason of [noReply(new PlatformError('network', ''), ''), new RequestError('no', 500)]) {
      waiting.at(-1)!.refuse(reason)
      await settle()
      older.push(list.older.value)
      void list.load()
    }
    expect([list.rows.value, older]).toEqual([['a'], ['common.outdated', 'common.notUpdated']])
  })

  it('goes at once, on the phone too, when the user may no longer see it, but not with a further page', async () => {
    const { list, waiting } = open()
    waiting[0]!.give(page(['a']))
    await settle()
    void list.more()
    // A 403 for a further page leaves the rows and the copy alone; the same answer to the renewal
    // below, which asks for the first page, removes both.
    waiting[1]!.refuse(new RequestError('no', 403))
    await settle()
    expect([list.rows.value, list.older.value, await keptReply('tasks')]).toMatchObject([
      ['a'],
      '',
      { value: { rows: ['a'] } },
    ])
    void list.renew()
    waiting[2]!.refuse(new RequestError('no', 403))
    await settle()
    expect([list.rows.value, list.failed.value]).toEqual([[], true])
    await vi.waitFor(async () => expect(await keptReply('tasks')).toBeUndefined())
  })
})

describe('useOptions', () => {
  it('asks once, again after an empty or failed list, and anew for another tenant', async () => {
    const scope = effectScope()
    const load = vi.fn(async () => [] as string[])
    const fallback = vi.fn(async () => ['fallback'])
    const { options, ensure } = scope.run(() => useOptions(() => load().catch(fallback)))!
    expect(await ensure()).toEqual([])
    load.mockResolvedValue(['a'])
    // The empty list did not count as loaded, so this asks again, once for both callers; the
    // `ensure` after it asks nothing.
    await Promise.all([ensure(), ensure()])
    await ensure()
    expect([options.value, load.mock.calls.length]).toEqual([['a'], 2])

    store.set('kalvio_tenant_id', 'T-3')
    // The screen's own listener may come first and ask for the new list.
    load.mockRejectedValueOnce(new Error('403'))
    // The request for the new tenant runs before the event arrives, and the event must not discard
    // or repeat it: a second request would bring 'a' instead of the fallback.
    const asked = ensure()
    bus.emit('tenant-changed', { tenantId: 'T-3' })
    expect(await asked).toEqual(['fallback'])
    expect(options.value).toEqual(['fallback'])
    scope.stop()
  })
})
