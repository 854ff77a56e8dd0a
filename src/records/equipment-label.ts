/** What the label of an equipment says, whatever it was made from. */

/** The text without its percent-encoding, also when it was encoded twice. */
export function decodeScanned(text: string): string {
  let decoded = text.trim()
  for (let step = 0; step < 2; step += 1) {
    try {
      const next = decodeURIComponent(decoded)
      if (!next || next === decoded) break
      decoded = next
    } catch {
      break
    }
  }
  return decoded
}

/** The words under which the equipment may be known: the text itself, and the id in a link or a marker. */
export function scanKeywords(scanned: string): string[] {
  const texts = [scanned.trim(), decodeScanned(scanned)].filter(Boolean)
  const found = texts.flatMap((text) => [
    /equipment[_\-:/]?([^/?&#]+)/i.exec(text)?.[1],
    /[?&](?:equipment_id|equipmentid|id)=([^&#]*)/i.exec(text)?.[1],
    text.split('/').map(decodeScanned).filter(Boolean).at(-1),
  ])
  return [...new Set([...texts, ...found.map((word) => decodeScanned(word ?? ''))])].filter(Boolean)
}
