/*
 * Plays the booking of costs against a small server made of an array, to see that a lost reply
 * never leads to a second line. A mocked add can push its line and still throw, which is a booking
 * that arrived without the phone learning of it. The form then has to find that line by reading
 * the list, also after it was closed or the app was started anew. Drafts go through the real
 * offline storage, so each test has to leave it empty.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { useCostForm } from '@/components/cost-form/cost'
import { addWorkOrderCostItem, apiRequest, getWorkOrderCostItems, updateWorkOrderCostItem } from '@/utils/api'
import { OfflineStorage } from '@/utils/offline-storage'
import { useCosts } from './costs'

vi.mock('@/platform/messages/toast', () => ({ toast: vi.fn() }))
vi.mock('@/utils/api', () => ({
  addWorkOrderCostItem: vi.fn(),
  apiRequest: vi.fn(async () => null),
  getWorkOrderCostItems: vi.fn(),
  updateWorkOrderCostItem: vi.fn(),
}))

const scopes: EffectScope[] = []
/**
 * The composables need a scope to live in outside a component; it is remembered so that it can be
 * stopped after the test.
 */
function run<T>(use: () => T): T {
  const scope = effectScope()
  scopes.push(scope)
  return scope.run(use)!
}
const costs = () => run(() => useCosts('WO-1'))
/**
 * Gives the cost used throughout. The price is a string, as typed into a field.
 */
const fill = ({ form }: ReturnType<typeof costs>) =>
  Object.assign(form.form.value, { cost_type: 'other', unit_price: '50' })

beforeEach(() => {
  // Drops what an earlier test has set on the mocks, so each test begins with its own replies.
  vi.resetAllMocks()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  // The splice hands over the scopes and empties the list in one step, so none is stopped again
  // after the next test.
  for (const scope of scopes.splice(0)) scope.stop()
  // A form that was sent before the phone had told what it holds is stored only then.
  await OfflineStorage.getAllDrafts()
  // Lets writes that are still under way end before the storage is cleared; a late one would leave
  // its draft to the next test.
  await flushPromises()
  await OfflineStorage.clearAll()
})

it('books a cost once, also when its reply is lost and the lines are read before the next try', async () => {
  const lines: Record<string, unknown>[] = []
  let isGone = false
  // One flag cuts off both reading and adding. While it is set, the form can neither book with a
  // reply nor look up what has arrived.
  vi.mocked(getWorkOrderCostItems).mockImplementation(async () => {
    if (isGone) throw new Error('no answer')
    // A copy, so that a line pushed later doesn't slip into the list that the screen already
    // holds.
    return [...lines]
  })
  vi.mocked(addWorkOrderCostItem).mockImplementation(async (_id, body) => {
    // Pushed before the error is thrown: the line is booked although its reply is lost.
    lines.push({ ...body, id: `COST-${lines.length}`, created_at: new Date().toISOString() })
    if (isGone) throw new Error('no answer')
    return {}
  })
  const shown = costs()
  await shown.load()
  shown.form.open()
  fill(shown)
  isGone = true
  await shown.form.save()
  expect(shown.form.isOpen.value).toBe(true)
  isGone = false
  await shown.renew()
  await shown.form.save()
  // The second save finds the line from the first, closes the form and adds nothing, so one line
  // remains.
  expect(shown.form.isOpen.value).toBe(false)
  expect(lines).toHaveLength(1)

  // The same once more is meant: the first one can be seen.
  await shown.renew()
  shown.form.open()
  fill(shown)
  await shown.form.save()
  // Equal values alone don't make a repetition: after a finished booking the same cost gives a
  // second line.
  expect(lines).toHaveLength(2)

  // What is corrected after a lost reply goes into the line that has arrived.
  await shown.renew()
  shown.form.open()
  fill(shown)
  const loseReply = async () => {
    vi.mocked(addWorkOrderCostItem).mockImplementationOnce(async (_id, body) => {
      // Set within the add and not before it, so that what save reads first still succeeds and
      // what it reads afterwards fails.
      isGone = true
      lines.push({ ...body, id: `COST-${lines.length}` })
      throw new Error('no answer')
    })
    await shown.form.save()
    isGone = false
  }
  await loseReply()
  shown.form.form.value.unit_price = '60'
  await shown.form.save()
  // Two lines were there and the lost one was the third, with the id COST-2. The corrected price
  // of 60 reaches it as an update, so the count stays at 3.
  expect([shown.form.isOpen.value, lines.length]).toEqual([false, 3])
  const data = expect.objectContaining({ unit_price: 60 })
  expect(updateWorkOrderCostItem).toHaveBeenCalledWith('WO-1', 'COST-2', data)

  // Once the form was closed, the same again is still that line, but another cost isn't.
  for (const [description, count] of [
    ['', 4],
    ['crane hire', 6],
  ] as const) {
    await shown.renew()
    shown.form.open()
    fill(shown)
    await loseReply()
    shown.form.discard()
    shown.form.open()
    fill(shown)
    shown.form.form.value.description = description
    await shown.form.save()
    // From 3 lines the first round loses a reply and makes 4; the same cost again adds none. The
    // second loses another and makes 5, and the different description books a sixth.
    expect([lines.length, lines.at(-1)!.description]).toEqual([count, description])
  }
})

