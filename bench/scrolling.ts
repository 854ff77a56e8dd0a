/** The frames that a list of a thousand cards drops while it scrolls fast. */
import { resolve } from 'node:path'
import { build } from 'vite'
import { cache, serveBarePage } from './bare'
import { newPhone, open, serve, type Demo, type Opened } from './browser'
import type { Result } from './report'

const rounds = 7
/** In px; five screens a second. */
const way = 12_000
/**
 * In px a second: 12,000 px take three seconds, in which about 180 frames are due at 60 a second.
 */
const speed = 4000

async function scroll({ page, devtools }: Opened): Promise<number> {
  // The void keeps the counter in the page, where the global frames is found again after the
  // gesture.
  await page.evaluate('void (frames = countFrames())')
  await devtools.send('Input.synthesizeScrollGesture', {
    x: 195,
    y: 400,
    yDistance: -way,
    speed,
    gestureSourceType: 'mouse',
  })
  const { due, dropped } = await page.evaluate<{ due: number; dropped: number }>('frames.stop()')
  // With 180 frames due and 9 dropped, this gives 5.
  return (100 * dropped) / due
}

export async function measureScrolling({ browser }: Demo): Promise<Result[]> {
  const outDir = cache('list')
  await build({
    configFile: resolve('vite.config.ts'),
    root: resolve('bench/list'),
    publicDir: resolve('public'),
    logLevel: 'error',
    build: { outDir, emptyOutDir: true },
  })
  const app = await open(await newPhone(browser), await serve(outDir))
  // The list draws them group by group.
  await app.page.waitForFunction('document.querySelectorAll(".card").length === 1000')
  // Read only now that all 1,000 cards are drawn, so that the bare page gets the whole list too.
  const markup = await app.page.innerHTML('#app')
  const styles = await app.page.evaluate<string>('styles()')
  const bare = await open(await newPhone(browser), await serveBarePage('bare-list', styles, [markup]))
  await bare.page.waitForSelector('.card')

  const result: Result = { what: 'Scrolling 1,000 cards', unit: '% dropped', app: [], bare: [] }
  // The two pages take turns, so a busy spell of the machine can touch both. Neither is sent back
  // to the top between rounds.
  for (let round = 0; round < rounds; round++) {
    result.app.push(await scroll(app))
    result.bare.push(await scroll(bare))
  }
  return [result]
}
