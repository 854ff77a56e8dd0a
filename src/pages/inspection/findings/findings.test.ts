/*
 * Runs useFindings inside a bare mounted screen, with reading, posting and uploading replaced by
 * mocks, while drafts and the queue go through the app's own modules. `start` mounts the screen
 * and catches the part that the composable registers; `inspect` then puts an order on it and
 * drives that part, so it can't come before `start`. Both write to the shared variables at the
 * top, which hold the latest screen only. A test that starts a second screen must therefore save
 * the first one's `findings` and `screen` beforehand.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, shallowRef } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import * as store from '@/platform/storage/store'
import { mountScreen, type TestScreen } from '@/platform/test-screen'
import { shownToast } from '@/platform/messages/toast'
import { ensureTexts } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import type { SnapshotPart } from '../screen'
import type { Inspection } from '../order'
import { useFindings, type Findings } from './findings'

/**
 * Vitest lifts vi.mock above the other statements, so the mocks that its factories use have to be
 * hoisted with it.
 */
const sent = vi.hoisted(() => ({ request: vi.fn(), upload: vi.fn() }))
vi.mock('@/utils/api', () => ({ apiRequest: sent.request }))
vi.mock('@/utils/server/request', async (original) => ({
  ...(await original<object>()),
  uploadWorkOrderFile: sent.upload,
}))

const get = vi.fn()
const current = shallowRef<Inspection | null>(null)
let findings: Findings
let part: SnapshotPart
let screen: TestScreen

/**
 * Goes through the same steps as a change of order: `show(undefined)` empties the lists of the
 * order before, then `load` reads those of the new one.
 */
const inspect = async (work_order_id: string) => {
  const order = { work_order_id, equipment_id: 'EQ-1' }
  current.value = { id: work_order_id, state: { order } } as Inspection
  part.show(undefined)
  await part.load()
}
/**
 * May be called twice without closing, which stands for two tabs: both screens live, and
 * `findings` and `part` point to the newer.
 */
function start() {
  const addPart = (_: string, added: SnapshotPart) => void (part = added)
  const view = defineComponent(() => ((findings = useFindings({ current, addPart })), () => h('div')))
  screen = mountScreen(view, 'inspection', {})
}
/**
 * Sending, queueing and reading again are long chains of promises; one flush may end in the middle
 * of them.
 */
const settled = async () => {
  for (let turn = 0; turn < 20; turn++) await flushPromises()
}
/**
 * The form has to be opened first, because `finding` is undefined until then.
 */
const write = async (description: string, photos: string[] = []) => {
  await findings.openAddFinding()
  Object.assign(findings.finding.value!, { description, photos })
}
const shown = () => findings.rows.value.map((row) => [row.description, Boolean(row.offline)])

beforeAll(() => ensureTexts())
beforeEach(async () => {
  vi.clearAllMocks()
  vi.spyOn(console, 'warn').mockReturnValue()
  // The session has to be in place before `start`, since useBegunFinding takes the owner of its
  // drafts once, when it is set up.
  store.set('kalvio_token', 'T')
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  await OfflineStorage.clearAll()
  vi.spyOn(MobileAuth, 'get').mockImplementation(get)
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  get.mockResolvedValue([])
  sent.request.mockImplementation(async () => ({ finding_id: 'F-1' }))
  start()
  await inspect('WO-1')
})
afterEach(() => {
  screen.close()
  current.value = null
})

it('records a finding once, with the photos that the server takes', async () => {
  sent.upload.mockResolvedValueOnce({ url: 'http://files/a.jpg' })
  // The second photo is refused for good, so the finding has to go out without it.
  sent.upload.mockRejectedValueOnce(new RequestError('too large', 413))
  await write('crack', ['http://files/0.jpg', 'local://a/a.jpg', 'local://b/b.jpg'])
  // Two taps at once must end in a single request.
  await Promise.all([findings.submitFinding(), findings.submitFinding()])
  expect(sent.request).toHaveBeenCalledExactlyOnceWith('/api/v1/work-orders/WO-1/additional-findings', {
    method: 'POST',
    data: {
      description: 'crack',
      severity: 'moderate',
      category: '未分类',
      photo_urls: ['http://files/0.jpg', 'http://files/a.jpg'],
      equipment_id: 'EQ-1',
      create_work_order: false,
    },
  })
  expect(shownToast.value?.text).toContain('1 张照片待上传')
  expect(shown()).toEqual([['crack', false]])
  expect(findings.isOpen.value).toBe(false)
  expect(findings.finding.value).toMatchObject({ description: '', photos: [] })
})

