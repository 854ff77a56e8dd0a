/** How equipment is sorted: categories with their structure templates, types and the models of each. */
import type { Equipment } from '@/types'
import { kinds, type Kind } from './kinds'
import { languageMap, type Names } from './names'

/**
 * Typed as plain Kind so that the code below can treat all kinds alike, whatever their literal
 * types are.
 */
const allKinds: Kind[] = Object.values(kinds)

interface Template {
  name: string
  /** The code of a component with how many of them belong to the equipment. */
  leaves: [code: string, count?: number][]
}

/**
 * The keys are what a category names as its template, and nodeOf looks the name up here without a
 * check. A category with an unknown key would therefore throw while this module loads.
 */
export const templates: Record<string, Template> = {
  'TPL-QD': {
    name: '桥式起重机标准机构',
    // Both sides of the bridge have a drive of their own.
    leaves: [['HOIST'], ['TRAVEL'], ['TRAVEL'], ['CABINET'], ['限位开关（上升）', 2]],
  },
  'TPL-MG': { name: '门式起重机标准机构', leaves: [['HOIST'], ['TRAVEL', 4], ['CABINET']] },
  'TPL-AQ': {
    name: '集装箱起重机标准机构',
    leaves: [['HOIST'], ['TRAVEL', 4], ['SPREADER', 2], ['CABINET', 2]],
  },
  'TPL-DT': { name: '电梯标准机构', leaves: [['TRACTION'], ['DOOR', 5], ['ROPE', 6], ['CABINET']] },
}

interface Category {
  category_id: string
  names: Names
  /**
   * Left out where the category takes the template of one above it, which templateOf finds.
   */
  template?: string
  children?: Category[]
}

const categories: Category[] = [
  {
    category_id: 'CAT-LIFTING',
    names: ['起重设备', 'Lifting equipment', 'クレーン設備'],
    children: [
      {
        category_id: 'CAT-BRIDGE',
        names: ['桥式起重机', 'Bridge cranes', '天井クレーン'],
        template: 'TPL-QD',
        children: [
          { category_id: 'CAT-BRIDGE-SINGLE', names: ['单梁', 'Single girder', 'シングルガーダー'] },
          { category_id: 'CAT-BRIDGE-DOUBLE', names: ['双梁', 'Double girder', 'ダブルガーダー'] },
        ],
      },
      {
        category_id: 'CAT-GANTRY',
        names: ['门式起重机', 'Gantry cranes', '門形クレーン'],
        template: 'TPL-MG',
      },
      { category_id: 'CAT-PORT', names: ['港口起重机', 'Port cranes', '港湾クレーン'], template: 'TPL-AQ' },
    ],
  },
  {
    category_id: 'CAT-ELEVATOR',
    names: ['电梯', 'Lifts', 'エレベーター'],
    template: 'TPL-DT',
    children: [
      { category_id: 'CAT-LIFT-GOODS', names: ['载货电梯', 'Goods lifts', '荷物用エレベーター'] },
      { category_id: 'CAT-LIFT-PASSENGER', names: ['乘客电梯', 'Passenger lifts', '乗用エレベーター'] },
    ],
  },
  {
    category_id: 'CAT-MACHINE',
    names: ['生产设备', 'Production machines', '生産設備'],
    children: [{ category_id: 'CAT-PRESSURE', names: ['压力设备', 'Pressure equipment', '圧力設備'] }],
  },
  { category_id: 'CAT-VEHICLE', names: ['场内车辆', 'Site vehicles', '構内車両'] },
]

interface CategoryNode {
  category_id: string
  name: string
  name_i18n: ReturnType<typeof languageMap>
  parent_id: string | null
  /**
   * Only the category's own template. It stays null for 'CAT-BRIDGE-SINGLE', although templateOf
   * finds 'TPL-QD' for it.
   */
  structure_template_id: string | null
  structure_template_name: string | null
  children: CategoryNode[]
}

