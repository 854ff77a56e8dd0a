/*
 * Drives useAfterPhotos against a server played by one variable: getQuotation hands out `stored`
 * as the item's after_images, and updateQuotationItemAfterImages overwrites it. Tests set `stored`
 * and the work order's answer, open the quotation, add or remove through its first group, and
 * compare what ends up stored or shown. `shown` and `photos` are assigned anew at each opening, so
 * the helpers look them up only when they are called. Changing `stored` between two steps plays a
 * colleague who saves meanwhile.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import GroupPhotos from '@/components/quotation/GroupPhotos.vue'
import { pickPhotos } from '@/composables/writing/photos'
import { mountScreen } from '@/platform/test-screen'
import type { LocalFile } from '@/types'
import {
  getQuotation,
  getWorkOrderAttachments,
  updateQuotationItemAfterImages,
  uploadImage,
} from '@/utils/api'
import { openQuotation, useAfterPhotos } from './after-photos'
import { useShownQuotation } from './shown-quotation'

vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(async () => ({})),
  getApprovalHistory: vi.fn(async () => []),
  getQuotation: vi.fn(),
  getWorkOrderAttachments: vi.fn(),
  updateQuotationItemAfterImages: vi.fn(),
  uploadImage: vi.fn(async () => '/own.jpg'),
}))

vi.mock('@/composables/writing/photos', async (original) => ({
  ...(await original<object>()),
  pickPhotos: vi.fn(),
}))

let stored: string[] | undefined
let shown: ReturnType<typeof useShownQuotation>
let photos: ReturnType<typeof useAfterPhotos>

beforeEach(() => {
  // Forgets the calls of earlier tests for toHaveBeenCalledOnce, but leaves '/own.jpg' as the
  // answer.
  vi.mocked(uploadImage).mockClear()
  // Reads `stored` at each call, so a later reading sees whatever was put there since the screen
  // opened.
  vi.mocked(getQuotation).mockImplementation(async () => ({
    id: 'Q-1',
    status: 'approved',
    items: [{ id: 'I-1', source_work_order_id: 'WO-1', after_images: stored }],
  }))
  vi.mocked(updateQuotationItemAfterImages).mockImplementation(async (_, __, images) => {
    stored = images as string[]
    return { after_images: stored }
  })
})

async function open() {
  const view = defineComponent(() => {
    shown = useShownQuotation('Q-1')
    photos = useAfterPhotos(shown)
    void shown.load()
    return () => h('div')
  })
  mountScreen(view, 'quotation-view')
  await flushPromises()
}
/** Each file is uploaded once, however many ask for it. */
let files = 0
/**
 * Takes the group at the moment of the call: groups is computed anew whenever the quotation or its
 * sources change.
 */
const add = () => photos.add(shown.groups.value[0]!, [`local://own/${++files}` as LocalFile])

test('photos that a colleague has added meanwhile stay, whatever is added or removed here', async () => {
  stored = ['/old.jpg']
  vi.mocked(getWorkOrderAttachments).mockResolvedValue([])
  await open()

  // The screen still knows only '/old.jpg'. The save must read the quotation again first, or it
  // would write ['/old.jpg', '/own.jpg'] and drop '/theirs.jpg'.
  stored = ['/old.jpg', '/theirs.jpg']
  await add()
  expect(uploadImage).toHaveBeenCalledOnce()
  expect(stored).toEqual(['/old.jpg', '/theirs.jpg', '/own.jpg'])

  stored = [...stored, '/more.jpg']
  await photos.remove(shown.groups.value[0]!, '/old.jpg')
  expect(stored).toEqual(['/theirs.jpg', '/own.jpg', '/more.jpg'])
})

test('a photo that stands at the work order stays, though that answers late or only the second time', async () => {
  stored = undefined
  let answer!: (files: object[]) => void
  // The first reading, while the screen opens, fails and leaves the sources not whole. Later
  // readings share one promise that stays open until `answer` is called.
  vi.mocked(getWorkOrderAttachments)
    .mockRejectedValueOnce(new Error('no answer'))
    .mockReturnValue(new Promise((resolve) => (answer = resolve as typeof answer)))
  await open()
  const adding = add()
  await flushPromises()
  // The upload is through, but send still waits in current() for the work order's files: saving
  // now would leave '/done.jpg' out of the list.
  expect(stored).toBeUndefined()
  answer([{ type: 'after_photo', url: '/done.jpg' }])
  await adding
  expect(stored).toEqual(['/done.jpg', '/own.jpg'])
})

