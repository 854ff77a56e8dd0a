/** Writes a small PDF file: one page of text in a font that every viewer has. */
const escape = (text: string) => text.replaceAll(/[\\()]/g, String.raw`\$&`)

export function createPdf({ title, lines }: { title: string; lines: string[] }): Uint8Array<ArrayBuffer> {
  const rows = lines.map((line) => `(${escape(line)}) Tj T*`).join('\n')
  const content = `BT /F1 18 Tf 56 770 Td 26 TL (${escape(title)}) Tj T* /F1 11 Tf ${rows} ET`
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  ]
  let file = '%PDF-1.4\n'
  const offsets = objects.map((body, index) => {
    const offset = file.length
    file += `${index + 1} 0 obj\n${body}\nendobj\n`
    return `${String(offset).padStart(10, '0')} 00000 n \n`
  })
  const start = file.length
  const size = objects.length + 1
  file += `xref\n0 ${size}\n0000000000 65535 f \n${offsets.join('')}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`
  return Uint8Array.from(Buffer.from(file, 'latin1'))
}
