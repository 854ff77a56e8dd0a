/** A bold sign's width in em; the first kind that knows it decides. */
const kinds: [RegExp, number][] = [
  [/[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff00-\uff60\uffe0-\uffe6]/, 1],
  [/[MWmw%@—…]/, 0.92],
  [/[ ijltfrI.,:;'!|()/-]/, 0.42],
  [/[A-Z]/, 0.74],
]

/** How wide a bold text is, in em and rather too much: enough to choose a layout before anything is drawn. */
export function textWidth(text: string): number {
  let width = 0
  for (const sign of text) width += kinds.find(([signs]) => signs.test(sign))?.[1] ?? 0.63
  return Math.ceil(width * 10) / 10
}
