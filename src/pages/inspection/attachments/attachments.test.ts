import { expect, it } from 'vitest'
import { archiveIn } from './archive'
import { filesIn } from './attachments'

it('shows each file once, and no signature', () => {
  const reply = {
    data: {
      attachments: [
        { id: 'A', file_name: 'pump.jpg', url: '/a.jpg' },
        { file_id: 'A', name: 'pump again.jpg', url: '/b.jpg' },
        { id: 'S', type: 'Inspection_Signature', url: '/s.png' },
        null,
        { file_url: '/report.PDF' },
      ],
    },
  }
  expect(filesIn(reply).map(({ filename }) => filename)).toEqual(['pump.jpg', '/report.PDF'])
})

it.each([
  [{ archive: { pdf_url: '/x.pdf' } }, /\/x\.pdf$/],
  [{ pdf_path: 'https://files.example/y.pdf', archive: { pdf_url: '/x.pdf' } }, /y\.pdf$/],
  [{ detail: 'Not found' }, /^$/],
  ['<html>', /^$/],
])('finds the archive in %j', (reply, address) => {
  expect(archiveIn(reply)).toMatch(address)
})
