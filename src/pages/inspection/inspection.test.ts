/*
 * Runs an order's inspection through opening, saving, sending and leaving, with six server calls
 * mocked and the draft modules left real. A test usually opens an inspection, writes straight into
 * its state items, lets close, save or send carry them on, and then reads the stored draft or the
 * body that the mocked saveChecklistDraft received. What one test stores stays on the device for
 * the next, so beforeEach hands out a new order id and sets the server's default answers again. A
 * RequestError without a status plays the part of a lost network, one with a status that of a
 * refusal.
 */
import { nextTick } from 'vue'
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { create, nameOf, removeSent } from '@/platform/device/files'
import * as store from '@/platform/storage/store'
import type { WorkOrder } from '@/types'
import { RequestError } from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { currentOwner } from '@/utils/session/owner'
import { todayYmd } from '@/utils/text/format'
import { checkNumericValue, selectOption, setVerdict } from './checklist/answers'
import { newChild } from './group/child'
import { readDraftState } from './group/loading'
import { changeMark, loadDraft, noteLost } from './saving/draft-store'
import { createInspection } from './order'
import { enterInspection, leaveInspection, sendAnswers } from './opened'
import { openInspection } from './opening'
import { saveInspectionSnapshot } from './saving/snapshot'

/**
 * Vitest moves vi.mock above the imports, so the object that its factory spreads has to be hoisted
 * as well, or it would not exist yet when the module is first loaded.
 */
const api = vi.hoisted(() => ({
  getWorkOrder: vi.fn(),
  getWorkOrderChecklist: vi.fn(),
  getChecklistDraft: vi.fn(),
  saveChecklistDraft: vi.fn(),
  uploadWorkOrderFile: vi.fn(),
  getWorkOrderAttachments: vi.fn(),
}))
// The real module is spread first and the mocks over it: RequestError stays the class that the
// inspection code itself imports, and just the six named calls are replaced.
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), ...api }))

const owner = { userId: 'U-1', tenantId: 'T-1' }
/**
 * A function and not a ready promise, so that each call rejects anew and no rejection lies about
 * unhandled before somebody asks.
 */
const lost = () => Promise.reject(new RequestError('no network'))
const text = (id: number, value = '') => ({ item_id: id, type: 'text', value })
let number = 0
let id = ''

// The arrow returns the promise of ensureTexts, which makes vitest wait for it before the first
// test starts.
beforeAll(() => ensureTexts())
beforeEach(() => {
  // This drops recorded calls and also the implementations that a former test has set, so the
  // defaults have to come after it.
  vi.resetAllMocks()
  // Drafts are found by order id. Counting up gives WO-1, WO-2 and so on, and no test meets the
  // draft of another.
  id = `WO-${++number}`
  api.getWorkOrder.mockResolvedValue({ status: 'in-progress' })
  // The list comes wrapped in an object here, while several tests answer with a bare array:
  // opening has to take both forms.
  api.getWorkOrderChecklist.mockResolvedValue({ items: [text(1), text(2), text(3)] })
  api.getChecklistDraft.mockResolvedValue({})
  api.saveChecklistDraft.mockResolvedValue({})
  api.getWorkOrderAttachments.mockResolvedValue([])
})

/**
 * Goes past enterInspection, so a second call can stand for another tab or for the app after a
 * restart. It rejects when openInspection does.
 */
async function open(whose = owner) {
  const inspection = createInspection(id, whose)
  await openInspection(inspection)
  return inspection
}
type Opened = Awaited<ReturnType<typeof open>>
const values = ({ state }: Opened) => state.items.map((item) => item.result_value)
/**
 * Reads from the device and not from the state on the screen. It gives undefined when the default
 * owner has no draft of this order.
 */
const stored = async () => (await loadDraft(id, owner))?.draft.checklist.map((item) => item.result_value)
const theirs = (savedAt: string, ...checklist: object[]) => ({ savedAt, checklist })

