/**
 * What a lesson or a manual chapter may draw. Its text comes from whoever may write one, so only known elements pass,
 * with the styles that shape a text: nothing runs, asks for a password or lies over the app.
 */
import filter from 'dompurify'
import { resolveFileUrl } from '@/utils/session/server-address'

const elements =
  'p br hr div span section article h1 h2 h3 h4 h5 h6 ul ol li dl dt dd blockquote pre code kbd strong b em i u s del ins sub sup small mark a img figure figcaption table caption thead tbody tfoot tr th td'
const attributes = 'alt colspan height href rowspan src start style title width'
/** Anything with another scheme isn't an address that a text needs. */
const addresses = /^(?:https?:|mailto:|tel:|[^a-z]|[a-z\d+.-]*(?:[^a-z\d+.:-]|$))/i

const styles =
  /^(?:color|background-color|border(?!-image).*|border-radius|display|float|font-(?:size|style|weight)|line-height|list-style-type|(?:max-|min-)?width|margin-.*|overflow-wrap|padding-.*|text-(?:align|indent|wrap.*|decoration.*)|vertical-align|white-space.*|word-break)$/
/** Addresses would be fetched, and what goes below zero reaches over its neighbours. */
const isPlain = (value: string) => !/url\(|image|var\(|(?:^|[\s(,])-[\d.]/i.test(value)

/** Sizes in pixels follow the text size that the system asks for. */
const scaled = (name: string, value: string) =>
  name === 'font-size' && /^[\d.]+p[xt]$/.test(value) ? `calc(${value} * var(--text-scale))` : value

/** Read from what the browser made of it: escapes and comments can't hide a property. */
function shapingStyles(style: CSSStyleDeclaration): string {
  return Array.from(style)
    .filter((name) => styles.test(name) && isPlain(style.getPropertyValue(name)))
    .map((name) => `${name}:${scaled(name, style.getPropertyValue(name))}`)
    .join(';')
}

filter.addHook('afterSanitizeAttributes', (element) => {
  if (!(element instanceof Element)) return
  if (element.hasAttribute('style')) {
    element.setAttribute('style', shapingStyles((element as HTMLElement).style))
  }
  const source = element.getAttribute('src')
  if (source) element.setAttribute('src', /^data:/i.test(source) ? source : resolveFileUrl(source))
})

/** The text as it may be drawn. It isn't written out again: another reading could find more in it. */
export function cleanHtml(html: string): DocumentFragment {
  const clean =
    filter.sanitize(html, {
      ALLOWED_TAGS: elements.split(' '),
      ALLOWED_ATTR: attributes.split(' '),
      ALLOWED_URI_REGEXP: addresses,
      ALLOW_ARIA_ATTR: false,
      ALLOW_DATA_ATTR: false,
      RETURN_DOM_FRAGMENT: true,
    }) ?? document.createDocumentFragment()
  // A picture without an address would be waited for.
  for (const picture of clean.querySelectorAll<HTMLImageElement>('img:not([src])'))
    picture.replaceWith(picture.alt)
  return clean
}
