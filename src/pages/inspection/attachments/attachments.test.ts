/*
 * Runs useAttachments against a hand-made inspection core instead of a mounted screen. The core's
 * addPart hands the registered snapshot part to the test, which calls part.load() itself, since
 * nothing else starts the first read. Replies of the attachments request are queued one by one, so
 * each must be queued before the step that causes the read.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { computed, effectScope, reactive, shallowRef } from 'vue'
import { displayUrl } from '@/composables/writing/photos'
import { system } from '@/platform/device/system'
import { newScreen, stack, tell } from '@/platform/screens/pages'
import { shownPictures } from '@/platform/screens/picture-view'
import { storeServerAddress } from '@/utils/session/server-address'
import type { InspectionCore, SnapshotPart } from '../screen'
import { archiveIn } from './archive'
import { filesIn, useAttachments } from './attachments'

/**
 * vi.mock is moved above the imports, so the function that its factory uses has to be hoisted too.
 */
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
  // An empty list still counts as read. Without this first load files would be undefined, and the
  // watcher on arriving photos would skip its renewal.
  getWorkOrderAttachments.mockResolvedValueOnce([])
  await part.load()
  getWorkOrderAttachments.mockResolvedValueOnce([{ url: '/crack.pdf' }])
  item.photo_urls = ['/crack.pdf']
  await flushPromises()
  expect(files.value).toMatchObject([{ filename: '/crack.pdf' }])
})

it('shows files of another host, which lets no page read them, and keeps pictures that arrive below a document', async () => {
  storeServerAddress('http://own:8000')
  const outside = vi.spyOn(system, 'openOutside').mockReturnValue()
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:own')
  vi.stubGlobal('fetch', async () => new Response('x', { headers: { 'content-type': 'image/png' } }))
  getWorkOrderAttachments.mockResolvedValueOnce(
    ['http://own:8000/a.png', 'https://else/b.png', 'https://else/c.xlsx'].map((url) => ({ url })),
  )
  let part!: SnapshotPart
  const core = {
    current: shallowRef({ id: 'WO-1' }),
    items: computed(() => []),
    addPart: (_: string, added: SnapshotPart) => void (part = added),
  }
  // The scope gives onScopeDispose something to hang on, and stopping it later stands for leaving
  // the inspection.
  const scope = effectScope()
  const { files, pictureOf, open } = scope.run(() => useAttachments(core as unknown as InspectionCore))!
  const document = newScreen('pdf-preview')
  stack.value = [document]
  await part.load()
  const [own, picture, list] = files.value
  // load() doesn't wait for the thumbnails, so the picture of the own server may come later.
  await vi.waitFor(() => expect(displayUrl(pictureOf(own!) ?? '')).toBe('blob:own'))
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  // The thumbnail was fetched while the document lay on top, yet it must outlive that screen; it
  // is released when the scope stops.
  tell(document, 'unload')
  expect(revoke).not.toHaveBeenCalled()

  await open(picture!)
  expect(shownPictures.value?.pictures).toEqual(['https://else/b.png'])
  await open(list!)
  expect(outside).toHaveBeenCalledWith('https://else/c.xlsx')
  scope.stop()
  expect(revoke).toHaveBeenCalledWith('blob:own')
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
  // The second entry repeats the id A under file_id, so the first name stays. A file without a
  // name goes by its address.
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
