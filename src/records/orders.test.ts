/*
 * Checks what screens read from orders and groups, how a flat list of orders folds into groups,
 * and how equipment is found by id, code or name. The server calls are mocked, so each test
 * scripts the replies and can count the requests. Locale and mocks are shared by the whole run:
 * the language is set once, the calls are cleared before each test, and the equipment tests lay
 * their own default replies on top.
 */
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Equipment, HierarchyGroup, WorkOrder } from '@/types'
import { homeStatus, previewStatus } from '@/vocabulary/order-status'
import { getEquipment, getEquipments, getHierarchyGroups } from '@/utils/api'
import { findEquipment, findEquipmentCalled } from './find-equipment'
import { setLocale } from '@/utils/i18n'
import { foldGroups } from './fold-groups'
import * as orders from './orders'

// Vitest lifts this above the imports, so the modules under test get the mocked calls too.
vi.mock('@/utils/api', () => ({ getEquipment: vi.fn(), getEquipments: vi.fn(), getHierarchyGroups: vi.fn() }))

const order = (id: string, more: Partial<WorkOrder> = {}): WorkOrder => ({ work_order_id: id, ...more })
const group = (work_orders: WorkOrder[], more = {}) => ({ hierarchy_group_id: 'HG-1', work_orders, ...more })

beforeAll(() => setLocale('zh-CN'))
// Clears the recorded calls, on which the counts of requests below rely.
beforeEach(() => void vi.clearAllMocks())

describe('groups', () => {
  it('counts what the group tells of itself, else its orders', () => {
    const three = [order('1'), order('2'), order('3')]
    // The first count that is there decides: work_order_count is 0, so child_count is not looked
    // at, and as 0 is no usable count the three orders are counted.
    expect(orders.groupCount(group(three, { work_order_count: 0, child_count: 7 }))).toBe(3)
    expect(orders.groupCount(group(three, { work_order_count: '5' }))).toBe(5)
    expect(
      orders.statusSummary(group(three, { status_summary: { in_progress: 2, draftCompleted: '1' } })),
    ).toEqual({
      pending: 0,
      'in-progress': 2,
      draft_completed: 1,
      completed: 0,
    })
    // The first order counts twice, as pending and as draft-completed. Rated goes to completed,
    // and cancelled has no count of its own.
    const mixed = [
      order('1', { status: 'assigned', draft_completed: true }),
      order('2', { status: 'rated' }),
      order('3', { status: 'cancelled' }),
    ]
    expect(orders.statusSummary(group(mixed))).toEqual({
      pending: 1,
      'in-progress': 0,
      draft_completed: 1,
      completed: 1,
    })
  })

  it('takes approval and start rule from the first order', () => {
    // Neither the group's own rejection nor the second order's pending approval may matter here.
    const started = group([order('1'), order('2', { approval_status: 'pending' })], {
      approval_status: 'rejected',
    })
    expect(orders.mayStart(started)).toBe(true)
    expect(orders.mayStart(order('3', { approval_status: 'pending' }))).toBe(false)
    expect(orders.mayStart(order('3', { approval_status: 'approved' }))).toBe(true)
  })

  // Empty names drop out and repeated ones count once, so A, B, C, A are three people. Up to two
  // are written out, more are shortened to the first and the number.
  it.each([
    [['A', 'A', ''], 'A'],
    [['A', 'B'], 'A / B'],
    [['A', 'B', 'C', 'A'], 'A 等3人'],
    [[], '-'],
  ])('names %j as %s', (names, text) => {
    const children = names.map((name, index) => order(String(index), { assignee_name: name }))
    expect(orders.assignees(group(children), { none: '-' })).toBe(text)
  })

  it('looks through all pages for a group', async () => {
    const pages = vi.mocked(getHierarchyGroups)
    pages.mockImplementation(async (query) => ({
      groups: [{ hierarchy_group_id: `HG-${String((query as { page: number }).page)}` }],
      total_pages: 3,
    }))
    expect(await orders.findGroup('HG-3')).toMatchObject({ hierarchy_group_id: 'HG-3', isGroup: true })
    expect(await orders.findGroup('HG-9')).toBeNull()
    // Three pages until HG-3 turns up on the last, and three more to learn that HG-9 is on none.
    expect(pages).toHaveBeenCalledTimes(6)
  })
})

const day = (n: number) => `2024-03-0${n} 08:00:00`

describe('foldGroups', () => {
  it('folds, counts and sorts the newest first, groups before singles of the same time', () => {
    // HG takes day 3 from C2, its newest order, and so ties with S1 and goes before it; S3 of day
    // 4 leads. S2 has a blank group id and stays single, and without a time it comes last. C2 and
    // C3 both carry draft_completed, yet just one of them counts.
    const folded = foldGroups(
      [
        order('S1', { created_at: day(3) }),
        order('C1', {
          hierarchy_group_id: 'HG',
          status: '待辦',
          created_at: day(1),
          hierarchy_root_equipment_id: 'E2',
        }),
        order('C2', {
          hierarchy_group_id: 'HG',
          status: 'In Progress',
          draft_completed: true,
          created_at: day(3),
          equipment_id: 'E2',
          equipment_name: 'Crane',
        }),
        order('S2', { hierarchy_group_id: ' ' }),
        order('S3', { created_at: day(4) }),
        order('C3', { hierarchy_group_id: 'HG', status: 'completed', draft_completed: true }),
      ],
      { status: homeStatus.read },
    )
    expect(folded.map((entry) => (entry.isGroup ? entry.hierarchy_group_id : entry.work_order_id))).toEqual([
      'S3',
      'HG',
      'S1',
      'S2',
    ])
    // C1 names no equipment, so the name comes from C2.
    expect(orders.groupEquipment(folded[1] as HierarchyGroup)).toBe('Crane')
    expect(folded[1]).toMatchObject({
      created_at: day(3),
      status_summary: { pending: 1, 'in-progress': 1, completed: 1, draft_completed: 1 },
    })
  })

  it('sorts by the first time that is filled and can give way to a later order of the same time', () => {
    // C1 is dated by completed_at and C2, which has none, by updated_at: both 2024-03-05. With
    // '>=' the later C2 takes over on the tie, hence created_at 2024-02-01, while the group still
    // shows a completed_at.
    const [entry] = foldGroups(
      [
        order('C1', { hierarchy_group_id: 'HG', completed_at: '2024-03-05', created_at: '2024-01-01' }),
        order('C2', { hierarchy_group_id: 'HG', updated_at: '2024-03-05', created_at: '2024-02-01' }),
      ],
      { status: previewStatus.read, times: ['completed_at', 'updated_at', 'created_at'], later: '>=' },
    )
    expect(entry).toMatchObject({ created_at: '2024-02-01', completed_at: '2024-03-05' })
  })
})

