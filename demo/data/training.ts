import { dateIn } from './clock'

type Row = [course: string, status: string, assigned: number, expires: number | null, score?: number]

const rows: Row[] = [
  ['有限空间作业', 'assigned', 2, 12],
  ['吊装指挥手势', 'assigned', 40, -3],
  ['上锁挂牌', 'in_progress', 8, 60],
  ['触电急救', 'failed', 20, 25, 54],
  ['高处作业', 'expired', 400, -35, 88],
  ['灭火器使用', 'completed', 200, 165, 96],
  ['起重机安全操作', 'completed', 90, null, 91],
  ['旧版安全手册', 'archived', 900, -500, 80],
]

/** The courses of each technician, one or two in each state. */
export const trainingRecords = (userId: string) =>
  rows.map(([course_name, status, assigned, expires, score], index) => ({
    record_id: `TR-${userId.slice(2)}-${index + 1}`,
    course_id: `CO-${String(index + 1).padStart(3, '0')}`,
    course_name,
    user_id: userId,
    status,
    assigned_date: dateIn(-assigned),
    expiry_date: expires === null ? null : dateIn(expires),
    score: score ?? null,
    course_has_quiz: index % 2 === 1,
  }))
