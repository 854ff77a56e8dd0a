import { Blob as RealBlob } from 'node:buffer'
import { beforeEach, expect, it, vi } from 'vitest'
import { nameOf } from './files'
import { pick } from './images'

let chosen: File[] = []

beforeEach(() => {
  // The database in memory copies only real ones.
  vi.stubGlobal('Blob', RealBlob)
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
  vi.stubGlobal('createImageBitmap', () => Promise.reject(new Error('no picture')))
  chosen = [photo('rope.jpg'), away('hook.jpg'), photo('brake.jpg', ''), photo('motor.jpg')]
  const pictures = await pick({ from: 'album', count: 9 })
  expect(pictures.map((file) => nameOf(file).split('-')[0])).toEqual(['rope', 'motor'])
  chosen = [away('hook.jpg')]
  await expect(pick({ from: 'album' })).rejects.toThrow()
})
