/** The tag that stands on the map for an equipment: its name in the colour of its status, with a pin below. */

export interface TagLook {
  name: string
  /** Reserved equipment is pale: its tag has dark words and an outline. */
  isPale: boolean
  /** #rrggbb */
  colour: string
  text: string
}

/** The drawing's own units; the map shows it smaller. */
const shownAt = 0.55
const height = 120
const margin = 12
const tag = { top: 10, height: 44, radius: 22, least: 80, most: 300 }
const dot = { x: 18, radius: 6 }
const textStart = dot.x + dot.radius + 2 + 10
const textEnd = 14
const pointer = 10
const pin = { y: tag.top + tag.height + pointer + 12, radius: 12, tail: 18 }
const white = 'rgba(255,255,255,0.95)'

const longestName = 12

/** Many names differ only by the number at their end: "Bridge… QD-01". */
export function truncateMarkerName(name: string): string {
  const characters = [...name.trim()]
  if (characters.length <= longestName) return characters.join('')
  const end = /\s\S*\d\S*$/.exec(name.trim())?.[0] ?? ''
  const room = longestName - [...end].length
  return room < 3
    ? `${characters.slice(0, longestName).join('')}…`
    : `${characters.slice(0, room).join('').trimEnd()}…${end}`
}

/** Other colours than #rrggbb stay as they are. */
export function darkenColor(colour: string, by = 0.18): string {
  const digits = /^#?([\da-f]{6})$/i.exec(colour)?.[1]
  if (!digits) return colour
  const parts = digits.match(/../g)!.map((part) => Math.round(Number.parseInt(part, 16) * (1 - by)))
  return `#${parts.map((part) => part.toString(16).padStart(2, '0')).join('')}`
}

/** How wide a tag is for its words, and the size at which the map shows the whole picture. */
export function tagSize(textWidth: number) {
  const width = Math.max(tag.least, Math.min(tag.most, textStart + Math.ceil(textWidth) + textEnd))
  return {
    tag: width,
    width: Math.round(shownAt * (width + 2 * margin)),
    height: Math.round(shownAt * height),
  }
}

type Context = CanvasRenderingContext2D

/** Three soft layers below the shape that `draw` fills. */
function drawSoftShadow(context: Context, draw: (down: number) => void): void {
  for (const [down, alpha] of [
    [6, 0.1],
    [4, 0.12],
    [2, 0.16],
  ] as const) {
    context.save()
    context.fillStyle = `rgba(0,0,0,${alpha})`
    draw(down)
    context.restore()
  }
}

function circle(context: Context, x: number, y: number, radius: number, fill: string): void {
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fillStyle = fill
  context.fill()
}

function drawTag(context: Context, { name, isPale, colour, text }: TagLook, width: number): void {
  const shape = (down = 0) => {
    context.beginPath()
    const middle = tag.top + tag.radius + down
    context.arc(margin + tag.radius, middle, tag.radius, Math.PI / 2, -Math.PI / 2)
    context.arc(margin + width - tag.radius, middle, tag.radius, -Math.PI / 2, Math.PI / 2)
    context.closePath()
  }
  drawSoftShadow(context, (down) => {
    shape(down)
    context.fill()
  })
  const ground = context.createLinearGradient(margin, 0, margin + width, 0)
  ground.addColorStop(0, darkenColor(colour, 0.1))
  ground.addColorStop(1, colour)
  shape()
  context.fillStyle = ground
  context.fill()
  if (isPale) {
    context.lineWidth = 1
    context.strokeStyle = 'rgba(0,0,0,0.18)'
    context.stroke()
  }
  const middle = tag.top + tag.height / 2
  circle(context, margin + dot.x, middle, dot.radius + 2, white)
  circle(context, margin + dot.x, middle, dot.radius, isPale ? '#bfbfbf' : 'rgba(255,255,255,0.22)')
  context.fillStyle = text
  context.textAlign = 'left'
  context.textBaseline = 'middle'
  context.fillText(name, margin + textStart, middle, width - textStart - textEnd)
}

function drawPin(context: Context, colour: string, x: number): void {
  const bottom = tag.top + tag.height
  context.beginPath()
  context.moveTo(x - pointer, bottom)
  context.lineTo(x + pointer, bottom)
  context.lineTo(x, bottom + pointer)
  context.fillStyle = colour
  context.fill()

  const { y, radius, tail } = pin
  const head = (down = 0) => {
    context.beginPath()
    context.arc(x, y + down, radius, 0, 2 * Math.PI)
  }
  const point = (down = 0) => {
    context.beginPath()
    context.moveTo(x - radius / 2, y + 0.6 * radius + down)
    context.quadraticCurveTo(x, y + radius + tail + down, x + radius / 2, y + 0.6 * radius + down)
    context.closePath()
  }
  drawSoftShadow(context, (down) => {
    for (const shape of [head, point]) {
      shape(down)
      context.fill()
    }
  })
  context.fillStyle = colour
  context.strokeStyle = white
  context.lineWidth = 3
  for (const shape of [head, point]) {
    shape()
    context.fill()
    context.stroke()
  }
  circle(context, x, y, 4, white)
}

export interface TagPicture {
  /** For <img>. */
  path: string
  w: number
  h: number
}

/** Null when the device can't draw it. `density`: how many dots of the screen make a pixel. */
export function generateMarkerTagIcon(
  canvas: HTMLCanvasElement,
  look: TagLook,
  font: string,
  density: number,
): TagPicture | null {
  const context = canvas.getContext('2d')
  if (!context) return null
  context.font = font
  const size = tagSize(context.measureText(look.name).width)
  // A new size empties the canvas and forgets the font.
  canvas.width = Math.round(size.width * density)
  canvas.height = Math.round(size.height * density)
  context.scale(shownAt * density, shownAt * density)
  context.font = font
  drawTag(context, look, size.tag)
  drawPin(context, look.colour, margin + size.tag / 2)
  // So small a picture is written faster than one waits for a file of it.
  return { path: canvas.toDataURL(), w: size.width, h: size.height }
}
