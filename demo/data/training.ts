/** The courses of each technician, with what was studied and examined so far. */
import { dateIn } from './clock'
import { hostileText } from './hostile-text'
import { perCompany } from './records'

/**
 * Both numbers are days from today: `assigned` counts back and `expires` counts ahead. A negative
 * `expires` lies in the past, and null gives no expiry date.
 */
type Row = [course: string, status: string, assigned: number, expires: number | null, score?: number]

/**
 * The place of a row decides its course id, and lessonsByCourse and quizzes refer to those ids.
 * The fourth row is CO-004, so a row put in above it would hand its lessons and quiz to another
 * course.
 */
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

const courseId = (index: number) => `CO-${String(index + 1).padStart(3, '0')}`

/**
 * Makes new records at each call; trainingOf keeps them. It reads quizzes, which is declared
 * further down, so it can't be called before the module has loaded.
 */
const trainingRecords = (userId: string) =>
  rows.map(([course_name, status, assigned, expires, score], index) => ({
    record_id: `TR-${userId.slice(2)}-${index + 1}`,
    course_id: courseId(index),
    course_name,
    user_id: userId,
    status,
    assigned_date: dateIn(-assigned),
    expiry_date: expires === null ? null : dateIn(expires),
    score: score ?? null,
    course_has_quiz: courseId(index) in quizzes,
  }))

export type TrainingRecord = ReturnType<typeof trainingRecords>[number]

export interface Lesson {
  lesson_id: string
  course_id: string
  title: string
  content_type: string
  /**
   * Which of the next three is filled goes with content_type: knowledge_id for knowledge,
   * inline_content for html and markdown, media_url for video, pdf and external. A lesson may have
   * none, as the simulation does.
   */
  knowledge_id?: string
  inline_content?: string
  media_url?: string
  min_dwell_seconds?: number
  min_scroll_pct?: number
  min_video_pct?: number
}

/**
 * The texts go into the markup as they stand, so a < or & in them has to be written as an entity.
 */
const steps = (title: string, texts: string[]) =>
  `<h3>${title}</h3><ol>${texts.map((text) => `<li>${text}</li>`).join('')}</ol>`

const entering = `<p>有限空间是指封闭或部分封闭、进出口受限、未设计为固定工作场所的空间，如电梯底坑、储罐和地下泵房。</p>
<p><img src="/media/equipment/lift.svg" alt="电梯底坑"></p>
${steps('准备', ['办理作业票，确认监护人到位。', '切断并锁定所有能源，挂牌。', '强制通风不少于 30 分钟。', '在上、中、下三处检测气体。'])}
<table><thead><tr><th>气体</th><th>合格范围</th><th>报警值</th><th>测量间隔</th><th>处置</th></tr></thead><tbody>
<tr><td>氧气</td><td>19.5%–23.5%</td><td>低于 19.5%</td><td>30 分钟</td><td>立即撤离并通风</td></tr>
<tr><td>硫化氢</td><td>≤ 10 mg/m³</td><td>10 mg/m³</td><td>30 分钟</td><td>佩戴空气呼吸器</td></tr>
<tr><td>可燃气体</td><td>≤ 10% LEL</td><td>10% LEL</td><td>连续</td><td>停止动火</td></tr></tbody></table>
${steps('作业中', ['监护人不得离开入口。', '每 30 分钟复测一次。', '使用 12 V 安全照明。', '任何人感到不适，全体撤离。'])}
<blockquote>没有监护人，任何人不得进入；没有呼吸器，任何人不得下去救人。</blockquote>
<p>更多说明见<a href="https://example.com/confined-space">培训网站</a>。</p>`

/**
 * The lines start at the margin because every space lands in the text, and an indent of four can
 * turn markdown into a code block.
 */
const rescue = `发现有人触电时：

1. 切断电源，不要直接接触伤者。
2. 呼叫 120，并让同事取来 AED。
3. 没有呼吸时立即开始心肺复苏：按压 30 次，人工呼吸 2 次。
4. 按压深度 5–6 cm，每分钟 100–120 次。

**注意**：伤者 < 8 岁时按压深度为胸廓的 1/3。`

/**
 * Keyed by course id. CO-002 and CO-006 have a quiz but no lessons.
 */
