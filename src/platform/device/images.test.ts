/*
 * Picks pictures through a faked file input and checks which are kept and how large they are
 * drawn. `chosen` is what the user selects: a test sets it before it calls `pick`. Decoding and
 * drawing are stubbed, so only sizes and names count.
 */
import { Blob as RealBlob } from 'node:buffer'
import { beforeEach, expect, it, vi } from 'vitest'
import { nameOf } from './files'
import { pick } from './images'

let chosen: File[] = []

beforeEach(() => {
  // The database in memory copies only real ones.
  vi.stubGlobal('Blob', RealBlob)
  // Stands in for the dialog: a click delivers `chosen` and reports the change at once, which
  // works because `pick` adds its listeners before it clicks.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    Object.defineProperty(this, 'files', { value: chosen })
    this.dispatchEvent(new Event('change'))
  })
})

const photo = (name: string, content = 'x') => new File([content], name)
/** As of an album that lies in a cloud. */
const away = (name: string) =>
  Object.assign(photo(name), {
    arrayBuffer: () => Promise.reject(new DOMException('', 'NotReadableError')),
  })

it('keeps the pictures that can be read, and fails only when there is none', async () => {
  // A picture that can't be decoded is kept as it is. So `hook` drops out because its bytes can't
  // be read, and `brake` because it is empty.
  vi.stubGlobal('createImageBitmap', () => Promise.reject(new Error('no picture')))
  chosen = [photo('rope.jpg'), away('hook.jpg'), photo('brake.jpg', ''), photo('motor.jpg')]
  const pictures = await pick({ from: 'album', count: 9 })
  expect(pictures.map((file) => nameOf(file).split('-')[0])).toEqual(['rope', 'motor'])
  chosen = [away('hook.jpg')]
  await expect(pick({ from: 'album' })).rejects.toThrow()
})

// For 1080 x 8000 the long side asks for 0.2 and the short one for 0.667; the larger wins, giving
// 720 x 5333. For 1000 x 50000 the pixel limit, at about 0.578, undercuts 0.72.
it.each([
  ['a photo', 4000, 3000, '1600 x 1200'],
  ['a photo held upright', 1080, 1920, '900 x 1600'],
  ['a small picture', 300, 200, '300 x 200'],
  ['a long screenshot', 1080, 8000, '720 x 5333'],
  ['a very long one, which iPhones could not draw', 1000, 50_000, '578 x 28896'],
])('makes %s no smaller than it has to be', async (_, width, height, drawn) => {
  vi.stubGlobal('createImageBitmap', async () => ({ width, height, close() {} }))
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({
    fillRect() {},
    drawImage() {},
  } as never)
  const draw = vi
    .spyOn(HTMLCanvasElement.prototype, 'toBlob')
    .mockImplementation((done) => done(new Blob(['x'])))
  chosen = [photo('wiring.png')]
  await pick({ from: 'album' })
  const canvas = draw.mock.contexts[0] as HTMLCanvasElement
  expect(`${canvas.width} x ${canvas.height}`).toBe(drawn)
})
