import { flushPromises } from '@vue/test-utils'
import { beforeAll, expect, it, vi } from 'vitest'
import { computed, reactive, shallowRef } from 'vue'
import * as store from '@/platform/store'
import { shownToast } from '@/platform/toast'
import { RequestError } from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/session/owner'
import type { InspectionCore, SnapshotPart } from '../screen'
import { archiveIn } from './archive'
import { filesIn, useAttachments } from './attachments'

const api = vi.hoisted(() => ({ getWorkOrderAttachments: vi.fn(), uploadWorkOrderFile: vi.fn() }))
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))
vi.mock('@/composables/writing/photos', async (original) => ({
  ...(await original<object>()),
  pickPhotos: async () => ['local://1/pump.jpg'],
}))

beforeAll(() => ensureTexts())

function open() {
  const item = reactive({ photo_urls: [] as string[] })
  let part!: SnapshotPart
  const core = {
    current: shallowRef({ id: 'WO-1', owner: currentOwner() }),
    items: computed(() => [item]),
    readOnly: computed(() => false),
    addPart: (_: string, added: SnapshotPart) => void (part = added),
  }
  const attachments = useAttachments(core as unknown as InspectionCore)
  return { item, part, attachments }
}

it('shows the photo of an item among the files once it has arrived', async () => {
  const { item, part, attachments } = open()
  api.getWorkOrderAttachments.mockResolvedValueOnce([])
  await part.load()
  api.getWorkOrderAttachments.mockResolvedValueOnce([{ url: '/crack.pdf' }])
  item.photo_urls = ['/crack.pdf']
  await flushPromises()
  expect(attachments.files.value).toMatchObject([{ filename: '/crack.pdf' }])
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

it('keeps a photo on the phone that gets no answer, and tells why one is refused', async () => {
  store.set('kalvio_token', 'T')
  const { attachments } = open()
  api.getWorkOrderAttachments.mockResolvedValue([])
  api.uploadWorkOrderFile.mockRejectedValueOnce(new RequestError('no reply'))
  await attachments.upload()
  expect(shownToast.value?.text).toContain('1 张照片待上传')
  api.uploadWorkOrderFile.mockRejectedValueOnce(new RequestError('图片过大', 413))
  await attachments.upload()
  expect(shownToast.value?.text).toBe('图片过大')
  const waiting = await OfflineStorage.getPendingRequests()
  expect(waiting.map(({ metadata }) => metadata.files)).toEqual([
    [{ file: 'local://1/pump.jpg', kind: 'inspection_attachment' }],
  ])
})
