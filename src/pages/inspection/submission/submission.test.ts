/*
 * Runs the submission against a scripted server: the API, the questions and the camera are mocked,
 * while the inspection, its draft store and the toast are real. Two tables first check how hours
 * and error texts are read. After that, beforeEach enters a new order with one answered item, a
 * test prepares the replies it needs, and submit() hands the checklist in and reports the toast
 * and the draft left on the phone. A null draft means that the phone has nothing more to deliver.
 * Replies must be prepared before submit(), because the order is asked for before the checklist
 * goes out.
 */
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { flushPromises } from '@vue/test-utils'
import { shallowRef } from 'vue'
import { openSourceQuestion } from '@/composables/asking/choose-source'
import { confirm } from '@/composables/asking/confirm'
import { pick } from '@/platform/device/images'
import { shownToast } from '@/platform/messages/toast'
import { noteServerTime } from '@/platform/network/server-clock'
import { RequestError } from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import { readChecklist } from '../checklist/reading'
import { useItemPhotos } from '../photos/photos'
import type { InspectionCore } from '../screen'
import { loadDraft } from '../saving/draft-store'
import { enterInspection, leaveInspection } from '../opened'
import { formatGroupSubmitError } from './group-errors'
import { readHours } from './hours'
import { untilSent, useSubmission } from './submission'

/**
 * vi.mock is moved above the imports, so the functions its factory uses have to be hoisted as
 * well.
 */
const api = vi.hoisted(() => ({
  completeWorkOrderChecklist: vi.fn(),
  getWorkOrder: vi.fn(),
  getWorkOrderChecklist: vi.fn(),
  getChecklistDraft: vi.fn(),
  saveChecklistDraft: vi.fn(),
  getWorkOrderAttachments: vi.fn(),
  uploadWorkOrderFile: vi.fn(),
}))
// The rest of the module stays real: RequestError has to be the same class here and in the code
// under test.
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))
vi.mock('@/composables/asking/confirm', () => ({ confirm: vi.fn() }))
vi.mock('@/platform/device/images', () => ({ pick: vi.fn() }))

// The tests compare the shown wording, so the texts have to be loaded first.
beforeAll(() => ensureTexts())

// Blank text gives undefined, for no hours entered, while text that cannot be read as hours gives
// null. A comma counts as a decimal point and full-width digits are read too, but minutes and
// clock times are refused: '90 min' must not become 90 hours.
it.each([
  ['3.5', 3.5],
  ['2,5', 2.5],
  ['２．５', 2.5],
  ['0', 0],
  ['1.5 小时', 1.5],
  ['8時間', 8],
  ['2 Hours', 2],
  ['90 min', null],
  ['1:30', null],
  ['1h30', null],
  ['h', null],
  [' ', undefined],
  ['-1', null],
  ['abc', null],
])('%j are %s hours', (text, hours) => {
  // toBe tells null from undefined, and the two mean different things here.
  expect(readHours(text)).toBe(hours)
})

// A list becomes one bullet per message, whether it comes as an array or as the printed form of a
// Python object. A single message in `detail` and plain text get no bullet, and outer spaces are
// dropped. Without an error the text is empty, not 'undefined'.
it.each([
  [['缺少签名', { message: '缺少照片' }], '• 缺少签名\n• 缺少照片'],
  ["{'errors': [{'message': '未完成', 'code': None}]}", '• 未完成'],
  ["ValidationError(detail={'message': '未完成'})", '• 未完成'],
  [{ detail: { message: '已关闭' } }, '已关闭'],
  [' 网络错误 ', '网络错误'],
  [undefined, ''],
])('%j reads %j', (error, text) => {
  expect(formatGroupSubmitError(error)).toBe(text)
})

