/** Without the emoji that some texts begin with: an icon takes its place, which every device can draw. */
export const withoutSymbol = (text: string): string => text.replace(/^[^\p{L}\p{N}]+/u, '').trim()