describe('findEquipment', () => {
  const crane = { equipment_id: 'EQ-1', asset_number: 'A1', name: '吊车', name_i18n: { en: 'Crane' } }
  const lift = { equipment_id: 'EQ-2', asset_number: 'A2', name: '货梯' }
  const matches = (record: Equipment, word: string) => [record.asset_number, record.name].includes(word)
  const refusal = (status?: number) => Object.assign(new Error('gone'), { status })
  // Answers one search; the next falls back to the empty default.
  const lists = (...rows: Equipment[]) =>
    vi.mocked(getEquipments).mockResolvedValueOnce({ rows, more: false })

  beforeEach(() => {
    // The reset also drops one-time replies that an earlier test left unused, which clearing the
    // calls would keep.
    vi.mocked(getEquipments).mockReset().mockResolvedValue({ rows: [], more: false })
    vi.mocked(getEquipment).mockImplementation(async (id) => {
      const record = [crane, lift].find(({ equipment_id }) => equipment_id === id)
      if (!record) throw refusal(404)
      // `full` tells a record read by its id from a mere row of a search.
      return { ...record, full: true }
    })
  })

  it('reads by id, else searches and reads the match', async () => {
    expect(await findEquipment(['EQ-1'], { matches })).toMatchObject({ full: true })
    expect(getEquipments).not.toHaveBeenCalled()
    lists(crane, lift)
    expect(await findEquipment(['', 'A2'], { matches })).toMatchObject({ equipment_id: 'EQ-2', full: true })
    // EQ-1 could be read as an id, but strict asks for a match, and `matches` compares just the
    // asset number and the name.
    expect(await findEquipment(['EQ-1'], { matches, strict: true })).toBeNull()
    // The search finds nothing here, so the full-width letters must have been turned into plain
    // EQ-2 and read as an id.
    expect(await findEquipment(['ＥＱ－２'], { matches })).toMatchObject({ equipment_id: 'EQ-2' })
  })

  it('finds what is called so, else the only hit, and never guesses', async () => {
    lists(lift, crane)
    expect(await findEquipmentCalled(undefined, ' 吊车 ')).toMatchObject({ equipment_id: 'EQ-1' })
    lists(lift, crane)
    // Two hits and neither is called so: null, not the first. Two of the same name below end
    // alike, while a single hit is taken even under another name.
    expect(await findEquipmentCalled('车间')).toBeNull()
    lists(crane, { ...crane, equipment_id: 'EQ-3' })
    expect(await findEquipmentCalled('吊车')).toBeNull()
    lists(lift)
    expect(await findEquipmentCalled('车间')).toMatchObject({ equipment_id: 'EQ-2', full: true })
  })

  it('looks through more when many begin like the word', async () => {
    // All 30 asset numbers begin with A2, and the lift stands behind them as the 31st, so a search
    // that stops at 30 rows misses it.
    const others = Array.from({ length: 30 }, (_, at) => ({
      equipment_id: `EQ-${at}`,
      asset_number: `A20${at}`,
    }))
    // The rows are put together anew at each call, so replacing others[0] later shows in the next
    // search.
    vi.mocked(getEquipments).mockImplementation(async ({ page_size = 0 } = {}) => {
      const rows = [...others, lift].slice(0, page_size)
      return { rows, more: rows.length === page_size }
    })
    expect(await findEquipment(['A2'], { matches })).toMatchObject({ equipment_id: 'EQ-2' })
    // A namesake may stand far below the first one.
    others[0] = { ...lift, equipment_id: 'EQ-0' }
    expect(await findEquipmentCalled('货梯')).toBeNull()
  })

  it('tells "could not ask" from "there is none"', async () => {
    // x is no id, which the 404 settles, but the failed search leaves open whether it exists; null
    // would claim that it doesn't.
    vi.mocked(getEquipments).mockRejectedValueOnce(refusal(503))
    await expect(findEquipment(['x'], { matches })).rejects.toThrow('gone')
    // Another word may still bring it.
    vi.mocked(getEquipments).mockRejectedValueOnce(refusal(503))
    expect(await findEquipment(['x', 'EQ-2'], { matches })).toMatchObject({ full: true })
    // Without a status the failure doesn't say that the id is unknown, so it is thrown on. The
    // count of 2 below comes from the two searches above: this last call makes none.
    vi.mocked(getEquipment).mockRejectedValue(refusal())
    await expect(findEquipment(['x', 'EQ-2'], { matches })).rejects.toThrow('gone')
    expect(getEquipments).toHaveBeenCalledTimes(2)
  })
})