describe('opening', () => {
  it('saves nothing until the checklist is there, nor when nothing was changed', async () => {
    const inspection = createInspection(id, owner)
    const opening = openInspection(inspection)
    // The first close comes while the checklist is still on its way, the second after it has
    // arrived with nothing entered. Neither may leave a draft, as an empty one would look like
    // work to be sent.
    await inspection.close()
    await opening
    await inspection.close()
    expect(await loadDraft(id, owner)).toBeNull()
  })

  it('shows what this phone and others have entered', async () => {
    // The server's draft answers items 1 and 2, the phone then changes item 1. Opened again, item
    // 1 shows the phone's unsent answer, item 2 the server's, and item 3, which nobody filled,
    // stays empty.
    api.getChecklistDraft.mockResolvedValue(theirs('1', text(1, 'theirs'), text(2, 'theirs')))
    const first = await open()
    first.state.items[0]!.result_value = 'mine'
    await first.close()
    expect(values(await open())).toEqual(['mine', 'theirs', ''])
  })

  it('shows the stored checklist when nobody can be reached, and puts a late one below what was entered', async () => {
    await (await open()).close()
    const first = await open()
    await saveInspectionSnapshot(
      { workOrderId: id, workOrder: null, checklist: first.state.items, savedAt: '' },
      owner,
    )
    // From here the order can't be fetched. The snapshot stored above lets openInspection resolve
    // with a snapshot property where it would otherwise reject.
    api.getWorkOrder.mockImplementation(lost)
    const opened = createInspection(id, owner)
    expect(await openInspection(opened)).toHaveProperty('snapshot')
    // Kept to compare the object itself later: an input that is bound to this item must still
    // write into the list after the late checklist has been merged.
    const writing = opened.state.items[0]!
    writing.result_value = 'offline'

    api.getWorkOrder.mockResolvedValue({ status: 'in-progress' })
    // The late list has items 1 and 4. Item 1 keeps 'offline' although the server sends it empty,
    // item 4 brings its own value, and items 2 and 3 leave the screen.
    api.getWorkOrderChecklist.mockResolvedValue([text(1), text(4, 'new')])
    await openInspection(opened)
    expect(values(opened)).toEqual(['offline', 'new'])
    expect(opened.state.items[0]).toBe(writing)
  })

  it('asks nobody for an item that the checklist has lost, and keeps the answer to another', async () => {
    const first = await open()
    for (const at of [0, 1]) first.state.items[at]!.result_value = 'entered'
    await first.close()
    // Item 2 is gone from the checklist, though the draft holds an answer to it.
    api.getWorkOrderChecklist.mockResolvedValue([text(1)])
    const again = await open()
    // No answer changes after this opening, and a close without any change need not store.
    // Touching asks for a draft to be written from the shortened list, which is the moment when
    // the second answer could get lost.
    again.touch()
    await again.close()
    expect(await stored()).toEqual(['entered', 'entered'])
    // With item 1 answered and item 2 no longer asked for, the order counts as complete, though
    // the draft still carries both answers.
    expect(await readDraftState(newChild(id, null), owner)).toMatchObject({ complete: true })
  })

  it('goes on with the draft alone when the app had ended before the checklist was kept', async () => {
    const first = await open()
    first.state.items[1]!.result_value = 'entered'
    await first.close()
    // No snapshot was saved in this test, so the three items and the status can come from nothing
    // but what closing has left on the phone.
    api.getWorkOrder.mockImplementation(lost)
    const again = await open()
    expect(values(again)).toEqual(['', 'entered', ''])
    expect(again.state.order).toMatchObject({ status: 'in-progress' })
  })

  it.each([
    ['nothing', undefined],
    ['what nobody else has', 'unsent'],
  ])('shows %s of an order in a cellar that was refused before', async (_, entered) => {
    const first = await open(currentOwner())
    if (entered) first.state.items[0]!.result_value = entered
    await first.close()
    const { items } = first.state
    await saveInspectionSnapshot(
      { workOrderId: id, workOrder: null, checklist: items, savedAt: '' },
      first.owner,
    )
    // A refusal by the server outlasts the connection: once it was told, the stored checklist no
    // longer opens the order offline. An unsent answer is the exception, since it would otherwise
    // be out of reach for the person who entered it.
    api.getWorkOrder.mockRejectedValue(new RequestError('no right', 403))
    await expect(open(first.owner)).rejects.toThrow('no right')
    api.getWorkOrder.mockImplementation(lost)
    if (entered) expect(values(await open(first.owner))).toContain(entered)
    else await expect(open(first.owner)).rejects.toThrow('no network')
  })

  it('tells a refusal, and "nobody reached" without a stored checklist, as failures', async () => {
    // Both failures hit the checklist while the order itself can still be fetched, so opening has
    // to pass on an error of either request.
    api.getWorkOrderChecklist.mockRejectedValue(new RequestError('gone', 404))
    await expect(open()).rejects.toThrow('gone')
    api.getWorkOrderChecklist.mockImplementation(lost)
    await expect(open()).rejects.toThrow('no network')
  })
})

