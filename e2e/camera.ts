import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { encode } from 'uqr'

const width = 640
const height = 480

/** A film of one picture, a printed code, for Chromium to see in place of a camera. Answers its path in the folder. */
export function filmOf(text: string, folder: string): string {
  const { data, size } = encode(text, { border: 4 })
  const scale = Math.floor(height / size)
  const left = Math.floor((width - size * scale) / 2)
  const top = Math.floor((height - size * scale) / 2)
  const brightness = Buffer.alloc(width * height, 235)
  for (let y = 0; y < size * scale; y += 1) {
    for (let x = 0; x < size * scale; x += 1) {
      if (data[Math.floor(y / scale)]![Math.floor(x / scale)]) brightness[(top + y) * width + left + x] = 16
    }
  }
  const colour = Buffer.alloc((width * height) / 2, 128)
  mkdirSync(folder, { recursive: true })
  const path = join(folder, 'label.y4m')
  const head = `YUV4MPEG2 W${width} H${height} F10:1 Ip A1:1 C420\n`
  const frame = Buffer.concat([Buffer.from('FRAME\n'), brightness, colour])
  writeFileSync(path, Buffer.concat([Buffer.from(head), frame, frame]))
  return path
}