it('tells why the server refuses a finding, and keeps what was written, also when the app is closed', async () => {
  sent.request.mockRejectedValue(new RequestError('order is closed', 409))
  sent.upload.mockResolvedValue({ url: 'http://files/a.jpg' })
  await write('crack', ['local://a/a.jpg'])
  await findings.submitFinding()
  await findings.submitFinding()
  // Two attempts, one upload: after the first refusal the form holds the server's address instead
  // of the local file.
  expect(sent.upload).toHaveBeenCalledOnce()
  expect(shownToast.value?.text).toBe('order is closed')
  expect(findings.isOpen.value).toBe(true)
  // The refusal names a field of the body; the message should show it by its label in the form.
  const detail = [{ loc: ['body', 'description'], msg: 'too long' }]
  sent.request.mockRejectedValue(new RequestError('description: too long', 422, { detail }))
  await findings.submitFinding()
  expect(shownToast.value?.text).toMatch(/^问题描述.*too long$/)
  // Gives the draft time to reach storage before the screen closes.
  await settled()

  screen.close()
  // A new screen begins with an empty map of findings, so what it shows for WO-1 can only come
  // from the stored draft.
  start()
  await inspect('WO-2')
  await findings.openAddFinding()
  expect(findings.finding.value?.description).toBe('')
  await inspect('WO-1')
  await findings.openAddFinding()
  expect(findings.finding.value?.description).toBe('crack')
  expect(shown()).toEqual([])
})

it('records a finding once that two tabs have in their forms', async () => {
  await write('crack')
  await settled()
  const [first, ownScreen] = [findings, screen]
  // The second screen reads the draft when it opens the form, so the draft has to be stored by
  // then.
  await vi.waitFor(async () => expect(await OfflineStorage.getAllDrafts()).toHaveLength(1))
  start()
  await findings.openAddFinding()
  expect(findings.finding.value?.description).toBe('crack')
  await first.submitFinding()
  // Not awaited here: the submission hangs on a question that the test answers first.
  const submitted = findings.submitFinding()
  await vi.waitFor(() => expect(openQuestion.value).not.toBeNull())
  void openQuestion.value!.answer(false)
  await submitted
  expect(sent.request).toHaveBeenCalledOnce()
  ownScreen.close()
})

it('shows what waits behind what is known, under its own order only', async () => {
  get.mockResolvedValue([{ finding_id: 'F-0', description: 'rust' }])
  await part.load()
  get.mockRejectedValue(new RequestError('no network'))
  // Reading and sending both fail for want of a network, so the finding goes to the queue instead
  // of being refused.
  sent.request.mockRejectedValue(new RequestError('no network'))
  await write('crack')
  await findings.submitFinding()
  await settled()
  await part.load()
  expect(shown()).toEqual([
    ['rust', false],
    ['crack', true],
  ])
  await inspect('WO-2')
  expect(shown()).toEqual([])
  // "Could not ask" is not "there are none".
  expect(findings.failed.value).toBe(true)
})

it('never shows a new finding as the only one while nobody can read the others', async () => {
  // Only reading fails; the post still succeeds with the default answer F-1.
  get.mockRejectedValue(new RequestError('server error', 500))
  await inspect('WO-2')
  await write('crack')
  await findings.submitFinding()
  await settled()
  expect([shown(), findings.failed.value]).toEqual([[], true])
  get.mockResolvedValue([
    { finding_id: 'F-0', description: 'rust' },
    { finding_id: 'F-1', description: 'crack' },
  ])
  findings.retry()
  await settled()
  // Two rows and not three: the finding posted before is now in the server's list, and wasn't
  // added beside it.
  expect(shown()).toHaveLength(2)
})
