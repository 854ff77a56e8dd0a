/*
 * Checks how `readDocument` brings the server's varying fields into one shape, and where
 * `openSource` and `openAttachment` lead from there. Both ways of opening are mocks, so the tests
 * see which was taken and with what address. Language and server address are set once, as the
 * expected names and absolute addresses depend on them.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { openFile } from '@/composables/documents/open-file'
import { system } from '@/platform/device/system'
import { shownToast } from '@/platform/messages/toast'
import { setLocale } from '@/utils/i18n'
import { storeServerAddress } from '@/utils/session/server-address'
import { openAttachment, openSource, readDocument } from './documents'

vi.mock('@/composables/documents/open-file', () => ({ openFile: vi.fn() }))
const outside = vi.fn()

beforeAll(async () => {
  await setLocale('zh-CN')
  storeServerAddress('http://own:8000')
})
beforeEach(() => {
  vi.mocked(openFile).mockClear()
  outside.mockClear()
  vi.spyOn(system, 'openOutside').mockImplementation(outside)
})

it('reads a document past its many fields', () => {
  // The null among the files is dropped. The bare address has no name and gets a numbered one, and
  // its query doesn't hide that it is a PDF.
  const pdf = readDocument({
    source_type: 'pdf',
    name: 'Lock-out',
    pdf_summary: 'First',
    pdf_preview_text: 'Second',
    files: ['/f/a.PDF?v=1', null, { original_filename: 'Plan.docx', path: 'f/plan' }],
  })
  expect(pdf).toMatchObject({ isPdf: true, title: 'Lock-out', content: 'First\nSecond' })
  expect(pdf.attachments).toEqual([
    { url: 'http://own:8000/f/a.PDF?v=1', name: '附件1', isPdf: true },
    { url: 'http://own:8000/f/plan', name: 'Plan.docx', isPdf: false },
  ])
  // Without a `source_type` the document counts as an article, so `pdf_summary` is ignored.
  expect(
    readDocument({ source_id: 'S-1', knowledge_content_preview: 'Text', pdf_summary: 'No' }),
  ).toMatchObject({
    isPdf: false,
    title: 'S-1',
    content: 'Text',
  })
})

// In the last row no "<" begins a tag, and the text must come back unchanged.
it.each([
  [
    '<h3>Steps</h3>\n<ol><li>Lock&nbsp;out.</li><li><b>Loosen</b> it.</li></ol><p>Gap &lt; 1 mm<br>Test.</p>',
    'Steps\n1. Lock\u00a0out.\n2. Loosen it.\nGap < 1 mm\nTest.',
  ],
  ['<table><tr><td>Gap</td><td>1 mm</td></tr></table><script>alert(1)</script>', 'Gap 1 mm'],
  ['Gap <5 mm\n\nif a<b and c>d', 'Gap <5 mm\n\nif a<b and c>d'],
])('shows the article %j as text', (knowledge_content, content) =>
  expect(readDocument({ knowledge_content }).content).toBe(content),
)

// 'PDF' as the type is enough where the address doesn't show it. The third row has no address of
// its own and falls back to its attachment; `own:8000.evil` only resembles the own server; the
// last is on the own server but no PDF.
it.each([
  [{ source_type: 'PDF', source_url: '/f/1' }, 'http://own:8000/f/1', 'app'],
  [{ source_url: '/f/1.pdf?x=1', attachments: ['/f/2.pdf'] }, 'http://own:8000/f/1.pdf?x=1', 'app'],
  [{ files: ['f/2.pdf'] }, 'http://own:8000/f/2.pdf', 'app'],
  [{ source_url: 'https://else/1.pdf' }, 'https://else/1.pdf', 'outside'],
  [{ source_link: 'https://own:8000.evil/1.pdf' }, 'https://own:8000.evil/1.pdf', 'outside'],
  [{ url: '/article/7' }, 'http://own:8000/article/7', 'outside'],
])('opens %o where it can be read, and tells other servers nothing', async (item, url, where) => {
  await openSource(readDocument(item))
  const inApp = vi.mocked(openFile).mock.calls.map(([address]) => address)
  // Both lists are compared, so a call to the wrong side fails the test too.
  expect([inApp, outside.mock.calls.flat()]).toEqual(where === 'app' ? [[url], []] : [[], [url]])
})

it('says when there is nothing to open', async () => {
  await openSource(readDocument({}))
  expect(shownToast.value?.text).toBe('暂无可打开的原文')
  await openAttachment(readDocument({ attachments: [{ name: 'Lost' }] }).attachments[0]!)
  expect(shownToast.value?.text).toBe('附件地址不存在')
})
