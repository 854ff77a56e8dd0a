/*
 * Checks the plain functions behind a new inspection: which equipment belongs together, what
 * request body a form becomes, how a reply is counted and worded, and whom an order can be given
 * to. The family is built once and shared by the first tests, while one form is spread into
 * variants by the later ones. No server or screen takes part, but the texts must be loaded because
 * the expected ones are real translations.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { ensureTexts } from '@/utils/i18n'
import { childMembers, chosenOf, rootMember } from './family'
import { assigneeChoices, createdCount, createdText, creationBody, type InspectionForm } from './order'

beforeAll(() => ensureTexts())

const crane = { equipment_id: 'EQ-1', name: '起重机', location: { name: '东跨' }, customer_id: 'CUS-1' }
const family = [
  rootMember(crane, 'EQ-1', ''),
  ...childMembers({ children: [{ id: 2, label: '吊钩' }, { name: '无编号' }, { equipment_id: '3' }] }),
]

describe('the family of an equipment', () => {
  it('is the root with every child that has an id', () => {
    expect(family.map((each) => [each.equipment_id, each.name, each.location_name])).toEqual([
      ['EQ-1', '起重机', '东跨'],
      ['2', '吊钩', ''],
      ['3', '', ''],
    ])
    // The empty preview is present and therefore wins: the item with id 1 is not looked at.
    expect(childMembers({ children_preview: [], items: [{ id: 1 }] })).toEqual([])
  })

  it('keeps the root chosen, and the order of choosing', () => {
    // 'gone' matches no member and drops out; '3' stays before '2' although the family lists them
    // the other way round.
    expect(chosenOf(family, ['3', '2', 'gone'])).toEqual(['EQ-1', '3', '2'])
    expect(chosenOf(family, [])).toEqual(['EQ-1'])
  })
})

const form: InspectionForm = {
  type: 'PATROL',
  title: ' 巡检 ',
  priority: '',
  scheduled_date: '2026-03-05',
  scheduled_time: '',
  description: '',
  department_id: '',
  assigned_to: '',
  others: [],
}

describe('the new orders', () => {
  const target = { id: 'EQ-1', name: 'x', equipment: crane }

  it('are one for the equipment, or one for each of the family', () => {
    // The round trip through JSON leaves what would travel: department_id and assigned_to are
    // undefined here and vanish.
    const one = JSON.parse(JSON.stringify(creationBody(form, { ...target, chosen: ['EQ-1'] })))
    expect(one).toEqual({
      title: '巡检',
      type: 'PATROL',
      priority: 'MEDIUM',
      customer_id: 'CUS-1',
      description: '手机端创建的点检工单',
      scheduled_start: '2026-03-05 09:00:00',
      equipment_id: 'EQ-1',
      equipment_name: '起重机',
    })
    const several = creationBody({ ...form, scheduled_date: '' }, { ...target, chosen: ['EQ-1', '3'] })
    expect(several).toMatchObject({ root_equipment_id: 'EQ-1', selected_equipment_ids: ['EQ-1', '3'] })
    expect(several).toMatchObject({ scheduled_start: undefined })
    expect(several).not.toHaveProperty('equipment_id')
  })

  // With several chosen, count goes before the length of created_work_orders, and that before the
  // number chosen.
  it.each([
    [{ work_order_id: 'WO-1' }, ['1'], 1, '工单已创建'],
    [{}, ['1'], 0, '工单已创建'],
    [{ count: 2 }, ['1', '2', '3'], 2, '已创建 2 个工单'],
    [{ created_work_orders: [1] }, ['1', '2'], 1, '工单已创建'],
    [{ approval_required: true }, ['1', '2'], 2, '工单已创建，等待审批'],
  ])('%j for %j are %s: %s', (reply, chosen, count, text) => {
    expect(createdCount(reply, chosen)).toBe(count)
    expect(createdText(reply, count)).toBe(text)
  })

  it('can always be given to the user and to whoever was chosen', () => {
    const user = { user_id: 'U-1', name: '陈' }
    const other = { value: 'U-2', label: '李', raw: null }
    const values = (...asked: Parameters<typeof assigneeChoices>) =>
      assigneeChoices(...asked).map((each) => each.label)
    expect(values([other], user, '')).toEqual(['暂不分配', '陈', '李'])
    expect(values([other], user, 'U-2')).toEqual(['暂不分配', '李'])
    // U-3 is neither offered nor the user, so no name is known and the id serves as label.
    expect(values([other], user, 'U-3')).toEqual(['暂不分配', 'U-3', '李'])
    expect(values(null, user, 'U-3')).toEqual(['暂不分配', '陈'])
  })
})
