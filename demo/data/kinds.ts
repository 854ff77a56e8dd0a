/** What the company maintains: kinds of equipment with the components that each has. */
import type { Names } from './names'

/**
 * A node in the tree of parts of a machine. The code is not unique within one kind: a bridge crane
 * has a MOTOR under its HOIST and another under TRAVEL, so only the path from the top tells them
 * apart.
 */
export interface Component {
  /** What the structure templates call it. */
  code: string
  names: Names
  /**
   * Left undefined for a part that is not divided further.
   */
  parts?: Component[]
}

/**
 * The template for machines of one sort. It holds what they have in common; nothing here belongs
 * to a single machine.
 */
export interface Kind {
  /**
   * Other demo texts put it before a running number, as in QD-01 for a bridge crane or CC-09 for a
   * forklift, so a change here leaves those texts behind.
   */
  code: string
  names: Names
  category: string
  picture: 'crane' | 'gantry' | 'lift' | 'machine' | 'vehicle'
  model: string
  maker: string
  /**
   * Labels are in Chinese only, unlike `names`, and values are text with their unit, such as "20
   * t". They are meant for display and would need parsing before any calculation.
   */
  parameters: Record<string, string>
  /** One of the brands of `equipment-fields.ts`. */
  brand?: string
  /**
   * Present only on kinds that fall into one of these four classes; the press, the tractor and the
   * light mast, for example, leave it out.
   */
  special?: 'crane' | 'elevator' | 'pressure_vessel' | 'special_vehicle'
  /**
   * Order can matter: `componentAt` in inspection-findings.ts picks the parts of a machine by
   * position. In the order given for a bridge crane, 0 is the hoist, 1 the travel drive and -1,
   * the last, the control cabinet.
   */
  components: Component[]
}

/**
 * Takes the names as separate arguments in the order of the `Names` tuple. All three are plain
 * strings, so swapping two of them compiles and shows the wrong language.
 */
const part = (
  code: string,
  chinese: string,
  english: string,
  japanese: string,
  parts?: Component[],
): Component => ({ code, names: [chinese, english, japanese], parts })

/**
 * The parts from here to the spreader are single objects shared by several kinds. The same motor
 * sits in the hoist, the travel drive and the traction machine of the lift, so changing one in
 * place would change it everywhere; copy it before adding anything for one machine.
 */
const motor = part('MOTOR', '电机', 'Motor', 'モーター')
const brake = part('BRAKE', '制动器', 'Brake', 'ブレーキ')
const rope = part('ROPE', '钢丝绳', 'Wire rope', 'ワイヤーロープ')
const cabinet = part('CABINET', '电气控制柜', 'Control cabinet', '制御盤')
const hydraulics = part('HYDRAULICS', '液压系统', 'Hydraulic system', '油圧装置', [
  part('PUMP', '液压泵', 'Hydraulic pump', '油圧ポンプ'),
])
/**
 * Refers to the constants above, which must be initialised first; moving it before them would
 * throw when the module loads.
 */
const hoist = part('HOIST', '起升机构', 'Hoist', '巻上装置', [motor, brake, rope])
const travel = part('TRAVEL', '大车运行机构', 'Travel drive', '走行装置', [motor])
const spreader = part('SPREADER', '集装箱吊具', 'Spreader', 'スプレッダー')

/**
 * `satisfies` checks every entry against `Kind` but keeps the exact keys, from which `KindName` is
 * drawn. A plain `Record<string, Kind>` annotation would widen those keys to any string. The price
 * is that an entry without `brand` or `special` lacks that property in its type too, so code that
 * reads them across kinds has to treat the entry as a `Kind`.
 */