test('whoever leaves the quotation and comes back finds its photos on their way, and each goes out once', async () => {
  stored = ['/old.jpg']
  vi.mocked(getWorkOrderAttachments).mockResolvedValue([])
  let arrive!: (address: string) => void
  // Holds the upload open across both mounts, so that the file is still on its way when the second
  // view looks.
  vi.mocked(uploadImage).mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
  const view = defineComponent(() => {
    const opened = openQuotation('Q-1')
    photos = opened.photos
    shown = opened.shown
    void shown.load()
    return () => h('div')
  })
  const first = mountScreen(view, 'quotation-view')
  await flushPromises()
  const file = 'local://slow' as LocalFile
  void photos.add(shown.groups.value[0]!, [file])
  await flushPromises()
  first.close()

  mountScreen(view, 'quotation-view')
  await flushPromises()
  const shownPhotos = () => photos.photosOf(shown.groups.value[0]!)
  // The second mount gets the same shared object, so the file is both waiting and being sent,
  // without any reading from the draft.
  expect([shownPhotos(), photos.sending.value]).toEqual([['/old.jpg', file], [file]])
  // Queues a second send behind the first. By its turn the photo has left the waiting list, so it
  // returns before uploading anything.
  void photos.again(shown.groups.value[0]!)
  arrive('/slow.jpg')
  await flushPromises()
  expect(uploadImage).toHaveBeenCalledOnce()
  expect([stored, shownPhotos()]).toEqual([
    ['/old.jpg', '/slow.jpg'],
    ['/old.jpg', '/slow.jpg'],
  ])
})

test('a photo that is ready only when its user has gone back arrives all the same', async () => {
  stored = ['/old.jpg']
  vi.mocked(getWorkOrderAttachments).mockResolvedValue([])
  await open()
  let ready!: (taken: LocalFile[]) => void
  vi.mocked(pickPhotos).mockReturnValue(new Promise((resolve) => (ready = resolve)))
  const handOver = (taken: LocalFile[]) => photos.add(shown.groups.value[0]!, taken)
  const view = mount(GroupPhotos, { props: { title: '', photos: [], editable: true, add: handOver } })
  await view.get('button').trigger('click')
  // The component is gone before the picker answers. The photo can only arrive because the handler
  // passed as `add` belongs to the quotation's own state.
  view.unmount()
  ready(['local://late'])
  await flushPromises()
  expect(stored).toEqual(['/old.jpg', '/own.jpg'])
})

test('a removed photo goes at once, and the last one stays when the work order has it, too', async () => {
  stored = ['/done.jpg', '/own.jpg']
  vi.mocked(getWorkOrderAttachments).mockResolvedValue([{ type: 'after_photo', url: '/done.jpg' }])
  await open()
  const group = () => shown.groups.value[0]!
  // Two photos are named, so either may go: lastingOf only holds back a photo that is the only one
  // left.
  expect(photos.lastingOf(group())).toEqual([])

  let refuse!: (error: Error) => void
  vi.mocked(updateQuotationItemAfterImages).mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)))
  const removing = photos.remove(group(), '/own.jpg')
  // Checked before anything is awaited: remove hides the photo at once, ahead of its turn in the
  // queue. That leaves '/done.jpg' alone, and as the work order has it too, it becomes lasting.
  expect([photos.photosOf(group()), photos.lastingOf(group())]).toEqual([['/done.jpg'], ['/done.jpg']])
  // Lets the removal get as far as its save before that is refused.
  await flushPromises()
  refuse(new Error('refused'))
  await removing
  // The refusal takes '/own.jpg' off the list of photos being removed, so it shows again in its
  // old place.
  expect(photos.photosOf(group())).toEqual(['/done.jpg', '/own.jpg'])
})
