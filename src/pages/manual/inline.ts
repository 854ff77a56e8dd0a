/** Code spans, images, links and emphasis within a line. */
import { escapeHtml } from '@/utils/text/escape-html'

/** What is written already stands aside as one character that no text uses: nothing finds marks in it. */
const placeholder = (index: number) => String.fromCodePoint(0xf0000 + index)

/** The last piece first: one that was made around others brings theirs along. */
export const restoreMarkdownPlaceholders = (html: string, pieces: readonly string[]): string =>
  pieces.reduceRight((text, piece, index) => text.replaceAll(placeholder(index), () => piece), html)

const image = /!\[([^\]]*)\]\(([^)\s]+)(?:\s+"[^"]*")?\)/g
const link = /\[([^\]]+)\]\(([^)\s]+)(?:\s+"[^"]*")?\)/g
const emphases: [mark: RegExp, written: string][] = [
  [/\*\*([^*]+)\*\*/g, '<strong>$1</strong>'],
  [/__([^_]+)__/g, '<strong>$1</strong>'],
  [/~~([^~]+)~~/g, '<del>$1</del>'],
  [/(^|[^*])\*([^*\n]+)\*(?!\*)/g, '$1<em>$2</em>'],
  [/(^|[^_])_([^_\n]+)_(?!_)/g, '$1<em>$2</em>'],
]

export function renderInlineMarkdown(text: string): string {
  const pieces: string[] = []
  const protect = (html: string) => placeholder(pieces.push(html) - 1)
  const plain = text
    .replace(/`([^`]+)`/g, (_, code: string) => protect(`<code>${escapeHtml(code)}</code>`))
    .replace(image, (_, alt: string, address: string) =>
      protect(`<img src="${escapeHtml(address)}" alt="${escapeHtml(alt)}">`),
    )
    .replace(link, (_, words: string, address: string) =>
      protect(`<a href="${escapeHtml(address)}">${escapeHtml(words)}</a>`),
    )
  const marked = emphases.reduce((html, [mark, written]) => html.replace(mark, written), escapeHtml(plain))
  return restoreMarkdownPlaceholders(marked, pieces)
}