describe('saving', () => {
  it('finds every answer that was there a second before, whenever the app ends', async () => {
    // The ids run from 0 to 119, equal to the positions, so an item number can be used as an index
    // into the stored list.
    api.getWorkOrderChecklist.mockResolvedValue(Array.from({ length: 120 }, (_, at) => text(at)))
    const { state } = await open()
    const entered: { at: number; item: number; value: string }[] = []
    const end = Date.now() + 2500
    let moments = 0
    // Runs for 2.5 seconds, and longer on a slow machine until at least six moments have been
    // compared.
    while (Date.now() < end || moments < 6) {
      const item = Math.floor(Math.random() * 120)
      // The running number makes each value unique, so an older answer to the same item can't pass
      // for the latest.
      const value = `${entered.length}`
      state.items[item]!.result_value = value
      entered.push({ at: Date.now(), item, value })
      await new Promise((resolve) => setTimeout(resolve, Math.random() * 40))
      // About one round in five goes on to compare. The others just enter more, so that the
      // moments fall at odd points of a save.
      if (Math.random() > 0.2) continue
      // What a closed app leaves is what the device holds at this moment.
      const now = Date.now()
      const found = await stored()
      // A later entry replaces an earlier one under the same key: if item 7 got '3' and then '9',
      // just '9' is looked for.
      const latest = new Map(entered.map((each) => [each.item, each]))
      for (const { at, item: of, value: wanted } of latest.values()) {
        // An answer younger than a second may still be waiting for its save and proves nothing, so
        // it is passed over. An older one has to be on the device, whatever was typed after it.
        if (now - at > 1000) expect(found?.[of], `item ${of}`).toBe(wanted)
      }
      moments++
    }
  })

  it('stores by itself what was entered the moment that an answer of the server came', async () => {
    const inspection = await open()
    inspection.state.items[0]!.result_value = 'mine'
    // The merge follows in the same tick as the entry, before Vue has run any watcher. The entry
    // must not be taken for something that the merge has brought, or nobody would store it, for
    // save is not called here.
    inspection.merge(null)
    await vi.waitFor(async () => expect(await stored()).toEqual(['mine', '', '']))
  })

  it('keeps what two tabs enter in one order', async () => {
    // Both are open before either enters anything, so neither holds the other's answer. The second
    // save has to join its answer to what is stored and not write its own list over it.
    const [one, other] = [await open(), await open()]
    one.state.items[0]!.result_value = 'a'
    await one.save()
    other.state.items[1]!.result_value = 'b'
    await other.save()
    expect(await stored()).toEqual(['a', 'b', ''])
  })

  it('keeps a draft beside the database when that refuses it, until it takes one again', async () => {
    const inspection = await open()
    const refuse = vi.spyOn(OfflineStorage, 'changeDraft').mockRejectedValue(new Error('full'))
    inspection.state.items[0]!.result_value = 'a'
    // True means that the draft is kept somewhere: the database refuses, and the copy in
    // localStorage takes its place.
    expect(await inspection.save()).toBe(true)
    expect(await stored()).toEqual(['a', '', ''])
    // The key of that copy names the order and no user, so reading has to compare the owner, or a
    // colleague on the same phone would get these answers.
    expect(await loadDraft(id, { ...owner, userId: 'U-2' })).toBeNull()
    refuse.mockRestore()
    inspection.state.items[1]!.result_value = 'b'
    await inspection.save()
    // Once the database has taken the draft, the copy has to go, and the answer 'a' that was
    // stored only there must have moved along.
    expect(localStorage.getItem(`inspection_draft_${id}`)).toBeNull()
    expect(await stored()).toEqual(['a', 'b', ''])
  })

  it('sends what the phone has no room for', async () => {
    const inspection = await open()
    const refuse = vi.spyOn(OfflineStorage, 'changeDraft').mockRejectedValue(new Error('full'))
    // Now the second place refuses too, so save has to admit with false that nothing was kept.
    // Sending still works, as it takes the answers from the open inspection.
    const full = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
      throw new Error('full')
    })
    inspection.state.items[0]!.result_value = 'a'
    expect(await inspection.save()).toBe(false)
    expect(await inspection.send()).toBe('sent')
    expect(api.saveChecklistDraft.mock.lastCall![1].checklist[0].result_value).toBe('a')
    refuse.mockRestore()
    full.mockRestore()
  })

  it('leaves nothing on the phone once the server has the order, also of a save under way', async () => {
    const inspection = await open()
    selectOption(inspection.state.items[0]!, '正常')
    // Not awaited on purpose: accepted has to clear the draft although this save is still writing,
    // and the save must not put it back afterwards.
    const saving = inspection.save()
    await inspection.accepted()
    await saving
    // An answer entered after the server has taken the order is not stored either, not even by
    // close.
    inspection.state.items[1]!.result_value = 'late'
    await inspection.close()
    expect(await loadDraft(id, owner)).toBeNull()
  })
})

