/*
 * Follows the manual from markdown to finished blocks, and from a request to a chapter or its
 * error. The block samples pass through the tokenizer and renderMarkdownToken without
 * decorateHtml, so their HTML carries no looks; a later test covers those. All tests share one
 * stored server address. The loading test puts a spy in place of request and changes its replies
 * step by step, so the order of its lines matters.
 */
import { beforeAll, expect, it, vi } from 'vitest'
import * as http from '@/platform/network/http'
import { storeServerAddress } from '@/utils/session/server-address'
import { decorateHtml, getAttrValue, resolveAssetUrl } from './decorate'
import { buildChapterBlocks, formatLoadError, isLikelyHtmlDocument, readChapter } from './document'
import { renderInlineMarkdown } from './inline'
import { renderMarkdownToken, tokenizeMarkdown } from './markdown'

beforeAll(() => void storeServerAddress('http://own:8000'))

const written = (text: string) => tokenizeMarkdown(text).map(renderMarkdownToken).join('')

// Many samples sit at a limit: seven signs are no heading, an open fence runs to the end, a table
// needs two columns.
it.each([
  ['####### a', '<p>####### a</p>'],
  ['#a\n## b ##', '<p>#a</p><h2>b ##</h2>'],
  ['a\n---\n* * *', '<p>a</p><hr><hr>'],
  ['    ---', '<p>    ---</p>'],
  ['a\n```js\nb <c>\n\n```\nd', '<p>a</p><pre><code>b &lt;c&gt;\n</code></pre><p>d</p>'],
  ['```\na\n\n# b', '<pre><code>a\n\n# b</code></pre>'],
  ['- a\n  b\n- c', '<ul><li>a<br>b</li><li>c</li></ul>'],
  ['- a\nb', '<ul><li>a</li></ul><p>b</p>'],
  ['1. a\n   - b\n2. c', '<ol><li>a<br>- b</li><li>c</li></ol>'],
  ['* a\n  * b\n\n* c', '<ul><li>a</li><li>b</li></ul><ul><li>c</li></ul>'],
  ['> a\n>b\nc', '<blockquote>a<br>b</blockquote><p>c</p>'],
  [
    '<div class="x">\n**a**\n</div>\n\nb <i>c</i>',
    '<div class="x">\n**a**\n</div><p>b &lt;i&gt;c&lt;/i&gt;</p>',
  ],
  [
    'a | b\r\n--|:--:\r\n1 | 2 | 3\r\nc',
    '<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td>1</td><td>2</td><td>3</td></tr></tbody></table><p>c</p>',
  ],
  ['| a | b |\n| --- | --- |', '<table><thead><tr><th>a</th><th>b</th></tr></thead></table>'],
  ['| a |\n| --- |', '<p>| a |<br>| --- |</p>'],
])('writes %j', (text, html) => expect(written(text)).toBe(html))

// Words of a link keep their stars, because links are set aside before emphasis is sought. The
// dollar signs would change if pieces were put back as replacement patterns.
it.each([
  ['**a `b_c_d` e** _f_', '<strong>a <code>b_c_d</code> e</strong> <em>f</em>'],
  ['a_b_c ~~d~~ __e__ *f*', 'a<em>b</em>c <del>d</del> <strong>e</strong> <em>f</em>'],
  ['[**a**](b.md "t")', '<a href="b.md">**a**</a>'],
  ['[![a](b.png)](c)', '<a href="c"><img src="b.png" alt="a"></a>'],
  ['$& `$1`', '$&amp; <code>$1</code>'],
])('writes %j within a line', (text, html) => expect(renderInlineMarkdown(text)).toBe(html))

it('writes looks and whole addresses into the elements', () => {
  const base = 'http://own:8000/static/docs/en/01.md'
  const html = decorateHtml(
    `<em style='color:red'>a</em><script>b</script><pre><code>c</code></pre><img src="i/d.png"><a href="#e">f</a>`,
    base,
  )
  // The pre follows the em directly, which shows that the script is gone.
  expect(html).toMatch(/^<em style="color:red;font-style:italic;">a<\/em><pre style=/)
  expect(html).toMatch(/font-size:13px;padding:0;background:transparent;color:inherit;font-size:inherit;">c</)
  // Cut at the picture, because getAttrValue takes the first match in whatever text it gets.
  expect(getAttrValue(html.slice(html.indexOf('<img')), 'src')).toBe('http://own:8000/static/docs/en/i/d.png')
  expect(html).toContain('href="#e"')
  expect(
    ['/a', 'data:b', 'https://c', '../zh/d.png'].map((address) => resolveAssetUrl(address, base)),
  ).toEqual(['http://own:8000/a', 'data:b', 'https://c', 'http://own:8000/static/docs/zh/d.png'])
})

it('lists the headings of the second and third level', () => {
  // The sample has headings of levels 1 and 4 too, which become blocks without an entry.
  const { tocItems, chapterBlocks } = buildChapterBlocks('# a\n## `b` **c** # d\n#### e\n### [f](g)', '')
  expect(tocItems).toEqual([
    { anchorId: 'manual-anchor-1', depth: 2, text: 'b c d' },
    { anchorId: 'manual-anchor-2', depth: 3, text: 'f' },
  ])
  expect(chapterBlocks.map(({ anchorId }) => anchorId)).toEqual([
    '',
    'manual-anchor-1',
    '',
    'manual-anchor-2',
  ])
})

it('takes the Chinese chapter only when the language has none', async () => {
  const replies: Record<string, unknown> = {}
  vi.spyOn(http, 'request').mockImplementation((async ({ url }: { url: string }) => {
    // The two letters after "docs/" choose the reply. A language without one plays the lost
    // connection.
    const reply = replies[/docs\/(..)/.exec(url)![1]!]
    if (!reply) throw new Error('lost')
    // An entry names only what differs from an empty reply with status 200.
    return { status: 200, headers: {}, body: '', ...reply }
  }) as never)
  const read = () =>
    readChapter('01.md', 'en').then(
      ({ locale }) => locale,
      (error: unknown) => formatLoadError(error),
    )

  // Chinese is ready, yet the lost English reply doesn't lead to it.
  replies.zh = { body: '# a' }
  expect(await read()).toEqual({ text: 'lost' })
  replies.en = { status: 500 }
  expect(await read()).toEqual({ key: 'loadFailed' })
  replies.en = { status: 404 }
  expect(await read()).toBe('zh')
  // Status 200 with the page of an app counts as missing as well.
  replies.en = { body: '<!DOCTYPE html><title>App</title>' }
  expect(await read()).toBe('zh')
  replies.zh = replies.en
  expect(await read()).toEqual({ key: 'loadFailed' })
  // English still answers with the page, so the 404 of the second request decides the text.
  replies.zh = { status: 404 }
  expect(await read()).toEqual({ key: 'notFound' })
  // The blanks fill all 600 characters that are looked at.
  expect(isLikelyHtmlDocument(`${' '.repeat(600)}<html`, {})).toBe(false)
})