describe('a submission', () => {
  const owner = { userId: 'U-1', tenantId: 'T-1' }
  // Gives each test an order of its own. Entering the same id again returns the inspection that is
  // already open, and drafts are stored by id, so a shared number would carry answers from one
  // test into the next.
  let number = 0
  // This value gives the variable its type; beforeEach replaces it before a test runs.
  let inspection = enterInspection('', owner)
  let submission: ReturnType<typeof useSubmission>

  beforeEach(async () => {
    // Also drops replies that an earlier test queued and did not use. A call that a test does not
    // prepare then yields undefined.
    vi.resetAllMocks()
    // With an empty answer the submission still goes ahead; the test about hours answers '3'
    // instead.
    vi.mocked(confirm).mockResolvedValue('')
    api.getChecklistDraft.mockResolvedValue({})
    // Queued for the first question alone: the order is still open when the submission begins.
    // What a test sets with mockResolvedValue answers the questions after that, so an order can
    // turn out completed halfway through.
    api.getWorkOrder.mockResolvedValueOnce({ status: 'in-progress' })
    inspection = enterInspection(`SUB-${++number}`, owner)
    const items = readChecklist([{ item_id: 1, type: 'text', required: true }])
    inspection.show({ work_order_id: inspection.id, status: 'in-progress' }, items, {})
    // The item is required, so without this answer the submission would stop at its block reasons
    // and send nothing.
    inspection.state.items[0]!.result_value = '好'
    // useSubmission takes nothing but `current` from the core, hence the cast.
    const core = { current: shallowRef(inspection) } as unknown as InspectionCore
    submission = useSubmission(core, shallowRef('') as never)
  })

  // Reads the toast and the draft once the submission has ended. The toast is shared by all tests
  // and stays until something replaces it.
  async function submit() {
    await submission.submitInspection()
    return { told: shownToast.value?.text, draft: await loadDraft(inspection.id, owner) }
  }

  it('leaves nothing behind once the server has it', async () => {
    api.completeWorkOrderChecklist.mockResolvedValue({ success: true })
    expect(await submit()).toEqual({ told: '点检已提交', draft: null })
    expect(inspection.readOnly).toBe(true)
  })

  it('takes along the photos that the phone is still making smaller, also one that was chosen since', async () => {
    // Holds the resolvers of the picks, in the order of choosing. A photo counts as chosen at once
    // through onChosen, but is ready when the test calls its resolver.
    const ready: ((photos: string[]) => void)[] = []
    vi.mocked(pick).mockImplementation(({ onChosen }) => {
      onChosen?.(1)
      return new Promise((resolve) => ready.push(resolve))
    })
    api.getWorkOrderAttachments.mockResolvedValue([])
    api.uploadWorkOrderFile.mockImplementation(async (_, file: string) => ({ url: file.slice(9) }))
    api.completeWorkOrderChecklist.mockResolvedValue({ success: true })
    const photos = useItemPhotos({ current: shallowRef(inspection) })
    // The promise is returned inside an object. Returned bare, `await take()` would wait for the
    // photo itself, which becomes ready much later.
    const take = async () => {
      const taking = photos.takePhoto(inspection.state.items[0]!)
      // takePhoto has to put its question before its first pause, as the answer is given right
      // after the call.
      openSourceQuestion.value!.answer('album')
      await flushPromises()
      return { taking }
    }
    const first = await take()
    // At a pause in the typing.
    void inspection.send()
    await flushPromises()
    const second = await take()
    // Nothing shows of them yet: somebody goes back, and opens it again.
    void leaveInspection(inspection)
    await new Promise((resolve) => setTimeout(resolve, 100))
    // Coming back gives the same object, so photos that are still being made smaller land in the
    // items that get submitted.
    expect(enterInspection(inspection.id, owner)).toBe(inspection)
    const submitted = submit()
    await vi.waitFor(() => expect(api.getWorkOrder).toHaveBeenCalled())
    await flushPromises()
    ready[0]!(['local://1/rope.jpg'])
    // Leaves time between the two photos, so the submission has to go on waiting for the second
    // after the first has come.
    await new Promise((resolve) => setTimeout(resolve, 100))
    ready[1]!(['local://2/hook.jpg'])
    await Promise.all([first.taking, second.taking])
    expect((await submitted).told).toBe('点检已提交')
    const [, { checklist }] = api.completeWorkOrderChecklist.mock.lastCall!
    // Both photos go in one request, in the order in which they were chosen.
    expect(checklist).toMatchObject([{ photo_urls: ['/rope.jpg', '/hook.jpg'] }])
  })

  it('keeps everything when it is refused, says why, and asks for what the checklist has got since', async () => {
    // Answers the questions after the first, which uses up the reply queued in beforeEach.
    api.getWorkOrder.mockResolvedValue({ status: 'in-progress' })
    api.getWorkOrderChecklist.mockResolvedValue([
      { item_id: 1, type: 'text' },
      { item_id: 2, type: 'signature' },
    ])
    // A 422 is an answer of the server, so its own words are shown and the checklist is read
    // again.
    api.completeWorkOrderChecklist.mockRejectedValue(new RequestError('检查人签名未完成', 422))
    const { told, draft } = await submit()
    expect(told).toBe('检查人签名未完成')
    expect(draft?.draft.checklist).toMatchObject([{ result_value: '好' }])
    expect([inspection.readOnly, inspection.state.submitting]).toEqual([false, false])
    // The reading is not awaited by the submission, hence waitFor. `{}` fits any object, but the
    // length has to match: the new signature item must have arrived, and the answer must have
    // outlived the reading.
    await vi.waitFor(() => expect(inspection.state.items).toMatchObject([{ result_value: '好' }, {}]))
  })

  // A status proves that the server has answered. Words meant for people are shown as they are,
  // while a bare 'HTTP 500' gives way to the general text.
  it.each([
    ['系统维护至 14:00', 503, '系统维护至 14:00'],
    ['HTTP 500', 500, '提交失败，请稍后重试'],
  ])('blames no network when the server has answered: %s', async (words, status, text) => {
    api.completeWorkOrderChecklist.mockRejectedValue(new RequestError(words, status))
    api.getWorkOrder.mockResolvedValue({ status: 'in-progress' })
    expect((await submit()).told).toBe(text)
    api.getWorkOrderAttachments.mockResolvedValue([])
    api.uploadWorkOrderFile.mockRejectedValue(new RequestError(words, status))
    // The second try fails at the upload instead. The error of the upload has to reach the toast
    // with its status, or the network would be blamed.
    inspection.state.items[0]!.photos = [{ url: 'local://1/rope.jpg', local_url: 'local://1/rope.jpg' }]
    expect((await submit()).told).toBe(text)
    // That one call is from the first try: a checklist whose photo is still waiting is not handed
    // in.
    expect(api.completeWorkOrderChecklist).toHaveBeenCalledOnce()
  })

  it.each([413, 500])(
    'carries a signature whose file the server does not take, and what a colleague has entered: %s',
    async (status) => {
      // The image differs for each status, so the two cases do not share a picture.
      const image = `data:image/png;base64,${btoa(String(status))}`
      const [item] = inspection.state.items
      Object.assign(item!, { check_type: 'signature', signature_url: image })
      api.getWorkOrderAttachments.mockResolvedValue([])
      api.uploadWorkOrderFile.mockRejectedValue(new RequestError('not taken', status))
      // An entry is keyed by the part and who entered it. This remark exists in the server's draft
      // alone, so it can reach the checklist only by merging.
      const remark = { 'remark colleague': { at: 1, says: '漏油' } }
      api.getChecklistDraft.mockResolvedValue({ checklist: [{ item_id: 1, _entries: remark }] })
      api.completeWorkOrderChecklist.mockResolvedValue({ success: true })
      expect(await submit()).toEqual({ told: '点检已提交', draft: null })
      const [, { checklist }] = api.completeWorkOrderChecklist.mock.lastCall!
      // The image itself stands where a URL would be. Unlike a photo, a signature that could not
      // be uploaded does not hold the checklist back.
      expect(checklist).toMatchObject([{ signature_url: image, remark: '漏油' }])
    },
  )

  it('looks whether it has arrived when no reply comes', async () => {
    // An error without a status means that no reply came, so the submission asks for the order to
    // learn whether it was taken.
    api.completeWorkOrderChecklist.mockRejectedValue(new RequestError('timeout'))
    api.getWorkOrder.mockResolvedValue({ status: 'in-progress' })
    expect((await submit()).told).toBe('提交失败，请检查网络后重试')
    // It has arrived all the same.
    api.getWorkOrder.mockResolvedValue({ status: 'completed' })
    // The server holds the same answer as the phone, so nothing is left to deliver and the draft
    // goes.
    api.getWorkOrderChecklist.mockResolvedValue([{ item_id: 1, type: 'text', value: '好' }])
    expect(await submit()).toEqual({ told: '点检已提交', draft: null })
    // Counted over both tries: the second finds the order completed and does not hand it in again.
    expect(api.completeWorkOrderChecklist).toHaveBeenCalledOnce()
  })

  it('speaks of no colleague when a slow line takes long to tell what has arrived', async () => {
    // Replaces setTimeout alone, so promises and the clock run as usual.
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    try {
      api.completeWorkOrderChecklist.mockRejectedValue(new RequestError('timeout'))
      api.getWorkOrder.mockResolvedValue({ status: 'completed' })
      const checklist = [{ item_id: 1, type: 'text', value: '好' }]
      api.getWorkOrderChecklist.mockImplementation(
        () => new Promise((resolve) => void setTimeout(() => resolve(checklist), 8000)),
      )
      const submitted = submit()
      // The reply is timed from this call, so time may be moved on only after it was made.
      await vi.waitFor(() => expect(api.getWorkOrderChecklist).toHaveBeenCalled())
      await vi.advanceTimersByTimeAsync(8000)
      expect(await submitted).toEqual({ told: '点检已提交', draft: null })
    } finally {
      // In `finally`, so that a failed expectation does not leave the later tests with timers that
      // stand still.
      vi.useRealTimers()
    }
  })

  it('is no failure when the line breaks before it can show what has arrived', async () => {
    api.completeWorkOrderChecklist.mockRejectedValue(new RequestError('timeout'))
    api.getWorkOrder.mockResolvedValue({ status: 'completed' })
    // meetCompletion fails with this. The submission takes that for "not shown", marks the order
    // as completed itself and still reports success.
    api.getWorkOrderChecklist.mockRejectedValue(new RequestError('no network'))
    expect((await submit()).told).toBe('点检已提交')
    expect(inspection.readOnly).toBe(true)
  })

  // When untilSent begins there is no photo, so the limit of a minute applies. When it runs out,
  // the items are looked at again: a photo is waiting now, and the sending is awaited without a
  // limit.
  it('gives photos more than a minute, also those that were still being made smaller when it began', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    try {
      const { items } = inspection.state
      let arrive!: (how: string) => void
      const sent = untilSent(items, new Promise<string>((resolve) => (arrive = resolve)))
      // Must come after the call: a photo that was there from the start would skip the limit, and
      // its second look would go untested.
      items[0]!.photos = [{ url: 'local://1/rope.jpg' }]
      await vi.advanceTimersByTimeAsync(60_000)
      arrive('sent')
      expect(await sent).toBe('sent')
    } finally {
      vi.useRealTimers()
    }
  })

  it('waits a minute at most for a silent server that still has the answers of before', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    try {
      // Never answers, so the sending that begins first stays open and the submission has to wait
      // behind it.
      api.getChecklistDraft.mockReturnValue(new Promise(() => {}))
      void inspection.send()
      const submitted = submit()
      // The limit has to be running before time moves on; set later, it would not run out.
      await vi.waitFor(() => expect(vi.getTimerCount()).toBeGreaterThan(0))
      await vi.advanceTimersByTimeAsync(60_000)
      expect((await submitted).told).toBe('提交失败，请检查网络后重试')
      expect(inspection.state.submitting).toBe(false)
    } finally {
      vi.useRealTimers()
    }
  })

  it('takes along what a colleague has entered since, and looks at it again', async () => {
    // Dated 1e6 ms ahead, about 17 minutes, so it is later than whatever the test enters. A
    // 'replace' without a remark blocks the submission, though the phone's own answers were
    // complete.
    const theirs = {
      item_id: 1,
      verdict: 'replace',
      result_value: '',
      _entries: { 'verdict colleague': { at: Date.now() + 1e6, says: 'replace' } },
    }
    api.getChecklistDraft.mockResolvedValue({ checklist: [theirs], savedAt: '' })
    await submit()
    expect(api.completeWorkOrderChecklist).not.toHaveBeenCalled()
    // The reasons are the last question, after the one that came before the sending.
    expect(vi.mocked(confirm).mock.lastCall![0].message).toContain('磨损/更换需填写描述')
  })

  it('shows an order that a colleague has submitted, and keeps what never got into it', async () => {
    // The order is open at the first question and completed at the next, so both the checklist and
    // the draft are refused.
    const refused = new RequestError('点检已提交', 409)
    api.completeWorkOrderChecklist.mockRejectedValue(refused)
    api.saveChecklistDraft.mockRejectedValue(refused)
    api.getWorkOrder.mockResolvedValue({ status: 'completed' })
    api.getWorkOrderChecklist.mockResolvedValue([{ item_id: 1, type: 'text', value: '坏' }])
    const { told, draft } = await submit()
    expect(told).toMatch('未能送达')
    expect(inspection.state).toMatchObject({
      order: { status: 'completed' },
      items: [{ result_value: '坏' }],
    })
    // The screen shows what the server holds, '坏', while the draft keeps the '好' that did not get
    // there. That remaining draft is why the toast says so.
    expect(draft?.draft).toMatchObject({
      workOrder: { status: 'completed' },
      checklist: [{ result_value: '好' }],
    })
  })

  it('sends nothing for an order that a colleague has completed before: the server would hide it for good', async () => {
    // mockReset also removes the queued 'in-progress', so the order is completed from the first
    // question on.
    api.getWorkOrder.mockReset().mockResolvedValue({ status: 'completed' })
    api.getWorkOrderChecklist.mockResolvedValue([{ item_id: 1, type: 'text', value: '坏' }])
    const { told, draft } = await submit()
    expect(told).toMatch('未能送达')
    // The answer is kept as readable text among the late ones.
    expect(draft?.draft.late).toMatchObject([{ text: expect.stringContaining('好') }])
    expect(
      [api.saveChecklistDraft, api.completeWorkOrderChecklist].flatMap(({ mock }) => mock.calls),
    ).toEqual([])
  })

  it.each([403, 500])(
    'carries everything itself when the server tells nobody whether the order is completed: %s',
    async (status) => {
      api.getWorkOrder.mockReset().mockRejectedValue(new RequestError('no answer', status))
      api.getWorkOrderAttachments.mockResolvedValue([])
      inspection.state.items[0]!.photos = [{ url: `local://${status}/a.jpg` }]
      // Fails once and without a status, so the first try blames the network and keeps the photo
      // for the second.
      api.uploadWorkOrderFile.mockRejectedValueOnce(new RequestError('no network'))
      expect((await submit()).told).toBe('提交失败，请检查网络后重试')
      api.uploadWorkOrderFile.mockResolvedValue({ url: '/media/a.jpg' })
      const remark = { 'remark colleague': { at: 1, says: '漏油' } }
      api.getChecklistDraft.mockResolvedValue({ checklist: [{ item_id: 1, _entries: remark }] })
      api.completeWorkOrderChecklist.mockResolvedValue({ success: true })
      expect(await submit()).toEqual({ told: '点检已提交', draft: null })
      const [, { checklist }] = api.completeWorkOrderChecklist.mock.lastCall!
      // The answer is called `value` in the request and `result_value` on the phone.
      expect(checklist).toMatchObject([{ value: '好', remark: '漏油', photo_urls: ['/media/a.jpg'] }])
    },
  )

  it('is dated by the clock of the server: that of a phone may be hours off', async () => {
    noteServerTime('Tue, 06 Jan 2026 08:00:00 GMT')
    api.completeWorkOrderChecklist.mockResolvedValue({ success: true })
    await submit()
    const [, { completed_at }] = api.completeWorkOrderChecklist.mock.lastCall!
    // Leaves the seconds open, as the clock runs on from 08:00:00 while the test submits.
    expect(completed_at).toMatch(/^2026-01-06T08:00/)
    // The server's time is shared by the module, so it is set back to now for the tests that
    // follow.
    noteServerTime(new Date().toUTCString())
  })

  it.each([
    [2, '点检已提交 · 工时记录为 2 h'],
    [3, '点检已提交'],
  ])('tells which hours hold when a colleague has submitted %s', async (actual_hours, text) => {
    // The phone says 3 hours. If the server has 2, the toast names those that hold; if it has 3 as
    // well, there is nothing to add.
    vi.mocked(confirm).mockResolvedValue('3')
    api.completeWorkOrderChecklist.mockRejectedValue(new RequestError('点检已提交', 409))
    api.getWorkOrder.mockResolvedValue({ status: 'completed', actual_hours })
    api.getWorkOrderChecklist.mockResolvedValue([{ item_id: 1, type: 'text', value: '好' }])
    expect((await submit()).told).toBe(text)
  })

  it('leaves it to the sign-in screen to say that the session has ended', async () => {
    // Without this, the toast of an earlier test would still be there and the check below would
    // fail.
    shownToast.value = null
    api.completeWorkOrderChecklist.mockRejectedValue(new RequestError('signed out', 401))
    api.getWorkOrder.mockRejectedValue(new RequestError('signed out', 401))
    const { told, draft } = await submit()
    expect(told).toBeUndefined()
    expect(draft).not.toBeNull()
  })

  it('takes "success: false" for a refusal', async () => {
    // `hand` turns this reply into a RequestError with status 422, so it takes the same way as a
    // refusal.
    api.completeWorkOrderChecklist.mockResolvedValue({ success: false })
    api.getWorkOrder.mockResolvedValue({ status: 'in-progress' })
    expect((await submit()).draft).not.toBeNull()
  })
})
