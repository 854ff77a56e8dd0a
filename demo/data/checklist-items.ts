/** The checklists of the company: what a technician goes through, from five items to a hundred and twenty. */
import { languageMap, type Names } from './names'

/**
 * Builds the checklists from short sketches of items, grouped into parts that each form a
 * category. `listOf` fills in defaults, lets the sketch override them, and numbers items twice:
 * within their category for the id, and through the whole list for `seq`. `repeated` makes one
 * large part out of the same sketches for several places. The lists are built once, when the
 * module loads, and `checklistOf` hands out these very arrays, so nobody may change them.
 */
export interface CheckItem {
  item_id: string
  seq: number
  title: string
  title_i18n: Record<string, string>
  check_type: 'select' | 'numeric' | 'text' | 'photo' | 'signature'
  standard: string
  required: boolean
  allow_na: boolean
  options?: string[]
  unit?: string
  min_value?: number
  max_value?: number
  photo_required_when?: 'always' | 'on_replace' | 'never'
  category_id: string
  category_code: string
  category_name: string
  category_name_i18n: Record<string, string>
}

/**
 * `more` is spread last over the defaults, which are a required `select` that allows "not
 * applicable". A sketch only has to name what differs.
 */
type Sketch = [names: Names, standard: string, more: Partial<CheckItem>]

/**
 * The first option has to be the good one, because `answerTo` takes `options[0]` as a pass. The
 * second is chosen only when the part is broken, not when it is merely worn.
 */
const passOrFail: Partial<CheckItem> = { check_type: 'select', options: ['正常', '异常'] }
/**
 * Here the middle option is the flaw that `answerTo` looks for by its text, and wear alone is
 * enough to choose it. Rewording it would make every generated answer a pass.
 */
const condition: Partial<CheckItem> = { check_type: 'select', options: ['完好', '需修复', '不适用'] }
/**
 * Neither option is one that `answerTo` knows as a flaw, so generated answers are always the
 * first.
 */
const tidiness: Partial<CheckItem> = { check_type: 'select', options: ['整洁', '需清理'], required: false }
/**
 * A limit left out stays undefined in the item. `answerTo` then assumes 0 as the minimum, and the
 * minimum plus 10 as the maximum: insulation from 0.5 up gets values between 1.5 and 8.5.
 */
const measured = (unit: string, min_value?: number, max_value?: number): Partial<CheckItem> => ({
  check_type: 'numeric',
  unit,
  min_value,
  max_value,
})
const words: Partial<CheckItem> = { check_type: 'text', required: false }

/**
 * Some checklists pick single items of these groups by index, such as `structure[0]` and
 * `drive[2]`. Insert new ones at the end, or the patrol and component lists change their content.
 * The comments on the sizes of the lists depend on the lengths too.
 */
const structure: Sketch[] = [
  [['外观与焊缝', 'Surface and welds', '外観と溶接部'], '无变形、裂纹和锈蚀', passOrFail],
  [['紧固件', 'Fasteners', '締結部品'], '无松动、缺失', passOrFail],
  [['防护栏与通道', 'Railings and walkways', '手すりと通路'], '牢固，无破损', condition],
  [
    ['铭牌与警示标志', 'Plates and warning signs', '銘板と警告表示'],
    '齐全、清晰',
    { ...condition, photo_required_when: 'always' },
  ],
]
const drive: Sketch[] = [
  [['电机温度', 'Motor temperature', 'モーター温度'], '不超过 85 °C', measured('°C', 0, 85)],
  [['制动间隙', 'Brake gap', 'ブレーキ隙間'], '0.8–1.0 mm', measured('mm', 0.8, 1)],
  [['运行声音', 'Running noise', '運転音'], '平稳，无异响', passOrFail],
  [['润滑情况', 'Lubrication', '潤滑状態'], '油位在标线之间', words],
]
/**
 * The lower limit of the diameter is the nominal 20 mm less the 7% of wear that the standard
 * allows: 20 × 0.93 = 18.6.
 */
