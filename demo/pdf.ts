/** Writes a small PDF file in a font that every viewer has. */
const escape = (text: string) => text.replaceAll(/[\\()]/g, String.raw`\$&`)

/**
 * The title stands at 770 and the lines follow 26 points apart, from 744 down to 94, so a full
 * page ends above the lower edge.
 */
const linesOnPage = 26

interface Content {
  title: string
  lines: string[]
  /** What begins on a page of its own. */
  sections?: string[][]
}

/**
 * An empty list still gives one page; 27 lines give two.
 */
const pagesOf = (lines: string[]) =>
  Array.from({ length: Math.max(1, Math.ceil(lines.length / linesOnPage)) }, (_, index) =>
    lines.slice(index * linesOnPage, (index + 1) * linesOnPage),
  )

export function createPdf({ title, lines, sections = [] }: Content): Uint8Array<ArrayBuffer> {
  // Catalog, list of pages and font come first, then each page with its content.
  const pageNumber = (index: number) => 4 + index * 2
  // Page 0 is object 4 with its content in object 5, page 1 is 6 and 7. The pairs are flattened in
  // this order below, so the numbers hold.
  const pages = [lines, ...sections].flatMap(pagesOf).map((page, index) => {
    const rows = page.map((line) => `(${escape(line)}) Tj T*`).join('\n')
    const content = `BT /F1 18 Tf 56 770 Td 26 TL (${escape(title)}) Tj T* /F1 11 Tf ${rows} ET`
    return [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents ${pageNumber(index) + 1} 0 R /Resources << /Font << /F1 3 0 R >> >> >>`,
      `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    ]
  })
  const kids = pages.map((_, index) => `${pageNumber(index)} 0 R`).join(' ')
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${kids}] /Count ${pages.length} >>`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
    ...pages.flat(),
  ]
  let file = '%PDF-1.4\n'
  // Offsets are counted in characters, which equal bytes because the file is written as latin1. An
  // entry must be exactly 20 bytes long, hence the padding and the space before the line break.
  const offsets = objects.map((body, index) => {
    const offset = file.length
    file += `${index + 1} 0 obj\n${body}\nendobj\n`
    return `${String(offset).padStart(10, '0')} 00000 n \n`
  })
  const start = file.length
  // Entry 0, the head of the free list, counts too.
  const size = objects.length + 1
  file += `xref\n0 ${size}\n0000000000 65535 f \n${offsets.join('')}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`
  return Uint8Array.from(Buffer.from(file, 'latin1'))
}
