/*
 * Checks when `useReload` calls a screen's `renew` again, and how that works with the `older` mark
 * of `useLoad`. Each test mounts a bare component as a screen, plays leaving and returning with
 * `cover` and `uncover`, and reports changes through `tellChanged`, `whileSaving` or new rights.
 * Such a report is acted on after a delay, so the fake clock has to move on before calls are
 * counted, while a return is expected to read at once.
 */
import { defineComponent, h, nextTick, ref, type ComputedRef } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { mountScreen } from '@/platform/test-screen'
import { tellChanged, whileSaving } from '@/utils/changes'
import { MobileAuth } from '@/utils/mobile-auth'
import { useLoad, type Load } from './load'
import { useReload, type ReloadOptions } from './reload'

it('reads on each return to the screen, also what a part reads that came late', async () => {
  const renew = vi.fn()
  const part = (name: string) =>
    defineComponent(() => {
      useReload({ load: vi.fn(), renew: () => renew(name) }, { onReturn: true })
      return () => null
    })
  const [early, late] = [part('early'), part('late')]
  const isLoaded = ref(false)
  const screen = mountScreen(
    defineComponent(() => () => [h(early), isLoaded.value ? h(late) : null]),
    'index',
  )
  // Mounts the second part when the screen already shows: that alone must not read, but the next
  // return must include it.
  isLoaded.value = true
  await nextTick()
  expect(renew).not.toHaveBeenCalled()
  screen.cover()
  screen.uncover()
  expect(renew.mock.calls).toEqual([['early'], ['late']])
  screen.close()
})

it('marks as older what is known to have changed and could not be read, and nothing else', async () => {
  vi.useFakeTimers()
  let isDown = false
  const ask = vi.fn(async () => {
    // Not a network failure, so the key expected below is 'common.notUpdated' rather than
    // 'common.outdated'.
    if (isDown) throw new Error('503')
    return ['waiting']
  })
  let first!: Load<string[]>, second!: Load<string[]>
  const screen = mountScreen(
    defineComponent(() => {
      ;[first, second] = [useLoad(ask), useLoad(ask)]
      // The second load starts only after the first has settled, so what is known about a change
      // has to hold until the whole `renew` is done.
      const renew = async () => {
        await first.renew()
        await second.renew()
      }
      void renew()
      useReload({ load: vi.fn(), renew }, { lists: ['work-orders'], onReturn: true })
      return () => null
    }),
    'workorders',
  )
  const older = async () => {
    await vi.advanceTimersByTimeAsync(1000)
    return [first.older.value, second.older.value]
  }
  // Lets the first read finish: without a value `older` stays '' and the checks below would prove
  // nothing.
  await older()
  isDown = true
  screen.cover()
  screen.uncover()
  // A quiet failure with a value at hand and no known change leaves `error` unset.
  expect(await older()).toEqual(['', ''])
  tellChanged('work-orders')
  expect(await older()).toEqual(['common.notUpdated', 'common.notUpdated'])
  isDown = false
  screen.cover()
  screen.uncover()
  expect(await older()).toEqual(['', ''])

  // Another screen, which is opened while the server is silent about the change.
  ask.mockReturnValueOnce(new Promise(() => {}))
  tellChanged('work-orders')
  await older()
  screen.cover()
  const other = useLoad(ask)
  // Gives the load a value without asking; otherwise `older` would be '' whatever `renew` did.
  other.set([])
  isDown = true
  await other.renew()
  expect(other.older.value).toBe('')
  screen.close()
  vi.useRealTimers()
})

