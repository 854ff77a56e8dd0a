/*
 * Checks the page sizes, the copy's name and the drawing queue without a real renderer. The first
 * cases are plain calls with fixed numbers. For the queue, `setUp` passes in a `draw` that records
 * each call as a job, which the case itself finishes, so `asked` shows what was drawn in which
 * order. Between steps the cases wait with `settle`, because the queue goes on only when promises
 * have run.
 */
import { effectScope } from 'vue'
import { describe, expect, it, vi } from 'vitest'
import { usePageDrawing } from './drawing'
import { copyName } from './open-elsewhere'
import { boxOf, clampZoom, type PageBox } from './page-size'

describe('boxOf', () => {
  const a4 = { width: 595, height: 842 }
  it.each([
    ['fits the width', a4, 611, 1, 595, 842, 1785],
    ['enlarged, the picture grows no further', a4, 611, 2, 1190, 1684, 2600],
    ['a tiny page grows threefold at most', { width: 100, height: 100 }, 611, 1, 300, 300, 900],
    ['a narrow window scrolls', a4, 216, 1, 280, 397, 840],
  ])('%s', (_, page, room, zoom, width, height, picture) => {
    // 611 less the margin of 16 leaves 595, so the A4 page has fit 1 and density 3 gives 1785
    // pixels. At zoom 2 the width is 1190, and 2600 / 1190 ≈ 2.18 takes the place of the 3. A
    // window of 216 leaves only 200, so the least width of 280 holds.
    const box = boxOf(page, { width: room, zoom, density: 3 })
    expect([box.width, box.height, Math.round(page.width * box.scale)]).toEqual([width, height, picture])
  })

  it('keeps the picture of a very long page within what phones can draw', () => {
    const roll = { width: 300, height: 9000 }
    const { scale } = boxOf(roll, { width: 390, zoom: 4, density: 3 })
    // The limit is reached through a square root, so the product may lie a rounding error above
    // it.
    expect(roll.width * scale * roll.height * scale).toBeLessThanOrEqual(4096 * 4096 + 1)
  })
})

it('zooms from 0.7 to 4', () => {
  expect([0.8 - 0.2, 3.9 + 0.2, 1.2].map(clampZoom)).toEqual([0.7, 4, 1.2])
})

it.each([
  ['local://1/a:b.PDF', 'a_b.pdf'],
  ['local://1/.pdf', 'report.pdf'],
  ['local://1/点检 规程.pdf', '点检 规程.pdf'],
])('the copy of %s is called %s', (file, name) => {
  expect(copyName(file)).toBe(name)
})

describe('usePageDrawing', () => {
  function setUp() {
    const jobs: { page: number; scale: number; finish: () => void }[] = []
    const draw = (page: number, scale: number) => {
      // The function given to the promise runs at once, so `cancel` already rejects when it is
      // returned below.
      let cancel = () => {}
      const done = new Promise<void>((finish, reject) => {
        jobs.push({ page, scale, finish })
        cancel = () => reject(new Error('cancelled'))
      })
      return { canvas: document.createElement('canvas'), done, cancel }
    }
    let scale = 1
    const show = vi.fn()
    const scope = effectScope()
    const drawing = scope.run(() =>
      usePageDrawing({
        pdf: { draw, forget: () => {} },
        // Reads `scale` anew at each call, which is how `zoom` reaches the queue.
        boxes: () => Array.from({ length: 9 }, (): PageBox => ({ width: 1, height: 1, scale })),
        middle: () => 4,
        show,
      }),
    )!
    // A timer fires after the promise callbacks that wait, so the queue has begun its next page by
    // then.
    const settle = () => new Promise((resolve) => setTimeout(resolve))
    return {
      jobs,
      show,
      scope,
      settle,
      move: drawing.move,
      zoom(next: number) {
        scale = next
        void drawing.update()
      },
      async finish() {
        jobs.at(-1)!.finish()
        await settle()
      },
      asked: () => jobs.map((job) => `${job.page}×${job.scale}`),
    }
  }
  const near = (...pages: number[]) => pages.map((page) => ({ page, isNear: true }))

  it('draws one page at a time from the middle on, and once more at the last of several zooms', async () => {
    const { move, finish, zoom, settle, asked, show } = setUp()
    move(near(2, 3, 4))
    expect(asked()).toEqual(['4×1'])
    await finish()
    zoom(2)
    zoom(3)
    // Scale 1 is wanted again, but a job that was marked stale stays stale.
    zoom(1)
    await settle()
    // The picture of page 4 still fits; the one that was cancelled is drawn anew.
    expect(asked()).toEqual(['4×1', '3×1', '3×1'])
    // No picture has scale 2, so page 4 waits again and, being the middle, goes before page 3.
    zoom(2)
    await settle()
    expect(asked().slice(3)).toEqual(['4×2'])
    expect(show).toHaveBeenCalledTimes(1)
  })

  it('frees the pictures of pages that are left behind, and all at the end', async () => {
    const { move, finish, settle, scope, show, asked } = setUp()
    move(near(3, 4))
    await finish()
    const canvas: HTMLCanvasElement = show.mock.calls[0]![1]
    move([{ page: 4, isNear: false }])
    expect(canvas.width).toBe(0)
    // Page 3 is still being drawn: this cancels it, and its canvas is never shown.
    scope.stop()
    await settle()
    expect([asked().length, show.mock.calls.length]).toEqual([2, 1])
  })
})