describe('sending', () => {
  it("never puts this phone's answers over newer ones of others", async () => {
    const inspection = await open()
    inspection.state.items[0]!.result_value = 'mine'
    // Set after opening, so the phone learns of this draft only while sending. Item 1 was changed
    // here and stays 'mine', item 2 was left alone and takes 'theirs', both in the body and on the
    // screen.
    api.getChecklistDraft.mockResolvedValue(theirs('2', text(1, 'old'), text(2, 'theirs')))
    expect(await inspection.send()).toBe('sent')
    const [, body] = api.saveChecklistDraft.mock.lastCall!
    expect(body.checklist.map((item: { value: string }) => item.value)).toEqual(['mine', 'theirs', ''])
    expect(values(inspection)).toEqual(['mine', 'theirs', ''])
    expect((await loadDraft(id, owner))?.synced).toBe(true)

    // What was sent yields to what came later, and fills what that leaves open.
    api.getChecklistDraft.mockResolvedValue(theirs('3', text(1, 'newer')))
    // Item 1 was sent and not touched since, so 'newer' wins. The server's draft lacks item 2,
    // which the phone fills with 'theirs'. That makes the phone's list differ from the server's,
    // hence unsent.
    const again = await open()
    expect(values(again)).toEqual(['newer', 'theirs', ''])
    expect(again.unsent).toBe(true)
  })

  it('gives way to what a colleague has corrected since, and to nothing else', async () => {
    const [mine, colleague] = [await open(), createInspection(id, { ...owner, userId: 'U-2' })]
    // Plays the server's memory for both users: what one saves is what the other reads next.
    let draft = {}
    api.getChecklistDraft.mockImplementation(async () => draft)
    api.saveChecklistDraft.mockImplementation(async (_: string, body: object) => {
      // A copy through JSON, as over the network. With the object itself, later changes in the
      // state would alter what the server seems to hold.
      draft = JSON.parse(JSON.stringify(body))
    })
    Object.assign(mine.state.items[0]!, { result_value: 'first', remark: 'r', notes: 'r' })
    mine.state.items[1]!.result_value = 'second'
    await mine.send()
    await openInspection(colleague)
    setVerdict(colleague.state.items[0]!, 'replace')
    Object.assign(colleague.state.items[0]!, { result_value: 'corrected', remark: '', notes: '' })
    await colleague.send()

    // Nothing has changed since the last sending, which is told apart from 'sent'.
    expect(await colleague.send()).toBe('same')

    mine.state.items[1]!.result_value = 'mine again'
    // Gives Vue's watchers their turn, so that the change is noticed as a new entry before sending
    // compares it with the server's draft.
    await nextTick()
    await mine.send()
    // Item 1 has been untouched here since it was sent, so the correction wins, and so does the
    // emptied remark: clearing a field counts as a change. Item 2 was changed again and stays.
    expect(values(mine)).toEqual(['corrected', 'mine again', ''])
    expect(mine.state.items[0]).toMatchObject({ verdict: 'replace', remark: '' })
    expect((draft as { checklist: object[] }).checklist).toMatchObject([
      { result_value: 'corrected' },
      { result_value: 'mine again' },
      {},
    ])
  })

  it('counts as sent only with its pictures, which wait for the network and not for a refusal', async () => {
    const inspection = await open()
    const [item] = inspection.state.items
    item!.photos = [{ url: await create(new Blob(['x']), 'a.jpg', { keep: true }) }]
    api.uploadWorkOrderFile.mockImplementation(lost)
    expect(await inspection.send()).toBe('waiting')
    expect(await removeSent(1)).toBe(false)
    // While its photo waits for the network, the draft is held back as well, for it could name no
    // address that others can open.
    expect(api.saveChecklistDraft).not.toHaveBeenCalled()
    await inspection.close()

    api.uploadWorkOrderFile.mockResolvedValue({ data: { file_path: '/media/a.jpg' } })
    // A 404 for the draft means that the server has none yet, and sending goes on. For the order
    // itself the same status is a failure.
    api.getChecklistDraft.mockRejectedValue(new RequestError('no draft', 404))
    api.saveChecklistDraft.mockImplementationOnce(async (_, draft) => {
      api.getChecklistDraft.mockResolvedValueOnce(JSON.parse(JSON.stringify(draft)))
    })
    const put = vi.spyOn(IDBObjectStore.prototype, 'put')
    expect(await sendAnswers(id, owner)).toBe('sent')
    expect(await sendAnswers(id, owner)).toBe('nothing')
    // A full phone may give it up, and not before the draft has its address.
    const records = put.mock.calls.map(([record]) => record)
    // A search without a hit gives -1, so the pair 0 and 1 shows that both records were written
    // and in which order: first the draft with the server's address, then the photo's record with
    // created at 0. Ending between the two loses no photo.
    const named = records.findIndex((record) => record.text?.includes('"url":"/media/a.jpg"'))
    expect([named, records.findIndex(({ created }) => created === 0)]).toEqual([0, 1])
    put.mockRestore()
    expect(await removeSent(1)).toBe(true)
    const again = await open()
    expect(again.state.items[0]!.photo_urls).toEqual(['/media/a.jpg'])

    again.state.items[1]!.photos = [{ url: 'local://2/b.jpg' }]
    // Unlike a lost network, a refusal does not hold the draft back. It goes out as the second
    // call, the item keeps the reason beside its photo, and the result stays 'waiting'.
    api.uploadWorkOrderFile.mockRejectedValue(new RequestError('too large', 413))
    expect(await again.send()).toBe('waiting')
    expect(api.saveChecklistDraft).toHaveBeenCalledTimes(2)
    expect(again.state.items[1]!.photos[0]).toMatchObject({ refused: 'too large' })
    expect(await again.send()).toBe('waiting')
    await again.close()

    // Somebody who submits asks for another try.
    api.uploadWorkOrderFile.mockResolvedValue({ url: '/media/b.jpg' })
    expect(await sendAnswers(id, owner, { again: true })).toBe('waiting')
    // Asking again is not enough for a photo that the server has refused. Only with refused set as
    // well is it uploaded once more.
    expect(await sendAnswers(id, owner, { again: true, refused: true })).toBe('sent')
  })

  it('leaves a signature open for colleagues while its image is only here: their group would be submitted without it', async () => {
    api.getWorkOrderChecklist.mockResolvedValue([text(1), { item_id: 2, type: 'signature' }])
    const inspection = await open()
    const [written, signed] = inspection.state.items
    written!.result_value = '有油'
    signed!.signature_url = 'data:image/png;base64,AB'
    api.uploadWorkOrderFile.mockImplementation(lost)
    expect(await inspection.send()).toBe('waiting')
    // Hands the body that was just sent to the colleague's phone, where the image doesn't exist.
    // There the signature has to count as open, so complete is false although the text is
    // answered.
    api.getChecklistDraft.mockResolvedValue(api.saveChecklistDraft.mock.lastCall![1])
    const child = newChild(id, { status: 'in-progress' } as WorkOrder)
    expect(await readDraftState(child, { ...owner, userId: 'U-2' })).toMatchObject({ complete: false })
  })

  it.each(['photo', 'signature'])(
    'finds a %s whose answer got lost, and sends none while nobody can tell',
    async (kind) => {
      const inspection = await open()
      const [item] = inspection.state.items
      // The content differs with the sign, so nameOf can tell two drawings apart.
      const drawn = (sign: string) => `data:image/png;base64,${btoa(sign)}`
      const file = kind === 'photo' ? 'local://5/e.jpg' : drawn('e')
      if (kind === 'photo') item!.photos = [{ url: file }]
      else Object.assign(item!, { check_type: 'signature', signature_url: file })
      api.uploadWorkOrderFile.mockImplementation(lost)
      expect(await inspection.send()).toBe('waiting')
      // After a failed upload nobody knows whether the file has arrived. The next try asks for the
      // attachments first, and if that fails too, it waits without uploading, or the server could
      // end up with the file twice.
      api.getWorkOrderAttachments.mockImplementationOnce(lost)
      expect(await inspection.send()).toBe('waiting')
      // The stranger's file comes first in the list, so taking any attachment would give the wrong
      // address. The match has to go by the name made from the file.
      api.getWorkOrderAttachments.mockResolvedValue([
        { filename: nameOf(drawn('of somebody else')), url: '/media/other.png' },
        { filename: nameOf(file), url: '/media/e.jpg' },
      ])
      expect(await inspection.send()).toBe('sent')
      expect(item).toMatchObject(
        kind === 'photo'
          ? { photo_urls: ['/media/e.jpg'] }
          : { signature_remote_url: expect.stringMatching(/\/media\/e\.jpg$/) },
      )
      // Three sendings, one upload: the third took the address from the list.
      expect(api.uploadWorkOrderFile).toHaveBeenCalledOnce()
    },
  )

  it('still waits for a photo that was taken while the answers went out', async () => {
    const inspection = await open()
    inspection.state.items[0]!.result_value = 'a'
    // The photo appears in the middle of send, after the files were looked at and before the draft
    // goes out. Sending has to look again at the end, or the draft would be marked as synced with
    // a photo that nobody uploaded.
    api.getChecklistDraft.mockImplementation(async () => {
      inspection.state.items[1]!.photos = [{ url: 'local://3/c.jpg' }]
      return {}
    })
    expect(await inspection.send()).toBe('waiting')
    expect((await loadDraft(id, owner))?.synced).toBe(false)
  })

  it('sends a photo once when its order is left and opened again meanwhile', async () => {
    const first = await open()
    first.state.items[0]!.photos = [{ url: 'local://4/d.jpg' }]
    await first.save()
    const again = await open()
    api.uploadWorkOrderFile.mockImplementation(async () => ({ url: '/media/d.jpg' }))
    // Two inspections hold the same stored photo and upload at once. They have to share one
    // upload, and both get its address.
    await Promise.all([first.upload(), again.upload()])
    expect(api.uploadWorkOrderFile).toHaveBeenCalledOnce()
    expect(again.state.items[0]!.photo_urls).toEqual(['/media/d.jpg'])
  })

  it('sends photos that are ready only after their user has left: a colleague would submit without them', async () => {
    store.set('kalvio_token', 'T')
    const inspection = enterInspection(id, currentOwner())
    await openInspection(inspection)
    const ready = inspection.waitForPhotos()
    // Leaving begins before the photo is there and must not finish until ready is called. The
    // photo added in between then still goes out, without anybody calling send.
    const leaving = leaveInspection(inspection)
    api.uploadWorkOrderFile.mockResolvedValue({ url: '/media/g.jpg' })
    inspection.state.items[0]!.photos = [{ url: 'local://7/g.jpg' }]
    ready()
    await leaving
    await vi.waitFor(() => expect(api.saveChecklistDraft).toHaveBeenCalled())
    store.remove('kalvio_token')
    expect(api.saveChecklistDraft.mock.lastCall![1].checklist[0].photo_urls).toEqual(['/media/g.jpg'])
  })

  it.each(['left', 'open'])(
    'keeps for the profile what waited in an inspection that is %s until a colleague had submitted: nobody reads its draft',
    async (how) => {
      const first = enterInspection(id, owner)
      await openInspection(first)
      first.state.items[0]!.result_value = 'a crack'
      await (how === 'left' ? leaveInspection(first) : first.save())
      api.getWorkOrder.mockResolvedValue({ status: 'completed' })
      // The order is completed by now, so no draft is sent. The answer moves as text, with day and
      // time, into the draft's late list.
      expect(await sendAnswers(id, owner)).toBe('late')
      expect(api.saveChecklistDraft).not.toHaveBeenCalled()
      const late = [{ text: expect.stringMatching(`a crack · ${todayYmd()} ..:..$`) }]
      expect((await loadDraft(id, owner))?.draft).toMatchObject({ late })
      if (how === 'open') await leaveInspection(first)
    },
  )
})

