/*
 * Runs useCount in a mounted component against a small server in memory, to check what the screen
 * holds when replies come late, get lost or bring a colleague's finding. The mocked calls read and
 * write one array that is filled anew before each test, so a recorded line turns up in the next
 * read. Each test opens count T-1 through the same helper. Where the order of events matters,
 * replies are held back as promises and the clock is moved.
 */
import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { mountScreen } from '@/platform/test-screen'
import { getCount, getCountLines, getOpenCounts, recordCount } from '@/utils/api'
import { RequestError } from '@/utils/server/request-error'
import { useCount, type Count } from './count'
import type { CountLine } from './lines'

vi.mock('@/utils/api', () => ({
  getOpenCounts: vi.fn(),
  getCountLines: vi.fn(),
  getCount: vi.fn(),
  recordCount: vi.fn(),
}))
const server = vi.mocked({ getOpenCounts, getCountLines, recordCount })

interface Line extends CountLine {
  found?: number
}
const stored: Line[] = []
const pageSize = 200

beforeEach(() => {
  vi.clearAllMocks()
  // The mocks hold on to this very array, so its content is replaced in place. With 200 lines to a
  // page, 450 make two full pages and one of 50.
  stored.splice(0, Infinity, ...Array.from({ length: 450 }, (_, index) => ({ id: `L${index}` })))
  server.getOpenCounts.mockResolvedValue({ items: [{ inventory_id: 'T-1' }, { inventory_id: 'T-2' }] })
  server.getCountLines.mockImplementation(async (_, id, page) => {
    // The copies keep a reply as it was when asked for, even if the stored line changes
    // afterwards.
    const lines = stored.map((line) => ({ ...line, id: `${id} ${line.id}` }))
    return { items: lines.slice((page - 1) * pageSize, page * pageSize) } as never
  })
  // Setting a result is what makes a line count as done in the next read, since isPending looks at
  // nothing else.
  server.recordCount.mockImplementation(async (_, _id, lineId, body) => {
    Object.assign(
      stored.find((line) => lineId.endsWith(` ${line.id}`))!,
      body,
      { result: 'matched' },
    )
  })
})

async function open(staysOpen = false): Promise<Count<Line>> {
  let count!: Count<Line>
  const view = defineComponent(() => {
    count = useCount<Line>({
      resource: 'spare-part-inventories',
      texts: 'sparePartInventory',
      isPending: (line) => !line.result,
      differs: () => false,
      found: { found: 'actualQty' },
      searched: ['id'],
      total: 'total_sku',
      staysOpen,
    })
    count.start()
    return () => h('div')
  })
  mountScreen(view, 'spare-part-inventory')
  await flushPromises()
  // Assigning the id runs choose, which loads the lines. The open counts have arrived by then, so
  // the task is found among them.
  count.taskId = 'T-1'
  await flushPromises()
  return count
}
const pending = (count: Count<Line>) => count.byTab.pending.length

test.each([undefined, 0, null])('all lines are there when the server counts %s', async (total) => {
  const send = server.getCountLines.getMockImplementation()!
  server.getCountLines.mockImplementation(async (...asked) => ({ ...(await send(...asked)), total }) as never)
  const count = await open()
  expect(count.rows).toHaveLength(450)
  // The lines fill three pages, so four calls mean one request beyond the last line: no usable
  // total tells where to stop.
  expect(server.getCountLines).toHaveBeenCalledTimes(4)
})

test('a count whose figures come without an answer stays as it was', async () => {
  const count = await open()
  vi.mocked(getCount).mockResolvedValue(null)
  await count.refresh()
  expect(count.task).toEqual({ inventory_id: 'T-1' })
})

test('the figures of the last count stand, however late those of an earlier one come', async () => {
  const count = await open()
  const answers: ((task: object) => void)[] = []
  vi.mocked(getCount).mockImplementation(() => new Promise((resolve) => answers.push(resolve as never)))
  void count.refresh()
  // The count's own figures are asked for only after the list of counts has arrived. Flushing here
  // makes the first answer belong to the first refresh.
  await flushPromises()
  void count.refresh()
  await flushPromises()
  answers[1]!({ inventory_id: 'T-1', total_counted: 2 })
  await flushPromises()
  // The second refresh has made this one outdated, so its 1 is dropped and the 2 stays.
  answers[0]!({ inventory_id: 'T-1', total_counted: 1 })
  await flushPromises()
  expect(count.figure('total_counted')).toBe(2)
})

test('a recorded line stays so when a reply comes that was asked for before', async () => {
  const count = await open()
  const old = stored.map((line) => ({ ...line, id: `T-1 ${line.id}` }))
  let answer = (_: object) => {}
  server.getCountLines.mockReturnValueOnce(new Promise((resolve) => (answer = resolve as never)))
  void count.refresh()
  await flushPromises()
  // The reload after the write gets no answer.
  server.getOpenCounts.mockReturnValueOnce(new Promise(() => {}))
  count.open(count.rows[3]!)
  await count.save({ found: 2 }, { result: 'matched' })
  expect([count.opened, pending(count)]).toEqual([null, 449])

  // All 450 lines come back as pending here. The recorded one must keep its 2, which leaves 449.
  answer({ items: old, total: old.length })
  await flushPromises()
  expect([pending(count), count.byTab.counted]).toEqual([449, [expect.objectContaining({ found: 2 })]])
})