const lessonsByCourse: Record<string, Omit<Lesson, 'lesson_id' | 'course_id'>[]> = {
  'CO-001': [
    {
      title: '进入之前',
      content_type: 'html',
      inline_content: entering,
      min_dwell_seconds: 5,
      min_scroll_pct: 90,
    },
    { title: '吊运示范', content_type: 'video', media_url: '/media/lessons/lifting.mp4', min_video_pct: 80 },
    {
      title: '制动器间隙',
      content_type: 'knowledge',
      knowledge_id: 'KN-001',
      min_dwell_seconds: 3,
      min_scroll_pct: 80,
    },
    {
      title: '上锁挂牌规程',
      content_type: 'pdf',
      media_url: '/api/v1/documents/lock-out.pdf',
      min_dwell_seconds: 5,
    },
    { title: '法规原文', content_type: 'external', media_url: 'https://example.com/rules' },
  ],
  'CO-003': [
    { title: '外来内容', content_type: 'html', inline_content: hostileText, min_dwell_seconds: 10 },
    { title: '已删除的文章', content_type: 'knowledge', knowledge_id: 'KN-999', min_scroll_pct: 50 },
    { title: '未上传的视频', content_type: 'video', min_video_pct: 50 },
    { title: '虚拟演练', content_type: 'simulation' },
  ],
  'CO-004': [
    {
      title: '现场急救',
      content_type: 'markdown',
      inline_content: rescue,
      min_dwell_seconds: 60,
      min_scroll_pct: 90,
    },
  ],
}

/**
 * Ids come from the position: the second lesson of CO-001 is LE-001-2, so reordering lessons gives
 * their ids to others. A course without an entry gives an empty list.
 */
export const lessonsOf = (course: string): Lesson[] =>
  (lessonsByCourse[course] ?? []).map((lesson, index) => ({
    ...lesson,
    lesson_id: `LE-${course.slice(3)}-${index + 1}`,
    course_id: course,
  }))

/** Texts stand in Chinese, English and Japanese. */
type Texts = readonly [string, string, string]
export interface Question {
  type: 'single' | 'multiple' | 'boolean'
  stem: Texts
  /**
   * The position gives the key: A is the first option, B the second.
   */
  options: Texts[]
  /** The keys of the right options. */
  right: string
}

/**
 * Keep this order: the key B in the questions below stands for false.
 */
const yesNo: Texts[] = [
  ['正确', 'True', '正しい'],
  ['错误', 'False', '誤り'],
]
/**
 * One question of each type. In the second, ACD means that the first, third and fourth options are
 * right. Three quizzes share this array, so a change reaches them all.
 */
const confined: Question[] = [
  {
    type: 'single',
    stem: [
      '进入前氧气浓度至少应为多少？',
      'How much oxygen must there be at least before anybody enters?',
      '入る前に必要な酸素濃度は最低何％ですか。',
    ],
    options: [
      ['16%', '16%', '16%'],
      ['19.5%', '19.5%', '19.5%'],
      ['25%', '25%', '25%'],
    ],
    right: 'B',
  },
  {
    type: 'multiple',
    stem: [
      '哪些准备是必须的？（多选）',
      'Which preparations are required? (several)',
      '必要な準備はどれですか。（複数選択）',
    ],
    options: [
      ['锁定能源', 'Lock out all energy', 'エネルギーのロックアウト'],
      ['独自进入查看', 'Have a look inside alone', '一人で中を確認する'],
      ['强制通风', 'Ventilate', '強制換気'],
      ['检测气体', 'Measure the gases', 'ガス濃度の測定'],
    ],
    right: 'ACD',
  },
  {
    type: 'boolean',
    stem: [
      '监护人可以短暂离开入口。',
      'The attendant may leave the entrance for a moment.',
      '監視人は短時間なら入口を離れてもよい。',
    ],
    options: yesNo,
    right: 'B',
  },
]
const extinguishers: Question[] = [
  {
    type: 'boolean',
    stem: [
      '带电设备着火可以用水扑救。',
      'Water may be used on live equipment.',
      '通電中の設備の火災に水を使ってもよい。',
    ],
    options: yesNo,
    right: 'B',
  },
]

export interface Quiz {
  questions: Question[]
  is_active?: boolean
  /** Seconds. */
  limit?: number
}
/**
 * The limits are ten minutes for CO-001 and 45 seconds for CO-004. CO-007 is inactive, yet its
 * training record has course_has_quiz set, because just the key is looked up.
 */
export const quizzes: Record<string, Quiz> = {
  'CO-001': { questions: confined, limit: 600 },
  'CO-002': { questions: confined },
  'CO-004': { questions: confined, limit: 45 },
  'CO-006': { questions: extinguishers },
  'CO-007': { questions: extinguishers, is_active: false },
}

export interface Progress {
  lesson_id: string
  dwell_seconds: number
  scroll_pct: number
  video_pct: number
  completed: boolean
}

export interface Attempt {
  attempt_id: string
  course: string
  user: string
  locale: string
  expire_at?: string
  result?: { score: number; total_score: number; is_passed: boolean }
}

/** What each person has done, by the person's id. */
export const trainingOf = perCompany(() => {
  const people = new Map<string, { records: TrainingRecord[]; progress: Map<string, Progress> }>()
  return {
    attempts: [] as Attempt[],
    feedbacks: [] as Record<string, unknown>[],
    of(userId: string) {
      // Records are made when a person is first asked for and then kept, so changes to them and to
      // the progress are still there at the next call. Any id gets the same set of courses.
      if (!people.has(userId)) people.set(userId, { records: trainingRecords(userId), progress: new Map() })
      return people.get(userId)!
    },
  }
})