it('sends what was entered before the app was closed by the limits of today, though nobody opens it again', async () => {
  const limited = (max: number) => ({ items: [{ item_id: 1, type: 'numeric', max }] })
  api.getWorkOrderChecklist.mockResolvedValue(limited(80))
  const first = await open()
  first.state.items[0]!.result_value = '70'
  // 70 is within the limit of 80, so the verdict is 'normal'. Against the later limit of 60 the
  // same value becomes 'replace'.
  checkNumericValue(first.state.items[0]!)
  await first.close()
  api.getWorkOrderChecklist.mockResolvedValue(limited(60))
  expect(await sendAnswers(id, owner)).toBe('sent')
  // Both calls made by the end are compared in order: the first carries the verdict under 80, the
  // second the one under 60.
  const verdicts = api.saveChecklistDraft.mock.calls.map(([, { checklist }]) => checklist[0].verdict)
  expect(verdicts).toEqual(['normal', 'replace'])
  expect((await loadDraft(id, owner))?.draft.checklist).toMatchObject([{ result_value: '70', max: 60 }])
})

it('shows in the profile what was entered for an order that is gone, and sends it should that be back', async () => {
  const first = await open(currentOwner())
  first.state.items[0]!.result_value = 'a crack'
  await first.close()
  const kept = async () => (await loadDraft(id, first.owner))?.draft.lost
  api.getWorkOrder.mockRejectedValue(new RequestError('gone', 404))
  await expect(sendAnswers(id, first.owner)).rejects.toThrow('gone')
  expect(await kept()).toMatchObject([{ text: expect.stringContaining('a crack') }])
  api.getWorkOrder.mockImplementation(lost)
  // A lost network after the 404 tells nothing new, so the note stays and is not added a second
  // time.
  await expect(sendAnswers(id, first.owner)).rejects.toThrow('no network')
  expect(await kept()).toHaveLength(1)
  api.getWorkOrder.mockResolvedValue({ status: 'in-progress' })
  // The array is evaluated from left to right, so the note is read after the sending that takes it
  // away.
  expect([await sendAnswers(id, first.owner), await kept()]).toEqual(['sent', undefined])
})