const rope: Sketch[] = [
  [['钢丝绳直径', 'Wire rope diameter', 'ロープ径'], '磨损不超过 7%', measured('mm', 18.6, 20)],
  [['断丝数', 'Broken wires', '素線切れ数'], '每捻距不超过 10 根', measured('根', undefined, 10)],
  [['吊钩开口度', 'Hook opening', 'フック開口'], '增大不超过 10%', measured('%', undefined, 10)],
  [['防脱钩装置', 'Safety catch', '外れ止め'], '动作灵活，闭合严密', passOrFail],
]
const safety: Sketch[] = [
  [['急停按钮', 'Emergency stop', '非常停止'], '按下后立即断电', passOrFail],
  [['限位开关', 'Limit switches', 'リミットスイッチ'], '到位后自动停止', passOrFail],
  [
    ['超载保护', 'Overload protection', '過負荷防止装置'],
    '110% 载荷时动作',
    { ...condition, allow_na: false },
  ],
  [['绝缘电阻', 'Insulation resistance', '絶縁抵抗'], '不低于 0.5 MΩ', measured('MΩ', 0.5)],
]
const site: Sketch[] = [
  [['设备周围', 'Around the equipment', '設備の周囲'], '无杂物和油污', tidiness],
  [['现场照片', 'Site photo', '現場写真'], '拍摄整体和异常处', { check_type: 'photo', required: false }],
  [['处理说明', 'Remarks', '処置内容'], '写明处理结果和遗留问题', { ...words, photo_required_when: 'never' }],
  [['检查人签名', 'Inspector signature', '点検者署名'], '检查人本人签名', { check_type: 'signature' }],
]

/**
 * The code becomes the prefix of the item ids and, behind `CAT-`, the id of the category.
 */
type Part = [code: string, names: Names, items: Sketch[]]

const parts = {
  structure: ['A', ['金属结构', 'Structure', '構造部'], structure],
  drive: ['B', ['传动机构', 'Drive', '駆動部'], drive],
  rope: ['C', ['吊具与钢丝绳', 'Hook and rope', 'フックとロープ'], rope],
  safety: ['D', ['安全装置', 'Safety devices', '安全装置'], safety],
  site: ['E', ['现场与确认', 'Site and sign-off', '現場と確認'], site],
} satisfies Record<string, Part>

/** Numbers the items; each has its category's code in its own. */
const listOf = (...chosen: Part[]): CheckItem[] =>
  chosen
    .flatMap(([code, category, items]) =>
      items.map(([names, standard, more], index) => ({
        item_id: `${code}-${String(index + 1).padStart(2, '0')}`,
        title: names[0],
        title_i18n: languageMap(names),
        check_type: 'select' as const,
        standard,
        required: true,
        allow_na: true,
        category_id: `CAT-${code}`,
        category_code: code,
        category_name: category[0],
        category_name_i18n: languageMap(category),
        ...more,
      })),
    )
    .map((item, index) => ({ ...item, seq: index + 1 }))

/** The same checks at every one of several places. */
const repeated = (
  code: string,
  [chinese, english, japanese]: Names,
  items: Sketch[],
  count: number,
): Part => [
  code,
  [chinese, english, japanese],
  Array.from({ length: count }, (_, at) => at + 1).flatMap((place) =>
    items.map(([names, standard, more]): Sketch => {
      // The place goes into the names, since the standard and the limits are the same everywhere.
      // The second place reads "Surface and welds 2" in English.
      const [zh, en, ja] = names
      return [[`${place} 号${zh}`, `${en} ${place}`, `${ja} ${place}`], standard, more]
    }),
  ),
]

const { site: signOff } = parts

/**
 * The sizes add up from the parts. The yearly list has 8 × 4 girder, 8 × 4 travel, 7 × 4 hoist and
 * 6 × 4 electrical items, and the four of the sign-off: 32 + 32 + 28 + 24 + 4 = 120.
 */
export const checklists = {
  /** 5 items */
  patrol: listOf([
    'A',
    ['班前巡检', 'Before the shift', '始業前点検'],
    [structure[0]!, drive[2]!, safety[0]!, safety[1]!, site[0]!],
  ]),
  /** 6 items */
  part: listOf(
    [
      'A',
      ['部件检查', 'Component', '部品点検'],
      [structure[0]!, structure[1]!, drive[0]!, drive[2]!, drive[3]!],
    ],
    ['E', signOff[1], [site[3]!]],
  ),
  /** 12 items */
  machine: listOf(parts.drive, parts.safety, signOff),
  /** 20 items */
  crane: listOf(parts.structure, parts.drive, parts.rope, parts.safety, signOff),
  /** 40 items */
  lift: listOf(
    repeated('A', ['层门', 'Landing doors', '乗場ドア'], [safety[1]!, structure[1]!, site[0]!, drive[2]!], 5),
    parts.structure,
    parts.drive,
    parts.rope,
    parts.safety,
    signOff,
  ),
  /** 120 items */
  yearly: listOf(
    repeated('A', ['主梁与端梁', 'Girders', 'ガーダー'], structure, 8),
    repeated('B2', ['运行机构', 'Travel drives', '走行装置'], drive, 8),
    repeated('B10', ['起升机构', 'Hoists', '巻上装置'], rope, 7),
    repeated('C', ['电气与保护', 'Electrics', '電気と保護'], safety, 6),
    signOff,
  ),
}