/**
 * Builds a node and then its children, handing itself down as their parent. Only the id of the
 * parent is read; the names go along because the type Category requires them.
 */
const nodeOf = (
  { category_id, names, template, children = [] }: Category,
  parent?: Category,
): CategoryNode => ({
  category_id,
  name: names[0],
  name_i18n: languageMap(names),
  parent_id: parent?.category_id ?? null,
  structure_template_id: template ?? null,
  structure_template_name: template ? templates[template]!.name : null,
  children: children.map((child) => nodeOf(child, { category_id, names })),
})

/**
 * The arrow keeps the index that map also passes from being taken for the parent.
 */
export const categoryTree = categories.map((one) => nodeOf(one))

/**
 * Puts each node before its descendants: CAT-LIFTING, CAT-BRIDGE, CAT-BRIDGE-SINGLE and so on.
 */
const flat = (nodes: CategoryNode[]): CategoryNode[] => nodes.flatMap((one) => [one, ...flat(one.children)])
const allCategories = flat(categoryTree)

/**
 * Takes any value and gives undefined for an unknown id or null, which is what ends the climb in
 * templateOf.
 */
export const categoryOf = (id: unknown) => allCategories.find((one) => one.category_id === id)

/** The template of the category, else of the nearest above it that has one. */
export function templateOf(id: unknown): string | null {
  // 'CAT-BRIDGE-SINGLE' has no template, so its parent 'CAT-BRIDGE' is asked and gives 'TPL-QD'.
  // 'CAT-PRESSURE' climbs to 'CAT-MACHINE', whose parent is null; no category is found for that,
  // and the result is null.
  const category = categoryOf(id)
  return category ? (category.structure_template_id ?? templateOf(category.parent_id)) : null
}

export interface EquipmentType {
  type_id: string
  /**
   * The family of a component type, such as 'C-HOIST' for 'HG-HOIST'. Equipment types, families
   * and tools have null, and models makes component models only for types with a parent.
   */
  parent_id: string | null
  names: Names
  /**
   * The component code without the brand, by which models looks up the sizes. Limit switches have
   * a family but no code here.
   */
  component_kind: string | null
  category: string
  is_active: boolean
}

/** Components with the brands that make them. */
const components: [code: string, names: Names, brands: string][] = [
  ['HOIST', ['起升机构', 'Hoist', '巻上装置'], 'HG GJ TY'],
  ['TRAVEL', ['大车运行机构', 'Travel drive', '走行装置'], 'HG GJ TY'],
  ['CABINET', ['电气控制柜', 'Control cabinet', '制御盤'], 'HG GJ'],
  ['SPREADER', ['集装箱吊具', 'Spreader', 'スプレッダー'], 'GJ'],
  ['TRACTION', ['曳引机', 'Traction machine', '巻上機'], 'TY'],
  ['DOOR', ['门机系统', 'Door operator', 'ドア装置'], 'TY'],
  ['ROPE', ['钢丝绳', 'Wire rope', 'ワイヤーロープ'], 'TY'],
  ['MOTOR', ['电机', 'Motor', 'モーター'], 'HG TY'],
  ['BRAKE', ['制动器', 'Brake', 'ブレーキ'], 'TY'],
]

/**
 * Needs an entry for each brand code used in components, since types reads it without a check.
 */
const brandNames: Record<string, Names> = {
  HG: ['华工', 'Huagong', '華工'],
  GJ: ['海工', 'Haigong', '海工'],
  TY: ['通用', 'Standard', '汎用'],
}

const type = (type_id: string, names: Names, more: Partial<EquipmentType> = {}): EquipmentType => ({
  type_id,
  names,
  parent_id: null,
  component_kind: null,
  category: 'equipment',
  is_active: true,
  ...more,
})

