/*
 * Reads the bytes of `wav` back to check its header fields and how it clips samples.
 */
import { expect, it } from 'vitest'
import { wav } from './recorder'

it('writes 16-bit mono at 16 kHz, cut at full volume', async () => {
  const view = new DataView(await wav(new Float32Array([0, 2, -1])).arrayBuffer())
  expect([view.getUint16(22, true), view.getUint32(24, true), view.getUint16(34, true)]).toEqual([
    1, 16000, 16,
  ])
  // 2 is cut to 1, hence 32767.
  expect([44, 46, 48].map((offset) => view.getInt16(offset, true))).toEqual([0, 32767, -32767])
  expect(view.getUint32(4, true)).toBe(view.byteLength - 8)
})