it.each(['closed', 'open'])('asks also for a mark alone whether its order is completed: %s', async (how) => {
  const inspection = enterInspection(id, owner)
  if (how === 'open') {
    await openInspection(inspection)
    inspection.markNa('设备停在高处')
    await inspection.save()
  } else await changeMark(id, owner, '设备停在高处', null)
  api.getWorkOrder.mockResolvedValue({ status: 'completed' })
  // A mark holds no answer worth keeping for the profile, so the draft goes altogether, whether
  // the mark was set in an open inspection or straight in the store.
  expect([await sendAnswers(id, owner), await loadDraft(id, owner)]).toEqual(['late', null])
  await leaveInspection(inspection)
})

it('takes the mark of an order that nobody got to away with the first answer, also after a restart', async () => {
  const first = await open()
  first.state.items[0]!.result_value = 'seen'
  first.markNa('设备停在高处')
  await first.close()
  const again = await open()
  expect(again.state).toMatchObject({
    mark: { reason: '设备停在高处' },
    items: [{ verdict: 'na' }, { verdict: 'na' }, {}],
  })
  // Sending the answer 'seen' doesn't lift the mark. It takes a verdict given by hand to one of
  // the items.
  expect(await again.send()).toBe('sent')
  expect(api.saveChecklistDraft.mock.lastCall![1].checklist[0]).toMatchObject({ result_value: 'seen' })
  expect(again.state.mark?.reason).toBe('设备停在高处')
  setVerdict(again.state.items[1]!, 'normal')
  await nextTick()
  expect(again.state.mark?.reason).toBe('')
  expect(values(again)).toEqual(['seen', '正常', ''])
  // The 'na' that the mark had put on item 1 goes with it, while the answer 'seen' stays. Item 2
  // keeps the verdict just given.
  expect(again.state.items.map((item) => item.verdict)).toEqual([undefined, 'normal', undefined])
})

