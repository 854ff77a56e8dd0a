/*
 * Tests the form that makes and changes records, against a small server held in `stored`. `open`
 * mounts a form as on a phone, and `troubles` decides how the next writes fare. Much of it turns
 * on a save whose answer got lost: the form has to find out from the newest records whether its
 * own has arrived, also after the app was closed. The rest covers merging with a colleague's
 * changes, records deleted or submitted meanwhile, a change of tenant and drafts. Drafts outlive a
 * form, so each test closes its forms and starts by deleting what is left.
 */
import { flushPromises } from '@vue/test-utils'
import { defineComponent, h, nextTick } from 'vue'
import { afterEach, beforeEach, expect, it, type Mock, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { shownToast, toast } from '@/platform/messages/toast'
import * as store from '@/platform/storage/store'
import { mountScreen } from '@/platform/test-screen'
import { setLocale, translate } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { refusal, RequestError } from '@/utils/server/request-error'
import { useRecordForm, type Saved } from './record-form'

interface Line {
  part: string
  name: string
  count: string
}
interface Order {
  title: string
  remark?: string
  customer: string
  customerName: string
  lines: Line[]
}
type Stored = Order & { id: string; created_by: string; status?: string }

/**
 * It has no status, so the form can't tell whether the write has arrived.
 */
const lost = () => new RequestError('lost')
const line = (part: string, count = '1'): Line => ({ part, name: `part ${part}`, count })
const empty = (): Order => ({ title: '', remark: '', customer: 'A', customerName: 'Amber', lines: [] })

let stored: Stored[]
/** How the server fares with the next writes: an error without a status comes after it has done its work. */
let troubles: (Error | undefined)[]
/**
 * Its empty answer lets the save go on.
 */
const ready = vi.fn(async () => '')
const done = vi.fn<(saved: Saved<Order>) => unknown>()

async function act(work: () => unknown): Promise<void> {
  // Each write uses up one trouble. With a status it is thrown before the work, so nothing is
  // stored; without one the work is done first and then the answer is lost.
  const trouble = troubles.shift()
  if (trouble instanceof RequestError && trouble.status) throw trouble
  work()
  if (trouble) throw trouble
}

const server = {
  newest: vi.fn(async () => [...stored]),
  idOf: ({ id }: Stored) => id,
  async read(id: string): Promise<Stored> {
    const found = stored.find((one) => one.id === id)
    if (!found) throw new RequestError('none', 404)
    return found
  },
  async create(body: Order): Promise<string> {
    // The id follows from the count: with one record stored the next is R-2, and after all were
    // deleted it is R-1 again.
    const id = `R-${stored.length + 1}`
    await act(() => stored.push({ ...body, id, created_by: 'U-1' }))
    return id
  },
  update: (id: string, body: Order) =>
    act(() => Object.assign(stored.find((one) => one.id === id) ?? fail(), body)),
}
/**
 * A function, because `throw` can't stand as an expression behind `??`.
 */
const fail = () => {
  throw new RequestError('none', 404)
}

/** A phone with the form open. */
async function open(id = '', changeable = true, makesAnother?: () => Promise<boolean>) {
  let form!: ReturnType<typeof useRecordForm<Order, Stored, Order>>
  const screen = mountScreen(
    defineComponent(() => {
      form = useRecordForm<Order, Stored, Order>({
        draft: 'test',
        empty,
        // The round trip through JSON makes a deep copy and drops an empty remark altogether, as
        // `undefined` isn't written out. The server then gets no `remark` at all.
        bodyOf: (one) => JSON.parse(JSON.stringify({ ...one, remark: one.remark || undefined })),
        // Takes off what the server adds, so that the form compares just its own fields.
        said: ({ id: _, created_by, status, ...order }) => order,
        // `of` ties the name and the lines to the customer: they change together with it and
        // aren't mixed across two customers. `key` tells which lines are the same one, so that two
        // people can change different lines.
        labels: () => ({
          title: { name: 'Title', isText: true },
          remark: { name: 'Remark', isText: true },
          customer: 'Customer',
          customerName: { of: 'customer' },
          lines: {
            name: 'Parts',
            of: 'customer',
            lines: { key: (one) => one.part, name: (one) => one.name, follows: ['name'] },
          },
        }),
        name: (one) => one.title,
        ready,
        problem: (one) => (one.title ? '' : 'no title'),
        makesAnother,
        server: changeable ? server : { ...server, update: undefined },
        isClosed: ({ status }) => status === 'submitted',
        failure: () => ['not saved'],
        saved: done,
      })
      return () => h('div')
    }),
    'purchase-request',
  )
  const record = id ? await server.read(id) : undefined
  // A copy, so that typing into the form doesn't change the server's record, nor a colleague's
  // change the form. For a new record the `{}` merely lets this line run, and `open` below gets
  // `undefined`.
  const { id: _, created_by, status, ...order } = structuredClone(record ?? ({} as Stored))
  await form.open(id, record && order, record)
  // `delete` answers false the second time, so a form closed within a test isn't closed again
  // after it.
  const close = () => openForms.delete(close) && screen.close()
  openForms.add(close)
  return { form, close }
}
/** One that stayed open would keep what is in it among the drafts of the next test. */
const openForms = new Set<() => unknown>()
afterEach(() => openForms.forEach((close) => close()))

beforeEach(async () => {
  await setLocale('en')
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  for (const { id } of await OfflineStorage.getAllDrafts()) await OfflineStorage.deleteDraft(id)
  vi.clearAllMocks()
  stored = []
  troubles = []
})

// The record must be found by what was sent, not by what the form holds later, and neither an
// older equal one nor a colleague's may pass for it.
it('makes a record once when its answer is lost, with what was entered last', async () => {
  stored = [{ ...empty(), title: 'Rope', id: 'R-1', created_by: 'U-1' }]
  const { form } = await open()
  form.form.value.title = 'Rope'
  // Nobody can look for it either, and a colleague writes the same.
  troubles = [lost()]
  // The first reading notes what is there before the write, here R-1. The second, after the lost
  // answer, fails, so this save ends without knowing.
  server.newest.mockImplementationOnce(async () => [...stored]).mockRejectedValueOnce(lost())
  await form.save()
  expect(done).not.toHaveBeenCalled()
  stored.splice(1, 0, { ...stored[0]!, id: 'R-9', created_by: 'U-2' })

  form.form.value.title = 'Two ropes'
  await form.save()
  // R-1 was there before and R-9 is by another user, so R-2 is the form's own. It is changed to
  // the new title instead of a further record being made.
  expect(stored.map((one) => [one.id, one.title])).toEqual([
    ['R-1', 'Rope'],
    ['R-9', 'Rope'],
    ['R-2', 'Two ropes'],
  ])
  expect(done).toHaveBeenCalledWith(expect.objectContaining({ id: 'R-2', isFormer: false }))
})

it('sends it again when it never arrived, although an equal one was there before', async () => {
  stored = [{ ...empty(), title: 'Rope', id: 'R-1', created_by: 'U-1' }]
  // Rejects without calling the real `create`, so unlike with `troubles` nothing is stored. The
  // one 'Rope' in the list was there before, so the second save has to send again.
  const create = vi.spyOn(server, 'create').mockRejectedValueOnce(lost())
  const { form } = await open()
  form.form.value.title = 'Rope'
  await form.save()
  await form.save()
  expect([stored.length, create.mock.calls.length]).toEqual([2, 2])
})

// The earlier try has arrived without the remark and can't be changed. Whoever declines another
// one gets the record as it was sent, marked as former; whoever wants one gets a second record
// with the remark.
it.each([
  [false, 1, { id: 'R-1', isFormer: true, body: { title: 'Rope' } }],
  [true, 2, { id: 'R-2', isFormer: false, body: { title: 'Rope', remark: 'soon' } }],
])('makes another one of a try that nobody can change: %s', async (isWanted, count, saved) => {
  const { form } = await open('', false, async () => isWanted)
  form.form.value.title = 'Rope'
  troubles = [lost()]
  server.newest.mockImplementationOnce(async () => []).mockRejectedValueOnce(lost())
  await form.save()
  form.form.value.remark = 'soon'
  await form.save()
  expect(done.mock.calls).toMatchObject([[saved]])
  expect(stored).toHaveLength(count)
})

it('finds what was sent as it was opened, also after a closed app', async () => {
  const first = await open('', false)
  first.form.fillIn({ title: 'Rope', remark: 'Monday' })
  troubles = [lost()]
  server.newest.mockImplementationOnce(async () => []).mockRejectedValueOnce(lost())
  await first.form.save()
  // Discarding can't find out either whether the record was made, so what is known of that try has
  // to be kept beyond it.
  server.newest.mockRejectedValueOnce(lost())
  // Nothing of its user was in it.
  await first.form.discard()
  first.close()
  const { form } = await open('', false)
  form.fillIn({ remark: 'Tuesday' })
  // The title comes back from the try that was sent, while the newly filled in remark replaces the
  // old one.
  expect(form.form.value).toMatchObject({ title: 'Rope', remark: 'Tuesday' })
  await form.save()
  expect(done.mock.calls).toMatchObject([[{ id: 'R-1', isFormer: true }]])
})

it('ends a form that an earlier try has made after all, before it offers the same once more', async () => {
  const { form } = await open('', false)
  form.form.value.title = 'Rope'
  troubles = [lost()]
  server.newest.mockImplementationOnce(async () => []).mockRejectedValueOnce(lost())
  // Nothing has been sent yet, so this ends nothing and the save after it goes its normal way.
  await form.endArrived()
  await form.save()
  expect(form.isOpen.value).toBe(true)
  // Now the list can be read and shows R-1, so the form closes without sending again. It still
  // holds just what was sent, and the record isn't told as a former one.
  await form.endArrived()
  expect(done.mock.calls).toMatchObject([[{ id: 'R-1', isFormer: false }]])
  expect([stored.length, form.isOpen.value]).toEqual([1, false])
})

it.each([
  ['is told as saved, and the next one begins empty', '', ['', 'Hook'], ['Rope', 'Hook']],
  ['is shown while nobody can tell whether it arrived', 'lost', ['Rope'], ['Rope']],
  ['is shown with what was entered since', 'changed', ['Two ropes'], ['Two ropes']],
])('what was sent when the app was closed %s', async (_, trouble, [shown, next], titles) => {
  const first = await open()
  first.form.form.value.title = 'Rope'
  // The record is stored but the promise stays open, as when the app is closed between the write
  // and its answer.
  vi.spyOn(server, 'create').mockImplementationOnce(async (body) => {
    stored.push({ ...body, id: 'R-1', created_by: 'U-1' })
    return new Promise(() => {})
  })
  void first.form.save()
  await vi.waitFor(() => expect(stored).toHaveLength(1))
  if (trouble === 'changed') first.form.form.value.title = 'Two ropes'
  await nextTick()
  first.close()
  await OfflineStorage.getAllDrafts()
  await flushPromises()

  // With a readable list the new form sees that 'Rope' has arrived, says so and begins empty. With
  // an unreadable one it keeps showing 'Rope' until a save can tell.
  if (trouble === 'lost') server.newest.mockRejectedValueOnce(lost())
  toast('')
  const { form } = await open()
  expect([form.form.value.title, form.isOpen.value, done.mock.calls]).toEqual([shown, true, []])
  expect(shownToast.value?.text).toBe(trouble ? '' : `${translate('common.savedBefore')}: Rope`)
  if (next) form.form.value.title = next
  await form.save()
  // Only the first case ends with two records, as 'Hook' is a new one. In the others the save
  // finds the record that was made and keeps to it.
  expect(stored.map(({ title }) => title)).toEqual(titles)
})

it('keeps what two people have changed, and asks about what both have', async () => {
  const lines = [line('rope'), line('hook'), line('belt')]
  stored = [{ ...empty(), title: 'Stock', lines, id: 'R-1', created_by: 'U-1' }]
  const { form } = await open('R-1')
  form.form.value.remark = 'soon'
  form.form.value.lines = [line('rope'), line('hook', '5'), line('oil', '2')]
  // The colleague changes the title, raises 'rope' to 3 and adds 'lamp'; the form has set the
  // remark, raised 'hook' to 5, dropped 'belt' and added 'oil'. No field or line was changed by
  // both, so all of it is merged without a question.
  Object.assign(stored[0]!, { title: 'Crane 7', lines: [line('rope', '3'), ...lines.slice(1), line('lamp')] })
  await form.save()
  expect(stored[0]).toMatchObject({
    title: 'Crane 7',
    remark: 'soon',
    lines: [line('rope', '3'), line('hook', '5'), line('oil', '2'), line('lamp')],
  })

  for (const isReplaced of [false, true]) {
    const { form: again } = await open('R-1')
    again.form.value.remark = 'tomorrow'
    // The value has to differ from the one the form was opened with, or there would be no change
    // of theirs to ask about. The first round leaves 'next week' behind, so the second needs
    // another.
    const theirs = isReplaced ? 'never' : 'next week'
    stored[0]!.remark = theirs
    const saving = again.save()
    await vi.waitFor(() => expect(openQuestion.value?.message).toContain(`Remark: ${theirs}`))
    await openQuestion.value!.answer(isReplaced)
    await saving
    expect(stored[0]!.remark).toBe(isReplaced ? 'tomorrow' : theirs)
    if (!isReplaced) expect(shownToast.value!.text).toBe(translate('common.notSaved'))
    // Otherwise the refused remark would come back as a draft in the next round.
    await again.discard()
  }
})

it('saves nothing while nobody can tell what a colleague has changed', async () => {
  stored = [{ ...empty(), title: 'Stock', id: 'R-1', created_by: 'U-1' }]
  const { form } = await open('R-1')
  form.form.value.remark = 'soon'
  stored[0]!.title = 'Crane 7'
  // The save first reads the record to compare. If that fails it must not write, as it could undo
  // the colleague's title unseen; the second save can read and merges both.
  vi.spyOn(server, 'read').mockRejectedValueOnce(lost())
  await form.save()
  expect(stored[0]!.remark).toBe('')
  await form.save()
  expect(stored[0]).toMatchObject({ title: 'Crane 7', remark: 'soon' })
})

it('mixes nothing of one customer into the record of another', async () => {
  stored = [{ ...empty(), title: 'Stock', lines: [line('rope')], id: 'R-1', created_by: 'U-1' }]
  const { form } = await open('R-1')
  // The form moves to customer B. The title, which isn't tied to the customer, is still merged,
  // but 'rope' belongs to A and must not join 'lift'.
  Object.assign(form.form.value, { customer: 'B', customerName: 'Birch', lines: [line('lift')] })
  stored[0]!.title = 'Crane 7'
  await form.save()
  expect(stored[0]).toMatchObject({ title: 'Crane 7', customerName: 'Birch', lines: [line('lift')] })

  const { form: again } = await open('R-1')
  again.form.value.remark = 'soon'
  // The other way round: the server's record has moved to C, so the form's untouched lines give
  // way to those of C and only the remark is its own.
  Object.assign(stored[0]!, { customer: 'C', customerName: 'Cedar', lines: [line('gate')] })
  await again.save()
  expect(stored[0]).toMatchObject({ remark: 'soon', customerName: 'Cedar', lines: [line('gate')] })
})

it('saves as a new one what was deleted meanwhile, and after a question what was submitted', async () => {
  stored = [{ ...empty(), title: 'Rope', id: 'R-1', created_by: 'U-1' }]
  const { form } = await open('R-1')
  form.form.value.remark = 'soon'
  // The server misses a part, not the record.
  troubles = [new RequestError('No such part', 404)]
  await form.save()
  // A 404 alone doesn't prove that the record is gone. It is still there, so the form keeps its id
  // and shows the server's own message.
  expect([shownToast.value!.text, form.id.value]).toEqual(['No such part', 'R-1'])
  stored = []
  await form.save()
  // Now it is really gone. The form says so and drops its id, and it takes one more save to make
  // the record anew.
  expect([shownToast.value!.text, form.id.value]).toEqual([translate('common.goneMeanwhile'), ''])
  await form.save()
  expect(stored).toMatchObject([{ remark: 'soon' }])

  const { form: late } = await open('R-1')
  late.form.value.remark = 'later'
  // From here `isClosed` holds for the record, so saving asks whether to make a new one instead of
  // changing it.
  stored[0]!.status = 'submitted'
  // It stands in the way of another one, and may be handed back.
  troubles = [new RequestError('taken', 409)]
  const saving = late.save()
  await vi.waitFor(() => expect(openQuestion.value).not.toBeNull())
  await openQuestion.value!.answer(true)
  await saving
  // The new one was refused, so the form stays with R-1. Had it dropped the id, the next save
  // would no longer look at the submitted record.
  expect([shownToast.value!.text, late.id.value]).toEqual(['taken', 'R-1'])
  const again = late.save()
  await vi.waitFor(() => expect(openQuestion.value).not.toBeNull())
  await openQuestion.value!.answer(true)
  await again
  expect(stored.map((one) => one.remark)).toEqual(['soon', 'later'])
  expect(done).toHaveBeenLastCalledWith(expect.objectContaining({ id: 'R-2', isNew: true }))
})

// Both steps run before anything is sent. When the tenant changes during either, the save has to
// stop: no record, and no word of success.
it.each<[Mock, unknown]>([
  [ready, ''],
  [server.newest, []],
])('sends nothing in the name of another tenant', async (step, answer) => {
  const { form } = await open()
  form.form.value.title = 'Rope'
  step.mockImplementationOnce(async () => {
    store.set('kalvio_tenant_id', 'T-2')
    return answer
  })
  await form.save()
  // The key would otherwise stay set for the tests that follow.
  store.remove('kalvio_tenant_id')
  expect([stored, done.mock.calls]).toEqual([[], []])
})

it('has in it after a closed app what was typed, and what a colleague has changed elsewhere', async () => {
  stored = [{ ...empty(), title: 'Rope', id: 'R-1', created_by: 'U-1' }]
  const first = await open('R-1')
  first.form.form.value.remark = 'soon'
  await nextTick()
  first.close()
  await flushPromises()
  stored[0]!.title = 'Crane 7'
  const { form } = await open('R-1')
  // What was typed comes from the draft and the title from the server, as the user hadn't touched
  // it.
  expect(form.form.value).toMatchObject({ title: 'Crane 7', remark: 'soon' })
  // Both have written the remark since the form was first opened; the title is changed as it stands there now.
  stored[0]!.remark = 'tomorrow'
  form.form.value.title = 'Crane 8'
  const saving = form.save()
  // The remark was empty when the form was first opened and both have changed it since, so it is
  // asked about. The title was 'Crane 7' at the second opening and still is on the server, so
  // 'Crane 8' is a change by one side alone.
  await vi.waitFor(() => expect(openQuestion.value?.message).toContain('Remark'))
  expect(openQuestion.value!.message).not.toContain('Title')
  await openQuestion.value!.answer(true)
  await saving
  expect(stored[0]).toMatchObject({ title: 'Crane 8', remark: 'soon' })
})

it('names the fields that the server refuses as the form does', async () => {
  const { form } = await open()
  form.form.value.title = 'Rope'
  const places = [
    ['body', 'customer'],
    ['body', 'lines', 0, 'count'],
    ['body', 'other'],
  ]
  // The second part of each place is the field that gets named: a fault in the count of a line
  // shows under 'Parts', and a field without a label under its own name.
  const detail = places.map((loc) => ({ loc, msg: 'not allowed' }))
  troubles = [refusal(422, { detail })]
  await form.save()
  expect(shownToast.value?.text).toBe('Customer: not allowed\nParts: not allowed\nother: not allowed')
})

it('goes on with what an earlier release has kept, before the form had all of its fields', async () => {
  const former = { title: '', remark: '', customer: 'A', customerName: 'Amber' }
  // This draft has no `lines`. They have to be filled in from `empty`, or the `push` below would
  // fail.
  const kept = { id: '', form: { ...former, title: 'Rope' }, opened: former, before: [] }
  await OfflineStorage.saveDraft('test', kept, 'test_new')
  const { form } = await open()
  expect(form.form.value).toEqual({ ...empty(), title: 'Rope' })
  form.form.value.lines.push(line('P-1'))
  form.form.value.title = ''
  // The title is back to what it was at the opening, so the added line alone makes the form count
  // as changed.
  expect(form.isChanged.value).toBe(true)
})

it('saves at once after a closed app what follows a change that has arrived', async () => {
  stored = [{ ...empty(), title: 'Rope', id: 'R-1', created_by: 'U-1' }]
  const first = await open('R-1')
  first.form.form.value.remark = 'soon'
  // The change is stored, but its answer stays out and the app is closed over it.
  vi.spyOn(server, 'update').mockImplementationOnce((_, body) => {
    Object.assign(stored[0]!, body)
    return new Promise(() => {})
  })
  void first.form.save()
  await vi.waitFor(() => expect(stored[0]!.remark).toBe('soon'))
  first.close()
  await flushPromises()

  const { form } = await open('R-1')
  form.form.value.remark = 'tomorrow'
  // Not awaited, because a question would leave it hanging. The 'soon' on the server is the user's
  // own earlier change, so `done` must be reached without anybody being asked.
  void form.save()
  await vi.waitFor(() => expect(done).toHaveBeenCalled())
  expect(stored[0]!.remark).toBe('tomorrow')
})

it.each([
  ['it', 'create'],
  ['its photo', 'ready'],
] as const)(
  'begins the next one empty when the one before was left while %s was on its way',
  async (_, step) => {
    const locks = new Map<string, Promise<unknown>>()
    // Plays the browser's locks. The callback is the last argument. A call without options first
    // waits for whoever holds the name; one with options is answered at once, with `null` as its
    // lock when the name is taken.
    const request = async (name: string, ...how: unknown[]) => {
      const work = how.pop() as (lock: unknown) => unknown
      if (!how.length) await locks.get(name)
      const end = Promise.resolve(work(locks.has(name) ? null : {})).finally(() => locks.delete(name))
      locks.set(name, end)
      return end
    }
    vi.spyOn(navigator, 'locks', 'get').mockReturnValue({ request } as never)
    const first = await open()
    first.form.form.value.title = 'Rope'
    let answer = () => {}
    // Holds up the step under test until `answer` is called: the creation itself, or what `ready`
    // does before it.
    const held = new Promise<void>((resolve) => (answer = resolve))
    const create = server.create.bind(server)
    if (step === 'ready') ready.mockImplementationOnce(() => held.then(() => ''))
    else vi.spyOn(server, 'create').mockImplementationOnce((body) => held.then(() => create(body)))
    void first.form.save()
    await vi.waitFor(() => expect(step === 'ready' ? ready : server.create).toHaveBeenCalled())
    first.close()

    const opening = open()
    // The new form is already opening while the former save is still held. If it didn't wait for
    // that save it would show 'Rope' from the draft, and saving could make it twice.
    setTimeout(() => answer(), 50)
    const { form } = await opening
    expect(form.form.value.title).toBe('')
    form.form.value.title = 'Hook'
    await form.save()
    expect(stored.map(({ title }) => title)).toEqual(['Rope', 'Hook'])
  },
)
