/** The QR code of an equipment, drawn on a canvas and kept as a picture. */
import { qrMatrix } from '@/platform/device/codes'
import { failure, isFailure } from '@/platform/failures'
import { create, remove, saveImage } from '@/platform/device/files'

/** The side of the drawing; the picture has twice as many pixels. */
const side = 220
const scale = 2
const margin = 2

interface Square {
  left: number
  top: number
  side: number
}

/** The dark squares of a code: whole pixels, overlapping rather than leaving gaps. */
export function darkSquares(matrix: readonly (readonly boolean[])[]): Square[] {
  const cell = side / (matrix.length + 2 * margin)
  const at = (index: number) => Math.round((index + margin) * cell)
  return matrix.flatMap((row, y) =>
    row.flatMap((isDark, x) => (isDark ? [{ left: at(x), top: at(y), side: Math.ceil(cell) }] : [])),
  )
}

/** Home's scanner decodes what it reads, so ids with any characters get through. */
export const codeBytes = (id: string): Uint8Array => new TextEncoder().encode(encodeURIComponent(id.trim()))

/** Throws when the id doesn't fit into a code. */
export function drawCode(canvas: HTMLCanvasElement, id: string): void {
  const squares = darkSquares(qrMatrix(codeBytes(id)))
  canvas.width = canvas.height = side * scale
  const context = canvas.getContext('2d')!
  context.scale(scale, scale)
  context.fillStyle = '#fff'
  context.fillRect(0, 0, side, side)
  context.fillStyle = '#111'
  for (const square of squares) context.fillRect(square.left, square.top, square.side, square.side)
}

/** As `saveImage`. A failure of the album itself counts as a refused permission. */
export async function savePicture(canvas: HTMLCanvasElement): Promise<boolean> {
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!picture) throw failure('failed')
  const name = `equipment-qr-${Date.now()}.png`
  const file = await create(picture, name)
  try {
    return await saveImage(file, name)
  } catch (error) {
    throw isFailure(error, 'unavailable', 'unsupported') ? error : failure('denied', error)
  } finally {
    void remove(file)
  }
}
