/*
 * Runs a whole scan with a faked camera, video and detector, in two rounds: the first finds no
 * code in the frame, the second finds two and must choose.
 */
import { expect, it, vi } from 'vitest'
import { openScanner, scan } from './scanner'

const detect = vi.hoisted(() => vi.fn())
vi.mock('./code-detector', () => ({ detector: async () => ({ detect }) }))

const code = (rawValue: string, x: number, y: number) => ({
  rawValue,
  boundingBox: new DOMRect(x - 50, y - 50, 100, 100),
})

it('reads the label in the frame, not its neighbours on the shelf', async () => {
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: async () => ({ getTracks: () => [] }) } })
  // On an upright phone, a wide picture shows its middle only.
  const video = Object.assign(document.createElement('video'), {
    play: async () => {},
    getBoundingClientRect: () => new DOMRect(0, 0, 390, 844),
  })
  Object.defineProperties(video, {
    srcObject: { writable: true },
    videoWidth: { value: 1280 },
    videoHeight: { value: 720 },
  })
  const frame = { clientWidth: 273, getBoundingClientRect: () => new DOMRect(58, 218, 273, 273) } as Element

  // The picture is scaled by 844 / 720, so the frame's middle lies near (640, 302) in the video
  // and reaches 116 each way; 500 is 140 off.
  detect.mockResolvedValueOnce([code('left of it', 500, 300), code('out of sight', 60, 300)])
  // 'above' is 82 off and taken first, then 'wanted' replaces it with 20.
  detect.mockResolvedValueOnce([code('above', 640, 220), code('wanted', 660, 310), code('below', 640, 700)])
  const scanned = scan()
  void openScanner.value!.watch(video, frame)
  expect(await scanned).toBe('wanted')
  expect(detect).toHaveBeenCalledTimes(2)
})
