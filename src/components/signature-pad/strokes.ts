/** A signature as it was drawn: upright, in pixels of its surface. */
export interface Point {
  x: number
  y: number
}
export type Stroke = Point[]
export interface Size {
  width: number
  height: number
}

/** The way of the finger below which it was a tap, or nothing that anybody could read. */
const leastWay = 24
/** Pixels of the picture for each one of the surface. */
const density = 2

export function isSignature(strokes: readonly Stroke[]): boolean {
  let way = 0
  for (const stroke of strokes) {
    stroke.forEach((point, at) => {
      const before = stroke[at - 1]
      if (before) way += Math.hypot(point.x - before.x, point.y - before.y)
    })
  }
  return way >= leastWay
}

/** The strokes on a surface of another size, as after the phone was turned: moved, and made smaller when they must be. */
export function fitInto(strokes: readonly Stroke[], { width, height }: Size): Stroke[] {
  const points = strokes.flat()
  const edges = (values: number[]) => [Math.min(...values), Math.max(...values)] as const
  const [left, right] = edges(points.map(({ x }) => x))
  const [top, bottom] = edges(points.map(({ y }) => y))
  if (!points.length || (left >= 0 && top >= 0 && right <= width && bottom <= height)) return [...strokes]
  const scale = Math.min(1, width / (right - left || 1), height / (bottom - top || 1))
  const into = (value: number, from: number, to: number, room: number) =>
    Math.min(Math.max(from * scale, 0), room - (to - from) * scale) + (value - from) * scale
  return strokes.map((stroke) =>
    stroke.map(({ x, y }) => ({ x: into(x, left, right, width), y: into(y, top, bottom, height) })),
  )
}

export function paint(context: CanvasRenderingContext2D, strokes: readonly Stroke[], scale: number): void {
  const { width, height } = context.canvas
  context.setTransform(1, 0, 0, 1, 0, 0)
  context.fillStyle = '#ffffff'
  context.fillRect(0, 0, width, height)
  context.scale(scale, scale)
  context.strokeStyle = '#000000'
  context.lineWidth = 2.6
  context.lineCap = 'round'
  context.lineJoin = 'round'
  context.beginPath()
  for (const [first, ...rest] of strokes) {
    if (!first) continue
    context.moveTo(first.x, first.y)
    // A dot is a line too short to be seen as one.
    for (const point of rest.length ? rest : [{ x: first.x + 0.01, y: first.y }])
      context.lineTo(point.x, point.y)
  }
  context.stroke()
}

/** The signature on a white ground, as a PNG. */
export async function picture(strokes: readonly Stroke[], { width, height }: Size): Promise<Blob> {
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * density)
  canvas.height = Math.round(height * density)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no surface to draw on')
  paint(context, strokes, density)
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!png) throw new Error('the picture could not be made')
  return png
}
