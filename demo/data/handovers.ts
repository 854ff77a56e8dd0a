/** What one shift leaves for the next. */
import { textOf, type Body } from './values'
import { dateIn, daysAgo, now } from './clock'
import type { Person } from './people'
import { createRandom } from './random'
import { perCompany, type Company } from './records'

export interface Handover {
  handover_id: string
  handover_date: string
  shift_type: string
  status: 'draft' | 'submitted'
  leader_id: string
  department_id: string
  created_by: string
  main_content: string
  abnormal_description: string
  pending_items: { item: string; assignee: string; status: string }[]
  created_at: string
}

/**
 * In the order of a day, which the index arithmetic below relies on.
 */
const shiftTypes = ['morning', 'afternoon', 'night']
const contents = [
  '各设备运行正常，班中巡检两次，记录已录入系统。',
  'QD-01 桥式起重机完成制动器调整，试吊三次合格，可以使用。\n吊具已归位，地面已清理。',
  '配合外协单位更换 DT-02 电梯钢丝绳，明日上午继续，轿厢停在一层并已挂牌。',
  '空压站切换至 2 号机运行，1 号机等待滤芯到货。',
]
/**
 * The blanks stand for shifts with nothing to report. Stepping by three through four entries
 * visits them as 0, 3, 2, 1, so half of the handovers have no remark.
 */
const abnormal = [
  '',
  '',
  '东跨照明有两盏不亮，夜间作业请带头灯。',
  'MG-01 大车运行有异响，未发现松动，请继续观察。',
]
const items = ['设备点检', '工具归还', '更换 1 号空压机滤芯', '复查 MG-01 大车轮', '温度记录', '补充润滑脂']

/**
 * The list runs from newest to oldest, and `addHandover` keeps it so. At least one person must
 * hold the permission to manage handovers, since an author is drawn for every entry.
 */
export const handovers = perCompany(({ people, series }: Company): Handover[] => {
  // The generator starts from the series, which therefore has to be numeric. Every later value
  // depends on how many draws came before it, so adding or reordering a draw below changes the
  // rest of the list.
  const random = createRandom(Number(series))
  const leaders = people.filter((one) => one.permissions.includes('shift_handover:manage'))
  return Array.from({ length: 64 }, (_, index): Handover => {
    // Three shifts share a day, counted back from this afternoon. Index 0 is today's afternoon, 1
    // today's morning, 2 yesterday's night and 3 yesterday's afternoon; index 63 lands 21 days
    // back.
    const day = Math.floor((index + 1) / 3)
    const author = random.pick(leaders)
    return {
      handover_id: `SH-${series}-${String(64 - index).padStart(4, '0')}`,
      handover_date: dateIn(-day),
      shift_type: shiftTypes[2 - ((index + 1) % 3)]!,
      status: index < 2 || index === 7 ? 'draft' : 'submitted',
      leader_id: random.pick(people).user_id,
      department_id: author.department_id,
      created_by: author.user_id,
      main_content: contents[index % contents.length]!,
      abnormal_description: abnormal[(index * 3) % abnormal.length]!,
      pending_items: items.slice(0, index % 6).map((item, at) => ({
        item,
        assignee: at % 2 ? random.pick(people).name! : '',
        status: (index + at) % 3 ? 'pending' : 'done',
      })),
      created_at: daysAgo(day),
    }
  })
})

/** What a phone sends of a handover. */
export const written = (body: Body) => ({
  handover_date: textOf(body.handover_date),
  shift_type: textOf(body.shift_type),
  leader_id: textOf(body.leader_id),
  department_id: textOf(body.department_id),
  main_content: textOf(body.main_content),
  abnormal_description: textOf(body.abnormal_description),
  pending_items: (Array.isArray(body.pending_items) ? (body.pending_items as Body[]) : []).map((one) => ({
    item: textOf(one.item),
    assignee: textOf(one.assignee),
    status: one.status === 'done' ? 'done' : 'pending',
  })),
})

/**
 * Puts a new draft at the head of the company's list. Later readers see it only if `handovers`
 * hands out the same array on each call.
 */
export function addHandover(company: Company, person: Person, content: ReturnType<typeof written>): Handover {
  const all = handovers(company)
  // Counts on from the highest number in use, not from the length of the list: after 0064 comes
  // 0065.
  const number = Math.max(...all.map((one) => Number(one.handover_id.slice(-4)))) + 1
  // The content is spread last, yet cannot replace id, status, author or time, because `written`
  // copies only named fields and none of these is among them.
  const made: Handover = {
    handover_id: `SH-${company.series}-${String(number).padStart(4, '0')}`,
    status: 'draft',
    created_by: person.user_id,
    created_at: now(),
    ...content,
  }
  all.unshift(made)
  return made
}
