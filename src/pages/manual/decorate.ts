/** The look of a chapter, written into its elements, and the whole addresses of pictures and links. */
import { resolveFileUrl } from '@/utils/session/server-address'

/**
 * Shared by ul and ol, which differ only in their marks.
 */
const list = 'padding-left:22px;margin:0 0 16px;color:#1f2937;'
/**
 * Element names with their declarations. Pictures and links stand apart, because their tags need
 * an address as well as a look.
 */
const looks: Record<string, string> = {
  h1: 'font-size:30px;font-weight:700;line-height:1.4;color:#0f172a;margin:0 0 20px;',
  h2: 'font-size:24px;font-weight:700;line-height:1.5;color:#111827;margin:28px 0 16px;',
  h3: 'font-size:20px;font-weight:600;line-height:1.5;color:#1f2937;margin:22px 0 14px;',
  h4: 'font-size:18px;font-weight:600;line-height:1.5;color:#334155;margin:18px 0 12px;',
  p: 'font-size:16px;line-height:1.9;color:#1f2937;margin:0 0 16px;',
  ul: list,
  ol: list,
  li: 'margin:0 0 8px;line-height:1.8;',
  blockquote:
    'margin:0 0 16px;padding:12px 16px;border-radius:12px;background:#eff6ff;color:#334155;border-left:4px solid #2563eb;',
  pre: 'margin:0 0 16px;padding:16px;border-radius:12px;background:#0f172a;color:#e2e8f0;overflow:auto;white-space:pre-wrap;font-size:13px;line-height:1.6;',
  code: 'padding:2px 6px;border-radius:6px;background:#f1f5f9;color:#0f172a;font-size:13px;',
  table: 'width:100%;border-collapse:collapse;margin:0 0 16px;background:#ffffff;',
  th: 'padding:10px 12px;border:1px solid #e2e8f0;background:#f8fafc;text-align:left;font-size:14px;font-weight:600;color:#0f172a;',
  td: 'padding:10px 12px;border:1px solid #e2e8f0;font-size:14px;line-height:1.7;color:#334155;vertical-align:top;',
  hr: 'border:0;border-top:1px solid #e2e8f0;margin:24px 0;',
  strong: 'font-weight:700;color:#0f172a;',
  em: 'font-style:italic;',
}
/**
 * Takes back what looks.code sets, for code that already stands in the box of its pre.
 */
const codeInPre = 'padding:0;background:transparent;color:inherit;font-size:inherit;'
const pictures = 'display:block;max-width:100%;height:auto;border-radius:14px;margin:16px 0;'
const links = 'color:#2563eb;text-decoration:underline;word-break:break-all;'

// --- Attributes, as they stand in an opening tag

/** The first one in double quotes, else the first in single ones. */
function findAttribute(attributes: string, name: string) {
  for (const quote of ['"', "'"]) {
    const found = new RegExp(`${name}\\s*=\\s*${quote}([^${quote}]*)${quote}`, 'i').exec(attributes)
    // The attribute exactly as it was found, so that callers can replace that piece. An empty
    // value still counts as found, unlike no attribute at all.
    if (found) return { written: found[0], value: found[1]! }
  }
  return null
}

export const getAttrValue = (attributes: string, name: string): string =>
  findAttribute(attributes, name)?.value ?? ''

/**
 * An empty value changes nothing, so a link without an address gets no empty href. The new text
 * comes from a function, because a "$&" in a plain replacement string would be read as a pattern.
 */
export function replaceOrAddAttr(attributes: string, name: string, value: string): string {
  if (!value) return attributes
  const old = findAttribute(attributes, name)
  const next = `${name}="${value}"`
  return old ? attributes.replace(old.written, () => next) : `${attributes} ${next}`
}

/** What comes later wins: a chapter's own colours give way to the manual's. */
export function appendStyle(attributes: string, declarations: string): string {
  const old = findAttribute(attributes, 'style')
  if (!old) return `${attributes} style="${declarations}"`
  const { value, written } = old
  // Closes the last declaration before more are added: "color:red" and "font-style:italic;" become
  // "color:red;font-style:italic;". An empty style needs no ";".
  const end = value && !value.trim().endsWith(';') ? ';' : ''
  return attributes.replace(written, () => `style="${value}${end}${declarations}"`)
}

/**
 * After the name comes a blank or ">", so "p" leaves <pre> alone and "th" leaves <thead> alone.
 */
const openings = (name: string) => new RegExp(`<${name}(\\s[^>]*)?>`, 'gi')

export const injectStyleIntoTag = (html: string, name: string, declarations: string): string =>
  html.replace(
    openings(name),
    (_, attributes: string = '') => `<${name}${appendStyle(attributes, declarations)}>`,
  )

// --- Addresses

/** An absolute address. One without a leading "/" is meant beside the chapter that names it. */
export function resolveAssetUrl(address: string, base: string): string {
  const wanted = address.trim()
  // Addresses that are whole already, and anchors within the page, stay as they are. An empty one
  // stays empty.
  if (!wanted || /^(?:data:|#|https?:\/\/)/i.test(wanted)) return wanted
  if (wanted.startsWith('/')) return resolveFileUrl(wanted)
  try {
    return new URL(wanted, base).href
  } catch {
    // URL throws when the base is not absolute. The folder is then cut from the base as text:
    // "/en/01.md" and "./i.png" give "/en/i.png".
    return base.slice(0, base.lastIndexOf('/') + 1) + wanted.replace(/^\.\//, '')
  }
}

/**
 * Each step rewrites the text that the step before it left. The code look has to be there before
 * the step for pre, as the later declaration wins.
 */
export function decorateHtml(html: string, base: string): string {
  const withAddress = (text: string, name: string, attribute: string, declarations: string) =>
    text.replace(openings(name), (_, attributes: string = '') => {
      const address = resolveAssetUrl(getAttrValue(attributes, attribute), base)
      return `<${name}${appendStyle(replaceOrAddAttr(attributes, attribute, address), declarations)}>`
    })
  // These go with their content before any look is written. [^] also matches line breaks, and the
  // lazy count stops at the first closing tag.
  const plain = html.replace(/<script[^]*?<\/script>/gi, '').replace(/<style[^]*?<\/style>/gi, '')
  const styled = Object.entries(looks)
    .reduce((text, [name, look]) => injectStyleIntoTag(text, name, look), plain)
    .replace(
      /(<pre(?:\s[^>]*)?>)<code(\s[^>]*)?>/gi,
      (_, pre: string, attributes: string = '') => `${pre}<code${appendStyle(attributes, codeInPre)}>`,
    )
  return withAddress(withAddress(styled, 'img', 'src', pictures), 'a', 'href', links)
}