describe('what a notice or the end of a write names', () => {
  const open = (options: ReloadOptions, answer = async () => {}) => {
    const renew = vi.fn(answer)
    let isOld: ComputedRef<boolean>
    const screen = mountScreen(
      defineComponent(() => {
        isOld = useReload({ load: vi.fn(), renew }, options).isOld
        return () => null
      }),
      'index',
    )
    return { renew, screen, isOld: () => isOld.value }
  }
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  it('is read again once for many at a time, and on return by a covered screen', async () => {
    const { renew, screen } = open({ lists: ['approvals'], id: () => 'WO-1' })
    // Three of the four names match, yet they come within one delay and make one read.
    for (const name of ['approvals', 'WO-1', 'WO-2', 'approvals']) tellChanged(name)
    await vi.advanceTimersByTimeAsync(1000)
    expect(renew).toHaveBeenCalledOnce()
    tellChanged('WO-2', '')
    await vi.advanceTimersByTimeAsync(1000)
    screen.cover()
    tellChanged('WO-1')
    await vi.advanceTimersByTimeAsync(1000)
    expect(renew).toHaveBeenCalledOnce()
    screen.uncover()
    expect(renew).toHaveBeenCalledTimes(2)
    screen.close()
  })

  it('is read on return also when it changed while a covered screen was still being read', async () => {
    // The read takes 2000 ms, so the second notice at 1000 ms arrives while it runs. Its end must
    // not settle that later change.
    const { renew, screen } = open({ id: () => 'WO-1' }, () => new Promise((end) => setTimeout(end, 2000)))
    tellChanged('WO-1')
    await vi.advanceTimersByTimeAsync(1000)
    screen.cover()
    tellChanged('WO-1')
    await vi.advanceTimersByTimeAsync(5000)
    expect(renew).toHaveBeenCalledOnce()
    screen.uncover()
    expect(renew).toHaveBeenCalledTimes(2)
    screen.close()
  })

  it('is read again with other rights, and not with the same', async () => {
    // Set before mounting, as the rights to compare with. The same two in another order then give
    // 0 reads, and losing 'b' gives 1.
    MobileAuth.setPermissions(['a', 'b'])
    const { renew, screen } = open({})
    const reads = []
    for (const rights of [['b', 'a'], ['a']]) {
      MobileAuth.setPermissions(rights)
      await vi.advanceTimersByTimeAsync(1000)
      reads.push(renew.mock.calls.length)
    }
    expect(reads).toEqual([0, 1])
    screen.close()
  })

  it('is read on return after some seconds, also when a clock that was ahead is set right meanwhile', () => {
    const { renew, screen } = open({ onReturn: 4000 })
    // Only the clock is moved, no timer fires. After 1000 ms nothing is read, 4000 ms more pass
    // the limit, and an hour back makes the age negative, which counts as old.
    const reads = [1000, 4000, -3_600_000].map((later) => {
      vi.setSystemTime(Date.now() + later)
      screen.cover()
      screen.uncover()
      return renew.mock.calls.length
    })
    expect(reads).toEqual([0, 1, 2])
    screen.close()
  })

  it('is old from the beginning of its save until it was read again', async () => {
    const { renew, screen, isOld } = open({ id: () => 'Q-1' })
    let end = () => {}
    // The callback has to run at once: `end` would otherwise still be the empty function, and
    // `save` would never resolve.
    const save = whileSaving('Q-1', () => new Promise<void>((resolve) => (end = resolve)))
    expect(isOld()).toBe(true)
    end()
    await save
    expect([isOld(), renew.mock.calls.length]).toEqual([true, 0])
    await vi.advanceTimersByTimeAsync(1000)
    expect([isOld(), renew.mock.calls.length]).toEqual([false, 1])
    screen.close()
  })

  it('is old for some seconds at most when the server is silent', async () => {
    // The answer never comes, so only a time limit can end `isOld`; the checks place it between 5
    // and 10 seconds.
    const { screen, isOld } = open({ lists: ['approvals'] }, () => new Promise(() => {}))
    tellChanged('approvals')
    await vi.advanceTimersByTimeAsync(5000)
    expect(isOld()).toBe(true)
    await vi.advanceTimersByTimeAsync(5000)
    expect(isOld()).toBe(false)
    screen.close()
  })

  it('is read when the screen first shows, if it changed while the phone was put away', async () => {
    const renew = vi.fn(async () => {})
    let isOld: ComputedRef<boolean>
    const view = defineComponent(() => {
      isOld = useReload({ load: vi.fn(), renew }, { lists: ['approvals'] }).isOld
      return () => null
    })
    const isOpened = ref(false)
    const screen = mountScreen(
      defineComponent(() => () => (isOpened.value ? h(view) : null)),
      'index',
    )
    // Covered before the view is mounted, so the notice reaches a component whose screen hasn't
    // shown it yet. It is old from then on, but read only after `uncover`.
    screen.cover()
    isOpened.value = true
    await nextTick()
    tellChanged('approvals')
    await vi.advanceTimersByTimeAsync(1000)
    expect([isOld!.value, renew.mock.calls.length]).toEqual([true, 0])
    screen.uncover()
    await vi.advanceTimersByTimeAsync(1000)
    expect([isOld!.value, renew.mock.calls.length]).toEqual([false, 1])
    screen.close()
  })
})
