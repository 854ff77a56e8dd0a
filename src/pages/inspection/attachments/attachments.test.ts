import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { computed, reactive, shallowRef } from 'vue'
import type { InspectionCore, SnapshotPart } from '../screen'
import { archiveIn } from './archive'
import { filesIn, useAttachments } from './attachments'

const getWorkOrderAttachments = vi.hoisted(() => vi.fn())
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), getWorkOrderAttachments }))

it('shows the photo of an item among the files once it has arrived', async () => {
  const item = reactive({ photo_urls: [] as string[] })
  let part!: SnapshotPart
  const core = {
    current: shallowRef({ id: 'WO-1' }),
    items: computed(() => [item]),
    addPart: (_: string, added: SnapshotPart) => void (part = added),
  }
  const { files } = useAttachments(core as unknown as InspectionCore)
  getWorkOrderAttachments.mockResolvedValueOnce([])
  await part.load()
  getWorkOrderAttachments.mockResolvedValueOnce([{ url: '/crack.pdf' }])
  item.photo_urls = ['/crack.pdf']
  await flushPromises()
  expect(files.value).toMatchObject([{ filename: '/crack.pdf' }])
})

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