test('a write whose reply was lost is a success, and one that never arrived keeps its sheet', async () => {
  const count = await open()
  const lost = new RequestError('lost')
  const arrives = server.recordCount.getMockImplementation()!
  // The finding is stored before the error is thrown, so the check that save passes along finds
  // the line counted with a 1 and the sheet closes.
  server.recordCount.mockImplementationOnce(async (...sent) => {
    await arrives(...sent)
    throw lost
  })
  count.open(count.rows[0]!)
  await count.save({ found: 1 }, { result: 'matched' })
  expect(count.opened).toBeNull()

  // Nothing is stored this time, so the same check finds no such line and the sheet stays open for
  // another try.
  server.recordCount.mockRejectedValueOnce(lost)
  count.open(count.rows[1]!)
  await count.save({ found: 1 }, { result: 'matched' })
  expect(count.opened?.line).toBe(count.rows[1])
  expect(pending(count)).toBe(449)
})

test('a corrected number goes out when its first try can no longer arrive', async () => {
  const count = await open()
  vi.useFakeTimers()
  const arrives = server.recordCount.getMockImplementation()!
  server.recordCount.mockImplementationOnce(async (...sent) => {
    // The first try reaches the server after three seconds. Were the 7 sent at once, this late 1
    // would overwrite it, so save first waits out the time the first try has left.
    setTimeout(() => void arrives(...sent), 3000)
    throw new RequestError('lost')
  })
  count.open(count.rows[0]!)
  await count.save({ found: 1 }, { result: 'matched' })
  const saved = count.save({ found: 7 }, { result: 'matched' })
  await vi.advanceTimersByTimeAsync(6000)
  await saved
  vi.useRealTimers()
  expect([stored[0]!.found, count.opened]).toEqual([7, null])
})

test("somebody else's finding for the same line isn't replaced without a question", async () => {
  const count = await open()
  const openWhileTheyFind = async (found: number) => {
    const [line] = count.rows
    // Moving the clock on makes the lines old enough for open to read them again. The sheet keeps
    // the line as it was before the colleague's finding, which is how save notices the difference.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000)
    Object.assign(stored[0]!, { found, result: 'matched' })
    count.open(line!)
    await flushPromises()
  }
  const save = async (isReplaced: boolean) => {
    const saved = count.save({ found: 7 }, { result: 'matched' })
    await flushPromises()
    await openQuestion.value!.answer(isReplaced)
    await saved
    return stored[0]!.found
  }
  await openWhileTheyFind(5)
  // Declining sends nothing and leaves the sheet open, so the second save can go on from there and
  // replace the 5.
  expect([await save(false), await save(true)]).toEqual([5, 7])
  // Whoever finds the same again means it, too.
  await openWhileTheyFind(9)
  expect(await save(true)).toBe(7)
  // The server's way to write what was found here is no other finding.
  await openWhileTheyFind('7.00' as never)
  // Compared as numbers, '7.00' equals the 7 the line was opened with. No question comes up, and
  // none is answered here.
  await count.save({ found: 8 }, { result: 'matched' })
  expect(stored[0]!.found).toBe(8)
  // They may do so while the sheet is open, too.
  count.open(count.rows[0]!)
  await flushPromises()
  // Fifteen seconds exceed the ten after which save reads old lines again before it compares. Only
  // that read can bring in the 4.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 15_000)
  stored[0]!.found = 4
  expect(await save(false)).toBe(4)
  vi.restoreAllMocks()
})

test('the next count does not wait until all lines are read again', async () => {
  const count = await open()
  server.getCountLines.mockReturnValue(new Promise(() => {}))
  count.open(count.rows[0]!)
  // Nine seconds stay below the limit of ten, so save doesn't wait for the lines, whose reply
  // never comes.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 9000)
  void count.save({ found: 1 }, { result: 'matched' })
  await flushPromises()
  expect(count.opened).toBeNull()
  vi.restoreAllMocks()
})

test('on a weak network, too, the lines come in while one is recorded after the other', async () => {
  const count = await open()
  const answers: (() => void)[] = []
  const send = server.getCountLines.getMockImplementation()!
  server.getCountLines.mockImplementation(async (...asked) => {
    const reply = await send(...asked)
    return new Promise((resolve) => answers.push(() => resolve({ ...reply, total: 200 } as never)))
  })
  const record = async (at: number) => {
    count.open(count.rows[at]!)
    await count.save({ found: 1 }, { result: 'matched' })
    await flushPromises()
  }
  // A colleague's finding, which can reach the screen only through one of the held replies.
  Object.assign(stored[5]!, { found: 7, result: 'matched' })
  await record(0)
  await record(1)
  answers[0]!()
  await flushPromises()
  expect(count.rows[5]).toMatchObject({ found: 7 })
  // The first answer knew nothing of the second line.
  answers[1]!()
  await flushPromises()
  expect([answers.length, count.byTab.counted.length]).toEqual([2, 3])
})

test.each([
  [true, 'T-1'],
  [false, ''],
])('a count that was closed elsewhere stays: %s', async (staysOpen, taskId) => {
  const count = await open(staysOpen)
  // T-1 is no longer among the open counts. Without staysOpen the choice is emptied and its lines
  // go with it; otherwise both remain.
  server.getOpenCounts.mockResolvedValue({ items: [{ inventory_id: 'T-2' }] })
  await count.refresh()
  expect([count.taskId, count.rows.length > 0]).toEqual([taskId, staysOpen])
})