it.each(['open', 'closed'])(
  'sends what was entered in an order that nobody got to, and keeps the mark: %s',
  async (how) => {
    const inspection = enterInspection(id, owner)
    await openInspection(inspection)
    const [first, second] = inspection.state.items
    first!.photos = [{ url: 'local://6/f.jpg' }]
    inspection.markNa('设备停在高处')
    Object.assign(second!, { remark: '漏油', notes: '漏油' })
    await (how === 'open' ? inspection.save() : leaveInspection(inspection))
    const settle = () => sendAnswers(id, owner, { again: true, refused: true })
    // The first upload fails and the later ones succeed, which gives the three results in turn:
    // waiting, sent, and nothing left to send.
    api.uploadWorkOrderFile.mockImplementationOnce(lost).mockResolvedValue({ url: '/media/f.jpg' })
    api.saveChecklistDraft.mockImplementation(async (_: string, body: object) => {
      api.getChecklistDraft.mockResolvedValue(JSON.parse(JSON.stringify(body)))
    })
    expect([await settle(), await settle(), await settle()]).toEqual(['waiting', 'sent', 'nothing'])
    expect(api.saveChecklistDraft.mock.calls).toMatchObject([
      [id, { checklist: [{ photo_urls: ['/media/f.jpg'] }, { remark: '漏油' }, { remark: '' }] }],
    ])
    // The draft stays unsynced although its answers have gone out, because the mark is still only
    // on this phone.
    expect(await loadDraft(id, owner)).toMatchObject({
      synced: false,
      draft: { mark: { reason: '设备停在高处' } },
    })
    if (how === 'open') await leaveInspection(inspection)
  },
)

