import { onScopeDispose } from 'vue'
import { writeLog } from '@/utils/log'
import type { PageBox } from './page-size'
import type { Drawing, PdfFile } from './pdf-file'

/** A page's picture and its scale; without a picture it couldn't be drawn. */
interface Picture {
  scale: number
  canvas: HTMLCanvasElement | null
}

interface Options {
  pdf: Pick<PdfFile, 'draw' | 'forget'>
  boxes: () => readonly PageBox[]
  /** The page in the middle of the view. */
  middle: () => number
  show: (page: number, canvas: HTMLCanvasElement | null) => void
}

/**
 * Draws the pages near the view, one at a time and the one in the middle first. A picture stands until a sharper one
 * takes its place; pages that are left behind lose theirs.
 */
export function usePageDrawing({ pdf, boxes, middle, show }: Options) {
  const near = new Set<number>()
  const pictures = new Map<number, Picture>()
  let running: { page: number; scale: number; drawing: Drawing; isStale: boolean } | null = null

  const isWanted = (page: number, scale: number) => near.has(page) && boxes()[page]?.scale === scale

  function next(): number | undefined {
    const waiting = [...near].filter((page) => !isWanted(page, pictures.get(page)?.scale ?? 0))
    return waiting.sort((one, other) => Math.abs(one - middle()) - Math.abs(other - middle()))[0]
  }

  /** Called after each change of the view. */
  async function update(): Promise<void> {
    if (running) {
      running.isStale ||= !isWanted(running.page, running.scale)
      if (running.isStale) running.drawing.cancel()
      return
    }
    const page = next()
    if (page === undefined) return
    const { scale } = boxes()[page]!
    const job = { page, scale, drawing: pdf.draw(page, scale), isStale: false }
    running = job
    const failure: unknown = await job.drawing.done.then(
      () => null,
      (error: unknown) => error,
    )
    running = null
    const { canvas } = job.drawing
    if (failure || job.isStale) free(canvas)
    if (!job.isStale) {
      if (failure) writeLog('error', 'pages/pdf-preview', `[PDF Preview] page ${page + 1} failed:`, failure)
      const before = pictures.get(page)?.canvas
      const picture = { scale, canvas: failure ? null : canvas }
      pictures.set(page, picture)
      show(page, picture.canvas)
      free(before)
    }
    return update()
  }

  function leave(page: number): void {
    near.delete(page)
    free(pictures.get(page)?.canvas)
    pictures.delete(page)
    pdf.forget(page)
  }

  onScopeDispose(() => {
    for (const page of near) leave(page)
    void update()
  })

  return {
    update,
    /** Tells which pages came near the view and which are far from it now. */
    move(changes: { page: number; isNear: boolean }[]): void {
      for (const { page, isNear } of changes) {
        if (isNear) near.add(page)
        else leave(page)
      }
      void update()
    },
  }
}

/** Some phones give the memory of a picture back only when it has no size. */
function free(canvas: HTMLCanvasElement | null | undefined): void {
  if (!canvas) return
  canvas.remove()
  canvas.width = 0
  canvas.height = 0
}