export const kinds = {
  bridgeCrane: {
    code: 'QD',
    names: ['桥式起重机', 'Bridge crane', '天井クレーン'],
    category: 'CAT-BRIDGE-DOUBLE',
    picture: 'crane',
    model: 'QD20-22.5A5',
    maker: '华工起重机械',
    brand: 'HG',
    parameters: { 额定起重量: '20 t', 跨度: '22.5 m', 起升高度: '12 m', 工作级别: 'A5', 供电电压: '380 V' },
    special: 'crane',
    components: [hoist, travel, cabinet],
  },
  gantryCrane: {
    code: 'MG',
    names: ['门式起重机', 'Gantry crane', '門形クレーン'],
    category: 'CAT-GANTRY',
    picture: 'gantry',
    model: 'MG32-30A6',
    maker: '华工起重机械',
    brand: 'HG',
    parameters: { 额定起重量: '32 t', 跨度: '30 m', 起升高度: '10 m', 工作级别: 'A6' },
    special: 'crane',
    components: [hoist, travel, cabinet],
  },
  lift: {
    code: 'DT',
    names: ['载货电梯', 'Goods lift', '荷物用エレベーター'],
    category: 'CAT-LIFT-GOODS',
    picture: 'lift',
    model: 'THJ3000/0.5',
    maker: '申安电梯',
    parameters: { 额定载重量: '3000 kg', 额定速度: '0.5 m/s', 层站数: '5 层 5 站', 开门宽度: '2000 mm' },
    special: 'elevator',
    components: [
      part('TRACTION', '曳引机', 'Traction machine', '巻上機', [motor, brake]),
      part('DOOR', '门机系统', 'Door operator', 'ドア装置'),
      rope,
      cabinet,
    ],
  },
  machiningCentre: {
    code: 'JC',
    names: ['立式加工中心', 'Machining centre', '立形マシニングセンタ'],
    category: 'CAT-MACHINE',
    picture: 'machine',
    model: 'VMC-1060',
    maker: '精锐数控',
    parameters: { 主轴转速: '12000 r/min', 工作台尺寸: '1200 × 600 mm', 刀库容量: '24 把' },
    components: [
      part('SPINDLE', '主轴', 'Spindle', '主軸'),
      part('MAGAZINE', '刀库', 'Tool magazine', 'ツールマガジン'),
      hydraulics,
    ],
  },
  press: {
    code: 'CY',
    names: ['液压压力机', 'Hydraulic press', '油圧プレス'],
    category: 'CAT-MACHINE',
    picture: 'machine',
    model: 'YH32-315',
    maker: '东锻机床',
    parameters: { 公称力: '3150 kN', 最大行程: '800 mm' },
    components: [hydraulics, cabinet],
  },
  compressor: {
    code: 'KY',
    names: ['螺杆空压机', 'Screw compressor', 'スクリュー圧縮機'],
    category: 'CAT-PRESSURE',
    picture: 'machine',
    model: 'LG-75A',
    maker: '恒力压缩机',
    parameters: { 排气压力: '0.8 MPa', 排气量: '13 m³/min', 电机功率: '75 kW' },
    special: 'pressure_vessel',
    components: [
      part('AIREND', '主机', 'Air end', 'エアエンド'),
      part('RECEIVER', '储气罐', 'Air receiver', '空気タンク'),
    ],
  },
  forklift: {
    code: 'CC',
    names: ['电动叉车', 'Electric forklift', '電動フォークリフト'],
    category: 'CAT-VEHICLE',
    picture: 'vehicle',
    model: 'CPD30',
    maker: '通达工程车辆',
    parameters: { 额定载荷: '3000 kg', 起升高度: '4.5 m', 电池电压: '80 V' },
    special: 'special_vehicle',
    components: [part('BATTERY', '动力电池', 'Traction battery', '駆動用バッテリー'), hydraulics],
  },
  quayCrane: {
    code: 'AQ',
    names: ['岸边集装箱起重机', 'Quay crane', 'ガントリークレーン（岸壁）'],
    category: 'CAT-PORT',
    picture: 'gantry',
    model: 'STS-65',
    maker: '海工港机',
    brand: 'GJ',
    parameters: { 额定起重量: '65 t', 外伸距: '65 m', 轨上起升高度: '42 m', 轨距: '30 m' },
    special: 'crane',
    components: [hoist, travel, spreader, cabinet],
  },
  yardCrane: {
    code: 'LT',
    names: ['轮胎式集装箱门式起重机', 'Rubber-tyred gantry', 'タイヤ式門形クレーン'],
    category: 'CAT-PORT',
    picture: 'gantry',
    model: 'RTG-41',
    maker: '海工港机',
    brand: 'GJ',
    parameters: { 额定起重量: '41 t', 跨度: '23.47 m', 堆码高度: '1 过 5' },
    special: 'crane',
    components: [hoist, spreader, cabinet],
  },
  reachStacker: {
    code: 'ZM',
    names: ['集装箱正面吊', 'Reach stacker', 'リーチスタッカー'],
    category: 'CAT-VEHICLE',
    picture: 'vehicle',
    model: 'RS-45',
    maker: '通达工程车辆',
    parameters: { 额定载荷: '45 t', 堆高能力: '5 层' },
    special: 'special_vehicle',
    components: [hydraulics, spreader],
  },
  tractor: {
    code: 'JQ',
    names: ['集装箱牵引车', 'Terminal tractor', 'ターミナルトラクター'],
    category: 'CAT-VEHICLE',
    picture: 'vehicle',
    model: 'TT-4x2E',
    maker: '通达工程车辆',
    parameters: { 牵引总质量: '75 t', 电池容量: '282 kWh' },
    components: [],
  },
  trailer: {
    code: 'GC',
    names: ['集装箱半挂车', 'Container trailer', 'コンテナトレーラー'],
    category: 'CAT-VEHICLE',
    picture: 'vehicle',
    model: 'CT-65',
    maker: '通达工程车辆',
    parameters: { 额定载荷: '65 t' },
    components: [],
  },
  lightMast: {
    code: 'GD',
    names: ['高杆灯', 'Light mast', 'ハイマスト照明'],
    category: 'CAT-MACHINE',
    picture: 'machine',
    model: 'HM-35',
    maker: '港城照明',
    parameters: { 高度: '35 m', 功率: '12 × 400 W' },
    components: [],
  },
  reeferRack: {
    code: 'LX',
    names: ['冷藏箱插座架', 'Reefer rack', 'リーファーラック'],
    category: 'CAT-MACHINE',
    picture: 'machine',
    model: 'RR-20',
    maker: '港城照明',
    parameters: { 插座数量: '20', 供电电压: '440 V' },
    components: [],
  },
} satisfies Record<string, Kind>

/**
 * Grows by itself when an entry is added above.
 */
export type KindName = keyof typeof kinds