// The counterpart to the lost reply: here the second add pushes nothing. The form has to stay open
// and must not take the equal COST-1 for the cost it has just tried to book.
it('takes no booked cost for the next, equal one that never arrived', async () => {
  const lines: Record<string, unknown>[] = []
  vi.mocked(getWorkOrderCostItems).mockImplementation(async () => [...lines])
  vi.mocked(addWorkOrderCostItem).mockImplementationOnce(async (_id, body) => {
    lines.push({ ...body, id: 'COST-1' })
    // The next reading after this booking fails once, although the add itself answers with the
    // line.
    vi.mocked(getWorkOrderCostItems).mockRejectedValueOnce(new Error('no answer'))
    return { ...lines[0] }
  })
  const shown = costs()
  await shown.load()
  shown.form.open()
  fill(shown)
  await shown.form.save()
  // COST-1 has to be known to the screen before the equal cost is tried.
  await vi.waitFor(() => expect(shown.lines.value.value).toHaveLength(1))

  vi.mocked(addWorkOrderCostItem).mockRejectedValueOnce(new Error('no answer'))
  shown.form.open()
  fill(shown)
  await shown.form.save()
  expect(shown.form.isOpen.value).toBe(true)
})

// Both the lines and the sums are refused with a 403. That counts as an empty list and not as a
// failure.
it('has none for who may not see them, and asks for no retry', async () => {
  const refusal = Object.assign(new Error('no'), { status: 403 })
  vi.mocked(getWorkOrderCostItems).mockRejectedValue(refusal)
  vi.mocked(apiRequest).mockRejectedValueOnce(refusal)
  const shown = costs()
  await shown.load()
  expect([shown.lines.value.value, shown.failed.value]).toEqual([[], false])
})

it('books a cost once, also when the phone closed the app before anybody answered', async () => {
  const lines: Record<string, unknown>[] = []
  const silence = new Error('no answer')
  vi.mocked(getWorkOrderCostItems).mockImplementation(async () => [...lines])
  vi.mocked(addWorkOrderCostItem).mockImplementation(async (_id, body) => {
    lines.push({ ...body, id: 'COST-9' })
    throw silence
  })
  const scope = effectScope()
  const shown = scope.run(() => useCosts('WO-1'))!
  await shown.load()
  shown.form.open()
  await vi.waitFor(() => OfflineStorage.getDraft('cost_WO-1'))
  fill(shown)
  // One reading finds nothing and the next gets no answer, so the line that the add pushes in
  // between stays unknown to this form.
  vi.mocked(getWorkOrderCostItems).mockResolvedValueOnce([]).mockRejectedValueOnce(silence)
  await shown.form.save()
  // Ends the first screen while its booking is still unsettled; what the next one knows comes from
  // the storage and the server.
  scope.stop()

  const again = costs()
  await again.form.open()
  // It has arrived: the next cost begins empty.
  expect([again.form.isOpen.value, again.form.form.value.unit_price, lines.length]).toEqual([true, '', 1])
  expect(await OfflineStorage.getDraft('cost_WO-1')).toBeNull()
})

it('goes on with the change of a line that was begun on another screen, and books no second one', async () => {
  const line = { id: 'COST-1', cost_type: 'other', quantity: 1, unit_price: 50, cost_date: '2026-03-01' }
  vi.mocked(getWorkOrderCostItems).mockResolvedValue([line])
  const scope = effectScope()
  // The form is used alone here, without the list of costs around it.
  const begun = scope.run(() => useCostForm(() => 'WO-1', vi.fn()))!
  await begun.open(line)
  begun.form.value.unit_price = '77.50'
  vi.mocked(updateWorkOrderCostItem).mockRejectedValueOnce(new Error('no answer'))
  await begun.save()
  expect(begun.isOpen.value).toBe(true)
  scope.stop()
  // It arrives late, in the server's own writing: that is no colleague's.
  line.unit_price = 77.5

  const shown = costs()
  shown.form.open()
  // No line was handed to open, so the id can come from the kept draft alone.
  await vi.waitFor(() => expect(shown.form.id.value).toBe('COST-1'))
  await shown.form.save()
  expect(addWorkOrderCostItem).not.toHaveBeenCalled()
  const changed = expect.objectContaining({ unit_price: 77.5 })
  // The typed '77.50' goes out as the number 77.5, which is also what the line on the server holds
  // by now.
  expect(updateWorkOrderCostItem).toHaveBeenCalledWith('WO-1', 'COST-1', changed)
  expect(shown.form.isOpen.value).toBe(false)
})