it('stores a draft again only when its order gets lost or is found: a full phone has no room for the same once more', async () => {
  await changeMark(id, owner, '设备停在高处', null)
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  // The draft starts as not lost. The first false changes nothing, true is stored, the next false
  // is stored, and the last repeats it: two writes. The spy is set after changeMark, whose own
  // write doesn't count.
  for (const isLost of [false, true, false, false]) await noteLost(id, owner, isLost)
  expect(put).toHaveBeenCalledTimes(2)
  put.mockRestore()
})

it('takes a mark away when a colleague had got there, and keeps one that was set all the same', async () => {
  const seen = { ...text(1, 'seen'), _entries: { 'value colleague': { at: 1, says: 'seen' } } }
  api.getChecklistDraft.mockResolvedValue(theirs('1', seen))
  const mark = async () => {
    await changeMark(id, owner, '设备停在高处', null)
    await sendAnswers(id, owner, { again: true })
    return (await loadDraft(id, owner))?.draft.mark?.reason
  }
  api.getWorkOrderChecklist.mockClear()
  // The first mark was set without knowing of the colleague's answer and is taken away. By the
  // second call the phone has that answer stored, so the mark was set in spite of it and stays.
  expect(await mark()).toBe('')
  expect(api.getWorkOrderChecklist).toHaveBeenCalledOnce()
  expect(await stored()).toEqual(['seen', '', ''])
  expect(await mark()).toBe('设备停在高处')
})

it('stays locked for whoever leaves an order while it is submitted and opens it again, and completed after that', async () => {
  const first = enterInspection(id, owner)
  await openInspection(first)
  first.state.submitting = true
  const leaving = leaveInspection(first)
  // Leaving waits for the submission, so awaiting it alone could hang here. The 20 ms give it time
  // to do what it can before the order is entered again.
  await Promise.race([leaving, new Promise((done) => setTimeout(done, 20))])
  const again = enterInspection(id, owner)
  expect(again.state.submitting).toBe(true)
  // What the screen has asked for comes after the server has taken the order, and tells of before.
  const opening = openInspection(again)
  // The order is accepted while the second opening is under way, whose mocked answer still says
  // in-progress. That older status must not unlock the inspection.
  await first.accepted()
  first.state.submitting = false
  await Promise.all([leaving, opening])
  expect(again.readOnly).toBe(true)
  await leaveInspection(again)
  // Once the completed inspection has been left for good, entering starts afresh in place of
  // handing out the old one.
  expect(enterInspection(id, owner).state.phase).toBe('loading')
})
