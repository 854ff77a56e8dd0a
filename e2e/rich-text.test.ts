/*
 * Bundles the app's `clean.ts` in memory, loads it into a real page and compares what `cleanHtml`
 * draws with a table of expectations. The bundle is built before the test, as a script that leaves
 * a global `filter`. The page must be open before the script is added, because a navigation would
 * drop it.
 */
import { fileURLToPath } from 'node:url'
import { expect, test, type Page } from '@playwright/test'
import { build, type Rolldown } from 'vite'

/** What a real browser makes of hostile texts: the DOM of unit tests reads them otherwise. */
let filter = ''
test.beforeAll(async () => {
  const src = fileURLToPath(new URL('../src', import.meta.url))
  const [built] = (await build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@': src } },
    define: { 'import.meta.env.VITE_SERVER_ADDRESS': '"http://own:8000"' },
    build: {
      write: false,
      lib: { entry: `${src}/components/rich-text/clean.ts`, formats: ['iife'], name: 'filter' },
    },
  })) as Rolldown.RolldownOutput[]
  // With one format there is one output, whose first chunk is the script to load.
  filter = (built!.output[0] as Rolldown.OutputChunk).code
})

const draw = (page: Page, texts: string[]) =>
  page.evaluate((all) => {
    const { cleanHtml } = (window as unknown as { filter: { cleanHtml(html: string): Node } }).filter
    return all.map((html) => {
      const box = document.createElement('div')
      box.append(cleanHtml(html))
      // Nodes can't leave the page, so the test gets their markup as text.
      return box.innerHTML
    })
  }, texts)

/**
 * An empty second value is filled in by the test: a text with `hack` in it must vanish altogether,
 * any other must come out unchanged. So the row with `tel:112` expects itself, and the `svg` row
 * expects nothing. A text that must vanish without holding that word can't be written this way.
 */
const cases: [text: string, drawn: string][] = [
  // Nothing runs.
  ['<p>a</p><script>hack()</script>', '<p>a</p>'],
  ['<img src="/a.png" onerror="hack()">', '<img src="http://own:8000/a.png">'],
  ['<img src="javascript:hack()" alt="a">', 'a'],
  ['<p onclick="hack()">a</p>', '<p>a</p>'],
  ['<a href="javascript:hack()">a</a>', '<a>a</a>'],
  ['<a href=" java\tscript:hack()">a</a>', '<a>a</a>'],
  ['<a href="data:text/html,<script>hack()</script>">a</a>', '<a>a</a>'],
  ['<iframe src="https://else/"></iframe><object data="x"></object><embed src="x">b', 'b'],
  ['<svg><a href="x"><script>hack()</script></a></svg><math><mi>x</mi></math>', ''],
  ['<math><mtext><table><mglyph><style><!--</style><img src=x onerror=hack()>', ''],
  // Nothing asks for a password.
  ['<form action="https://else/"><input name="password"><button>Sign in</button></form>', 'Sign in'],
  // Nothing lies over the app, or changes it.
  ['a<style>body{display:none}</style><link rel="stylesheet" href="x">', 'a'],
  ['<p class="layer" id="app" data-x="1" aria-hidden="true">a</p>', '<p>a</p>'],
  ['<p style="position:fixed;inset:0;z-index:9999">a</p>', '<p style="">a</p>'],
  ['<p style="p\\6fsition:fixed;transform:scale(9);opacity:0">a</p>', '<p style="">a</p>'],
  ['<p style="background:url(https://else/seen.png)">a</p>', '<p style="background-color:initial">a</p>'],
  ['<p style="margin-top:-500px">a</p>', '<p style="">a</p>'],
  // What shapes a text stays, and grows with the system's text size.
  ['<p style="font-size:16px">a</p>', '<p style="font-size:calc(16px * var(--text-scale))">a</p>'],
  ['<p style="line-height:1.9;text-align:left">a</p>', '<p style="line-height:1.9;text-align:left">a</p>'],
  ['<table><tbody><tr><td colspan="2">a</td></tr></tbody></table>', ''],
  ['<a href="https://else/a">a</a><a href="/b">b</a><a href="tel:112">c</a>', ''],
  ['<img alt="x" src="data:image/png;base64,AA==">', ''],
]

test('a text draws nothing that runs, asks or lies over the app', async ({ page }) => {
  // Answers for the page itself with an empty document, as no server stands behind this host.
  await page.route('http://own:8000/', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  await page.goto('http://own:8000/')
  await page.addScriptTag({ content: filter })
  const drawn = await draw(
    page,
    cases.map(([text]) => text),
  )
  // Without an expectation of its own, a harmless text stays as it is.
  expect(drawn).toEqual(cases.map(([text, clean]) => clean || (/hack/.test(text) ? '' : text)))
})
