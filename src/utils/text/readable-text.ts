const names =
  'p|br|hr|div|span|h[1-6]|ul|ol|li|table|thead|tbody|tr|td|th|a|img|strong|b|em|i|u|blockquote|pre'
/** "<5 mm" and "a<b" are no markup. */
const markup = new RegExp(`</?(?:${names})(?:\\s[^<>]*=[^<>]*)?\\s*/?>`, 'i')
const lines = 'p, br, hr, div, h1, h2, h3, h4, h5, h6, li, tr, blockquote, pre'

/** What was written as a web page, as plain lines; any other text as it stands. */
export function readableText(text: string): string {
  if (!markup.test(text)) return text
  const { body } = new DOMParser().parseFromString(text, 'text/html')
  for (const hidden of body.querySelectorAll('script, style')) hidden.remove()
  for (const list of body.querySelectorAll('ul, ol')) {
    const isNumbered = list.tagName === 'OL'
    ;[...list.children].forEach((item, index) => item.prepend(isNumbered ? `${index + 1}. ` : '• '))
  }
  for (const cell of body.querySelectorAll('td, th')) cell.append(' ')
  for (const line of body.querySelectorAll(lines)) {
    line.before('\n')
    line.after('\n')
  }
  return (body.textContent ?? '').replace(/\s*\n\s*/g, '\n').trim()
}
