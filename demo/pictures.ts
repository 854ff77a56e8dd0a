/** Drawings that stand for photographs of the equipment. */
const frame = (sky: string, drawing: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 400" width="640" height="400">
<rect width="640" height="400" fill="${sky}"/><rect y="330" width="640" height="70" fill="#94A3B8"/>${drawing}</svg>`

/**
 * x and y name the upper left corner, and y grows downwards. The ground begins at 330, so whatever
 * stands on it needs y plus height to be 330, like the legs of the crane with 124 + 206.
 */
const box = (x: number, y: number, width: number, height: number, fill: string) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="4" fill="${fill}"/>`

/**
 * The centre at 325 and the radius of 30 let a wheel reach from 295 to 355, so it overlaps the
 * ground. Only x varies: the gantry's leg from 130 to 152 has its wheel at 141, in the middle.
 */
const wheel = (x: number) =>
  `<circle cx="${x}" cy="325" r="30" fill="#1E293B"/><circle cx="${x}" cy="325" r="12" fill="#CBD5E1"/>`

/**
 * These three colours are shared, so a change shows in several drawings at once.
 */
const yellow = '#F59E0B'
const dark = '#334155'
const blue = '#2563EB'

/** A drawing that stands for somebody's hand. */
const hand = (path: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 120" width="300" height="120"><rect width="300" height="120" fill="#fff"/><path d="${path}" fill="none" stroke="#000" stroke-width="4"/></svg>`

/**
 * The keys are file names; the inspection test uses plate.svg in the address of a photo. SVG
 * paints in the order of the text, so a later box covers an earlier one: the doors of the lift
 * have to follow its shaft. The rows on the plate are 35 apart, and the last one ends at 247, well
 * within the plate's lower edge at 290.
 */
export const pictures: Record<string, string> = {
  'signature-customer.svg': hand('M20 80C60 10 80 110 110 60s40-40 60 0 40 20 110-30'),
  'signature-technician.svg': hand('M30 40l60 50 20-60 10 70 40-50 30 40 90-60'),
  'crane.svg': frame(
    '#E2E8F0',
    box(40, 90, 560, 34, yellow) +
      box(40, 124, 26, 206, dark) +
      box(574, 124, 26, 206, dark) +
      box(280, 74, 90, 26, blue) +
      box(322, 124, 6, 110, dark) +
      box(304, 234, 42, 24, yellow),
  ),
  'gantry.svg': frame(
    '#DBEAFE',
    box(60, 80, 520, 30, blue) +
      box(130, 110, 22, 220, blue) +
      box(470, 110, 22, 220, blue) +
      box(290, 66, 70, 24, yellow) +
      box(322, 110, 5, 80, dark) +
      box(250, 190, 150, 60, '#DC2626') +
      wheel(141) +
      wheel(481),
  ),
  'lift.svg': frame(
    '#F1F5F9',
    box(200, 50, 240, 280, '#CBD5E1') +
      box(220, 90, 98, 240, '#64748B') +
      box(322, 90, 98, 240, '#64748B') +
      box(290, 60, 60, 20, dark) +
      box(460, 190, 20, 44, dark),
  ),
  'machine.svg': frame(
    '#E0F2FE',
    box(150, 110, 340, 220, '#F8FAFC') +
      box(180, 140, 180, 130, '#7DD3FC') +
      box(390, 140, 74, 90, dark) +
      box(400, 150, 54, 34, blue) +
      box(150, 300, 340, 30, blue),
  ),
  'vehicle.svg': frame(
    '#FEF9C3',
    box(210, 220, 260, 90, yellow) +
      box(290, 120, 130, 100, dark) +
      box(306, 134, 98, 80, '#BAE6FD') +
      box(180, 80, 20, 240, dark) +
      box(90, 300, 100, 12, dark) +
      wheel(260) +
      wheel(430),
  ),
  'plate.svg': frame(
    '#CBD5E1',
    box(140, 90, 360, 200, '#F8FAFC') +
      [130, 165, 200, 235].map((y) => box(170, y, 120, 12, '#94A3B8') + box(310, y, 160, 12, dark)).join(''),
  ),
}

/** Kinds that a browser draws and never runs. */
export const isPicture = (type: string) => /^image\/(png|jpeg|webp|gif|avif|heic)$/.test(type)
