/** How large a page stands on the screen, and how finely it is drawn. */

/** In points. */
export interface PageSize {
  width: number
  height: number
}

/** Width and height in pixels of the layout; `scale`: pixels of the picture for each point. */
export interface PageBox extends PageSize {
  scale: number
}

export interface View {
  width: number
  zoom: number
  /** Device pixels for each pixel of the layout. */
  density: number
}

const margin = 16
const leastWidth = 280
/** A tiny page isn't blown up beyond this. */
const mostEnlarged = 3
const mostDensity = 3
/** Enlarged pages are drawn less finely from here on: the memory for their pictures grows with the square. */
const pictureWidth = 2600
/** Phones refuse larger pictures. */
const mostPixels = 4096 * 4096

export const leastZoom = 0.7
export const mostZoom = 4
export const zoomStep = 0.2

export const clampZoom = (zoom: number): number => Math.min(mostZoom, Math.max(leastZoom, zoom))

/** Whole pixels; what only a rounding error lifts above a number stays on it. */
export const roundUp = (length: number): number => Math.ceil(length - 1e-6)

export function boxOf(page: PageSize, { width: room, zoom, density }: View): PageBox {
  const fit = Math.min(Math.max(room - margin, leastWidth) / page.width, mostEnlarged) * zoom
  const width = page.width * fit
  const height = page.height * fit
  const fineness = Math.min(
    density,
    mostDensity,
    Math.max(1, pictureWidth / width),
    Math.sqrt(mostPixels / (width * height)),
  )
  return { width: roundUp(width), height: roundUp(height), scale: fit * fineness }
}
