/** Fetches a chapter, and cuts it into the blocks that the reader draws. */
import { request } from '@/platform/network/http'
import * as store from '@/platform/storage/store'
import { noReply, RequestError } from '@/utils/server/request-error'
import { isSuccess } from '@/utils/server/request-send'
import { isOwnServer, resolveFileUrl } from '@/utils/session/server-address'
import { storedToken } from '@/utils/session/session-headers'
import { renderMarkdown, tokenizeMarkdown } from './markdown'

export type DocsLocale = 'zh' | 'en' | 'ja'

/**
 * Only the start of the code counts: "en-US" gives "en", " JA " gives "ja". Anything else, and an
 * empty code, gives "zh".
 */
export function normalizeDocsLocale(code = ''): DocsLocale {
  const language = code.trim().toLowerCase()
  if (language.startsWith('en')) return 'en'
  return language.startsWith('ja') ? 'ja' : 'zh'
}

/**
 * The file names hold Chinese characters, so they are encoded for the address.
 */
export const buildChapterPath = (locale: DocsLocale, file: string): string =>
  `/static/docs/${locale}/${encodeURIComponent(file)}`

/**
 * Token and tenant go only to the own server. Where one is absent, the spread adds no header.
 */
function getRequestHeaders(url: string): Record<string, string> {
  const token = isOwnServer(url) && storedToken()
  const tenant = isOwnServer(url) && store.get('kalvio_tenant_id')
  return {
    Accept: 'text/markdown,text/plain,*/*',
    ...(token && { Authorization: `Bearer ${token}` }),
    ...(tenant && { 'X-Tenant-ID': tenant }),
  }
}

/**
 * In lower case, because they are compared with lowered text.
 */
const shellMarks = [
  '<!doctype html',
  '<html',
  '<head>',
  '<body',
  '<div id="app"></div>',
  '<script type="module"',
  '/@vite/client',
]

/** Servers answer what they don't have with the page of an app. */
export function isLikelyHtmlDocument(body: string, headers: Record<string, string>): boolean {
  // A mark counts only when it stands whole within the first 600 characters. A chapter that shows
  // "<html" further down is still a chapter.
  const start = body.slice(0, 600).toLowerCase()
  return (
    Boolean(headers['content-type']?.toLowerCase().includes('text/html')) ||
    shellMarks.some((mark) => start.includes(mark))
  )
}

/** What a web page in a chapter's place rejects with. */
const isShell = (error: unknown) => error instanceof RequestError && error.message === 'HTML_SHELL_RESPONSE'
export const isMissing = (error: unknown): boolean =>
  isShell(error) || (error instanceof RequestError && error.status === 404)

async function fetchMarkdown(url: string): Promise<string> {
  const reply = await request({ url, headers: getRequestHeaders(url), as: 'text' }).catch(
    (error: unknown) => {
      // Only a request that rejects comes here; a reply with a bad status is judged below.
      throw noReply(error, '')
    },
  )
  if (!isSuccess(reply.status)) throw new RequestError(`HTTP ${reply.status}`, reply.status)
  if (isLikelyHtmlDocument(reply.body, reply.headers)) {
    // isShell knows this error by its message, so the two texts must stay the same.
    throw new RequestError('HTML_SHELL_RESPONSE', reply.status)
  }
  return reply.body
}

interface ManualDocument {
  /** The language that it is written in. */
  locale: DocsLocale
  /**
   * Where the text really came from: after the step to Chinese it is the Chinese address, and
   * relative pictures are meant beside it.
   */
  url: string
  text: string
}

/** Only a chapter that the language lacks comes in Chinese: a lost reply says nothing about it. */
export async function readChapter(file: string, locale: DocsLocale): Promise<ManualDocument> {
  const url = resolveFileUrl(buildChapterPath(locale, file))
  try {
    return { locale, url, text: await fetchMarkdown(url) }
  } catch (error) {
    // The second call has the locale "zh" and throws here, so there is one step at most. Its error
    // then replaces the first one.
    if (locale === 'zh' || !isMissing(error)) throw error
    return readChapter(file, 'zh')
  }
}

/** The text key, or the server's own words. */
export function formatLoadError(error: unknown): { key: 'notFound' | 'loadFailed' } | { text: string } {
  // A web page in a chapter's place counts as missing in readChapter, yet here it gives
  // loadFailed. Only a real 404 gives notFound.
  if (error instanceof RequestError && error.status === 404) return { key: 'notFound' }
  const text = error instanceof Error ? error.message : ''
  return !text || isShell(error) || /^HTTP\s\d+$/i.test(text) ? { key: 'loadFailed' } : { text }
}

// --- Blocks

export interface ChapterBlock {
  /**
   * The index keeps it unique among blocks of one type. Skipped tokens leave gaps.
   */
  key: string
  html: string
  /**
   * Empty for a block that the contents don't list.
   */
  anchorId: string
}
export interface TocItem {
  anchorId: string
  depth: number
  text: string
}

/** A heading as plain text. */
export const stripMarkdownText = (text: string): string =>
  text
    .replace(/`([^`]+)`/g, '$1')
    .replace(/\*\*([^*]+)\*\*/g, '$1')
    .replace(/\*([^*]+)\*/g, '$1')
    .replace(/!\[[^\]]*\]\([^)]*\)/g, '')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/<[^>]*>/g, '')
    .replace(/#+\s*/g, '')
    .replace(/\s+/g, ' ')
    .trim()

export function buildChapterBlocks(markdown: string, fileUrl: string) {
  const tocItems: TocItem[] = []
  const chapterBlocks: ChapterBlock[] = []
  tokenizeMarkdown(markdown).forEach((token, index) => {
    const html = renderMarkdown(token.raw, fileUrl)
    // A block can come out empty, such as one that holds only a script element. Leaving before the
    // anchor is made keeps a block behind each entry of the contents.
    if (!html) return
    let anchorId = ''
    if (token.type === 'heading' && (token.depth === 2 || token.depth === 3)) {
      // Counts the entries so far, not the tokens: in "# a", "## b", "#### e", "### f", b gets 1
      // and f gets 2.
      anchorId = `manual-anchor-${tocItems.length + 1}`
      tocItems.push({ anchorId, depth: token.depth, text: stripMarkdownText(token.text || token.raw) })
    }
    chapterBlocks.push({ key: `${token.type}-${index}`, html, anchorId })
  })
  return { chapterBlocks, tocItems }
}