/**
 * Chinese and Japanese are joined without a space, English with one and in lower case after the
 * brand: 'Huagong' and 'Hoist' become 'Huagong hoist'.
 */
const joined = (one: Names, other: Names): Names => [
  one[0] + other[0],
  `${one[1]} ${other[1].toLowerCase()}`,
  one[2] + other[2],
]

/**
 * A component gives its family first and then one type per brand: HOIST with 'HG GJ TY' becomes
 * C-HOIST, HG-HOIST, GJ-HOIST and TY-HOIST. The pattern of brand, hyphen and code matters, because
 * createEquipment composes the same ids to find the type of a component.
 */
export const types: EquipmentType[] = [
  ...allKinds.map((one) => type(`TYPE-${one.code}`, one.names)),
  ...components.flatMap(([code, names, brands]) => [
    type(`C-${code}`, names),
    ...brands.split(' ').map((brand) =>
      type(`${brand}-${code}`, joined(brandNames[brand]!, names), {
        parent_id: `C-${code}`,
        component_kind: code,
      }),
    ),
  ]),
  // These are known by the name of their family alone.
  type('C-LIMIT', ['限位开关', 'Limit switches', 'リミットスイッチ']),
  type('TY-LIMIT-10', ['重锤式限位开关', 'Weight limit switch', '重錘式リミットスイッチ'], {
    parent_id: 'C-LIMIT',
  }),
  type('TY-LIMIT-2', ['旋转式限位开关', 'Rotary limit switch', '回転式リミットスイッチ'], {
    parent_id: 'C-LIMIT',
  }),
  type('HG-MOTOR-OLD', ['滑环电机', 'Slip-ring motor', '巻線形モーター'], {
    parent_id: 'C-MOTOR',
    component_kind: 'MOTOR',
    is_active: false,
  }),
  type('TOOL-TORQUE', ['扭矩扳手', 'Torque wrench', 'トルクレンチ'], { category: 'tool' }),
]

/** The type of a new equipment, where its category leaves no choice. */
export function typeOfCategory(id: unknown): Partial<Equipment> {
  // Compares with the category itself, not with those below it. No kind or more than one gives an
  // empty object, so nothing is filled in.
  const [kind, ...others] = allKinds.filter((one) => one.category === id)
  if (!kind || others.length) return {}
  const equipment_type_id = `TYPE-${kind.code}`
  return {
    type: equipment_type_id,
    equipment_type_id,
    equipment_type_name: kind.names[0],
    equipment_type_name_i18n: languageMap(kind.names),
  }
}

export interface Model {
  code: string
  name: string
  type_id: string
}

/** Hoists and motors come in three sizes, everything else in one. */
const sizes: Record<string, string[]> = {
  HOIST: ['5 t', '10 t', '20 t'],
  MOTOR: ['7.5 kW', '15 kW', '30 kW'],
}

/**
 * Each kind has its model and a '-G' variant, with the name as code. For components the code ends
 * in the position of the size, not the size itself: HG-HOIST-10 is 5 t, HG-HOIST-20 is 10 t and
 * HG-HOIST-30 is 20 t. A type without sizes gets a single model ending in '-10', and trim removes
 * the space that the empty size leaves. Inactive types get models as well.
 */
export const models: Model[] = [
  ...allKinds.flatMap(({ code, model }) =>
    [model, `${model}-G`].map((name) => ({ code: name, name, type_id: `TYPE-${code}` })),
  ),
  ...types
    .filter((one) => one.parent_id)
    .flatMap(({ type_id, names, component_kind }) =>
      (sizes[component_kind ?? ''] ?? ['']).map((size, index) => ({
        code: `${type_id}-${index + 1}0`,
        name: `${names[0]} ${size}`.trim(),
        type_id,
      })),
    ),
]

/**
 * Gives undefined for an unknown id, so it also serves as a test of whether a type exists.
 */
export const nameOfType = (id: unknown) => types.find((one) => one.type_id === id)?.names
