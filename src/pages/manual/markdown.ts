/** Cuts a chapter into blocks and writes each as HTML: a small markdown dialect. */
import { writeLog } from '@/utils/log'
import { decorateHtml } from './decorate'
import { escapeHtml } from '@/utils/text/escape-html'
import { renderInlineMarkdown } from './inline'

export type MarkdownToken = { raw: string } & (
  | { type: 'heading'; depth: number; text: string }
  | { type: 'paragraph' | 'hr' | 'blockquote' | 'html' }
  | { type: 'code'; text: string }
  | { type: 'table'; header: string[]; rows: string[][] }
  | { type: 'list'; ordered: boolean; items: string[] }
)

// --- Lines

const blank = /^\s*$/
const fence = /^```/
/**
 * After one to six signs a blank must follow, so "#a" is no heading. Signs at the end stay in the
 * text: "## b ##" gives "b ##".
 */
const heading = /^(#{1,6})\s+([^]*)$/
/**
 * Three or more of one sign, with or without blanks between. \1 asks for the same sign again, so
 * "-*-" fails.
 */
const rule = /^ {0,3}([-*_])(?:\s*\1){2,}\s*$/
/**
 * The first group is the number and exists only for ordered items; the second is the text.
 */
const item = /^\s*(?:[-+*]|(\d+)\.)\s+([^]*)$/
/**
 * One cell with its bar must be followed by another cell, so "--|:--:" fits and "| --- |" doesn't.
 */
const separator = /^\s*\|?(?:\s*:?-+:?\s*\|)+\s*:?-+:?\s*\|?\s*$/
/**
 * Asks for an opening tag: a line that starts with "</div>" begins no block.
 */
const html = /^\s*<[a-z][\w-]*(?:>|\s[^>]*>)/i

export const isMarkdownBlankLine = (line = ''): boolean => blank.test(line)
export const isMarkdownFence = (line = ''): boolean => fence.test(line)
export const isMarkdownHeading = (line = ''): boolean => heading.test(line)
export const isMarkdownHr = (line = ''): boolean => rule.test(line)
export const isMarkdownBlockquote = (line = ''): boolean => line.startsWith('>')
export const isMarkdownListItem = (line = ''): boolean => item.test(line)
export const isMarkdownTableSeparator = (line = ''): boolean => separator.test(line)
export const isMarkdownHtmlBlock = (line = ''): boolean => html.test(line)
export const isMarkdownTableHeader = (line = '', next = ''): boolean =>
  line.includes('|') && isMarkdownTableSeparator(next)
/**
 * Tells where a paragraph ends. A kind of block that tokenAt knows but this doesn't would be
 * swallowed by the paragraph above it.
 */
export const isMarkdownSpecialBlockStart = (line = '', next = ''): boolean =>
  isMarkdownFence(line) ||
  isMarkdownHeading(line) ||
  isMarkdownHr(line) ||
  isMarkdownBlockquote(line) ||
  isMarkdownListItem(line) ||
  isMarkdownTableHeader(line, next) ||
  isMarkdownHtmlBlock(line)

/**
 * The outer bars are optional: "| a | b |" and "a | b" both give a and b.
 */
export const splitMarkdownTableRow = (line: string): string[] =>
  line
    .trim()
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split('|')
    .map((cell) => cell.trim())

// --- Blocks

export function tokenizeMarkdown(text: string): MarkdownToken[] {
  const lines = text.replace(/\r\n?/g, '\n').split('\n')
  const tokens: MarkdownToken[] = []
  let at = 0
  /** The lines from here on, as long as they belong. The first one does. */
  function take(belongs: (line: string, next?: string) => boolean): string[] {
    // The first line is taken without asking, so each call moves on and the loop below comes to an
    // end.
    const from = at++
    // Asks about each line once, in order, and stops at the first refusal. The callbacks for
    // tables, code and lists keep state between lines and rely on this.
    while (at < lines.length && belongs(lines[at]!, lines[at + 1])) at++
    return lines.slice(from, at)
  }
  while (at < lines.length) {
    const line = lines[at]!
    if (isMarkdownBlankLine(line)) at++
    else tokens.push(tokenAt(line, lines[at + 1], take))
  }
  return tokens
}

type Take = (belongs: (line: string, next?: string) => boolean) => string[]

/**
 * The first kind that fits wins, so the order of the tests is part of the dialect.
 */
function tokenAt(line: string, next: string | undefined, take: Take): MarkdownToken {
  if (isMarkdownFence(line)) return codeToken(take)
  const [, marks, text] = heading.exec(line) ?? []
  if (marks) return { type: 'heading', raw: take(never)[0]!, depth: marks.length, text: text!.trim() }
  // Has to come before the list, because "* * *" fits an item too.
  if (isMarkdownHr(line)) return { type: 'hr', raw: take(never)[0]! }
  if (isMarkdownTableHeader(line, next)) {
    // The first line asked about is the separator, which the table test has already seen. Later
    // rows belong while they hold a bar.
    let isSeparator = true
    const raw = take((row) => {
      const belongs = isSeparator || (!isMarkdownBlankLine(row) && row.includes('|'))
      isSeparator = false
      return belongs
    })
    // The gap skips the separator. Rows keep their own number of cells, even when the header has
    // fewer.
    const [header, , ...rows] = raw.map(splitMarkdownTableRow)
    return { type: 'table', raw: raw.join('\n'), header: header!, rows }
  }
  if (isMarkdownBlockquote(line)) {
    // One blank after the sign goes with it: "> a" and ">b" give "a" and "b".
    const quoted = take(isMarkdownBlockquote).map((one) => one.replace(/^>\s?/, ''))
    return { type: 'blockquote', raw: quoted.join('\n') }
  }
  if (isMarkdownListItem(line)) return listToken(line, take)
  if (isMarkdownHtmlBlock(line)) {
    // Runs to the next blank line, whatever stands between.
    return { type: 'html', raw: take((one) => !isMarkdownBlankLine(one)).join('\n') }
  }
  // Needs the line after as well, since a table shows only by its second line.
  const words = take((one, after) => !isMarkdownBlankLine(one) && !isMarkdownSpecialBlockStart(one, after))
  return { type: 'paragraph', raw: words.join('\n') }
}
const never = () => false

/** Up to the next fence, or to the end of the text. */
function codeToken(take: Take): MarkdownToken {
  let isClosed = false
  const raw = take((line) => {
    // Read before the flag changes, so the closing fence still belongs and the line after it
    // doesn't.
    const belongs = !isClosed
    isClosed ||= isMarkdownFence(line)
    return belongs
  })
  // Without a closing fence the last line is code and stays. The opening line goes, along with a
  // language named there.
  return { type: 'code', raw: raw.join('\n'), text: raw.slice(1, isClosed ? -1 : undefined).join('\n') }
}

/** Items of the other kind, and indented lines, go on with the item before them. */
function listToken(first: string, take: Take): MarkdownToken {
  const isOrdered = (line: string) => item.exec(line)?.[1] !== undefined
  const ordered = isOrdered(first)
  const items: string[] = []
  // Collects while it decides. In "1. a", "   - b", "2. c" the middle line is of the other kind
  // but indented, so the first item becomes "a\n- b".
  const read = (line: string): boolean => {
    const text = item.exec(line)?.[2]
    if (text !== undefined && isOrdered(line) === ordered) items.push(text)
    else if (/^\s{2,}\S/.test(line) && items.at(-1)) items[items.length - 1] += `\n${line.trim()}`
    else return false
    return true
  }
  // take doesn't ask about the first line, so it is read here.
  read(first)
  const raw = take(read)
  return {
    type: 'list',
    raw: raw.join('\n'),
    ordered,
    items: items.map((text) => text.trim()).filter(Boolean),
  }
}

// --- HTML

const inLines = (text: string) => renderInlineMarkdown(text).replaceAll('\n', '<br>')
/**
 * Puts the content in as it is; callers escape their text first.
 */
const element = (name: string, content: string) => `<${name}>${content}</${name}>`
const cells = (name: string, row: string[]) =>
  element('tr', row.map((cell) => element(name, renderInlineMarkdown(cell))).join(''))

export function renderMarkdownToken(token?: MarkdownToken): string {
  if (!token) return ''
  switch (token.type) {
    case 'heading':
      // Keeps the name within h1 to h6, also for tokens that tokenizeMarkdown didn't make.
      return element(`h${Math.min(6, Math.max(1, token.depth || 1))}`, renderInlineMarkdown(token.text))
    case 'blockquote':
      return element('blockquote', inLines(token.raw))
    case 'code':
      return element('pre', element('code', escapeHtml(token.text)))
    case 'hr':
      return '<hr>'
    case 'html':
      // Neither escaped nor searched for marks: "**a**" inside keeps its stars.
      return token.raw
    case 'list':
      return element(
        token.ordered ? 'ol' : 'ul',
        token.items.map((text) => element('li', inLines(text))).join(''),
      )
    case 'table': {
      const { header, rows } = token
      const head = header.length ? element('thead', cells('th', header)) : ''
      // A table with only a header gets no empty tbody.
      const body = rows.length ? element('tbody', rows.map((row) => cells('td', row)).join('')) : ''
      return element('table', head + body)
    }
    default:
      return element('p', inLines(token.raw))
  }
}

/** The whole text as HTML. `base` is the address that it came from. */
export function renderMarkdown(text: string, base: string): string {
  if (!text) return ''
  try {
    // Looks and addresses are written once, over the joined blocks.
    return decorateHtml(tokenizeMarkdown(text).map(renderMarkdownToken).join(''), base)
  } catch (error) {
    writeLog('warn', 'pages/manual/manual', '[Manual] Markdown 渲染失败，降级为纯文本:', error)
    // Escaping comes first, or the breaks would be shown as text.
    const plain = escapeHtml(text).replaceAll('\n', '<br>')
    return `<p style="font-size:16px;line-height:1.9;color:#1f2937;white-space:normal;">${plain}</p>`
  }
}
