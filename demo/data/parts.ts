import { rounded } from '@/utils/decimals'
import { kinds } from './kinds'
import { suppliers } from './suppliers'
import { describePart } from './part-names'

export interface Bin {
  storage_location_id: string
  quantity: number
}

export interface SparePart {
  spare_part_id: string
  part_id: string
  part_number: string
  part_no: string
  name: string
  name_i18n: { zh: string; en?: string; ja?: string } | null
  part_spec: string | null
  category_id: string
  /** All that lies in its bins. */
  quantity: number
  safety_stock: number
  unit: string
  unit_price: number
  /** What was paid last, and what the books say: not every part has them, and samples cost nothing. */
  current_cost: number | null
  cost_price: number | null
  /** Its usual bin, the first of `bins`. */
  storage_location_id: string
  bins: Bin[]
  suggested_quantity: number
  default_supplier_id: string
  /** Types of equipment whose bill of materials lists the part. */
  fits: string[]
}

export interface StorageLocation {
  location_id: string
  name: string
  /** What the label on the bin says. */
  code: string
  parent_id: string | null
  full_path: string
}

export const partCategories = [
  { category_id: 'PC-01', name: '机械件', parent_id: null },
  { category_id: 'PC-02', name: '轴承', parent_id: 'PC-01' },
  { category_id: 'PC-03', name: '深沟球轴承', parent_id: 'PC-02' },
  { category_id: 'PC-04', name: '制动件', parent_id: 'PC-01' },
  { category_id: 'PC-05', name: '电气件', parent_id: null },
  { category_id: 'PC-06', name: '传感器', parent_id: 'PC-05' },
  { category_id: 'PC-07', name: '油品与滤芯', parent_id: null },
]

type Row = [name: string, number: string, category: string, stock: number, price: number, kinds: string]

const rows: Row[] = [
  ['深沟球轴承 6308', '6308-2RS', 'PC-03', 24, 68, 'QD MG LT AQ'],
  ['深沟球轴承 6205', '6205-2RS', 'PC-03', 3, 32, 'DT KY'],
  ['圆锥滚子轴承 32210', '32210', 'PC-02', 8, 145, 'QD MG CC ZM'],
  ['制动闸瓦', 'BR-300-45', 'PC-04', 6, 220, 'QD MG DT AQ LT'],
  ['制动器推动器', 'ED-50/6', 'PC-04', 1, 1680, 'QD MG AQ'],
  ['起重钢丝绳 18 mm', '6X37-18', 'PC-01', 120, 26.5, 'QD MG AQ LT'],
  ['吊钩防脱装置', 'HK-20T', 'PC-01', 4, 85, 'QD MG'],
  ['曳引轮衬垫', 'TW-640', 'PC-01', 0, 410, 'DT'],
  ['电梯门滑块', 'DS-12', 'PC-01', 60, 9.8, 'DT'],
  ['交流接触器 65 A', 'CJX2-65', 'PC-05', 12, 236, 'QD MG DT AQ LT JC CY'],
  ['热继电器', 'JR36-63', 'PC-05', 9, 118, 'QD MG KY'],
  ['限位开关', 'LX10-11', 'PC-06', 15, 74, 'QD MG DT AQ LT'],
  ['接近传感器', 'PR18-8DN', 'PC-06', 5, 96, 'JC CY DT'],
  ['编码器', 'ENC-1024', 'PC-06', 2, 890, 'DT JC AQ'],
  ['液压油滤芯', 'HF-40', 'PC-07', 18, 155, 'CY CC ZM JC'],
  ['空气滤芯', 'AF-75', 'PC-07', 7, 320, 'KY'],
  ['抗磨液压油 46 号', 'HM46-18L', 'PC-07', 22, 285, 'CY CC ZM JC AQ'],
  [
    '锂基润滑脂',
    'GR-2-800G',
    'PC-07',
    46,
    28,
    Object.values(kinds)
      .map((kind) => kind.code)
      .join(' '),
  ],
  ['吊具旋锁', 'TL-ISO1161', 'PC-01', 10, 540, 'AQ LT ZM'],
  ['叉车充电接头', 'REMA-320', 'PC-05', 3, 460, 'CC'],
]

type Series = [
  name: string,
  number: string,
  category: string,
  price: number,
  unit: string,
  first: number,
  step: number,
  count: number,
]

/** What comes in many sizes: "#" in name and number stands for the size. */
const series: Series[] = [
  ['深沟球轴承 #', '#-ZZ', 'PC-03', 18, '件', 6000, 1, 15],
  ['圆柱滚子轴承 NU#', 'NU#E', 'PC-02', 96, '件', 204, 1, 20],
  ['推力球轴承 #', 'TB-#', 'PC-02', 44, '件', 51100, 1, 20],
  ['骨架油封 # mm', 'TC-#', 'PC-01', 6.5, '件', 20, 5, 25],
  ['O 形密封圈 # mm', 'OR-#X3.1', 'PC-01', 0.8, '件', 12, 4, 30],
  ['六角螺栓 M12×#', 'M12X#-8.8', 'PC-01', 1.2, '件', 30, 5, 25],
  ['三角带 SPB-#', 'SPB-#', 'PC-01', 52, '件', 1250, 50, 20],
  ['联轴器弹性块 GR#', 'GR#-92A', 'PC-01', 38, '件', 19, 5, 10],
  ['制动摩擦片 # mm', 'FP-#', 'PC-04', 145, '件', 160, 20, 15],
  ['熔断器 # A', 'RT18-#', 'PC-05', 4.2, '件', 2, 4, 20],
  ['断路器 # A', 'DZ47-#', 'PC-05', 32, '件', 6, 10, 10],
  ['控制电缆 # 芯', 'KVV-#X1.5', 'PC-05', 7.4, 'm', 4, 2, 15],
  ['温度传感器 # mm', 'PT100-#', 'PC-06', 88, '件', 50, 25, 15],
  ['压力变送器 # bar', 'PTX-#', 'PC-06', 620, '件', 10, 10, 10],
  ['液压软管 DN# ', 'HH-DN#', 'PC-07', 64, 'm', 6, 2, 15],
  ['液压油滤芯 # µm', 'HX-#-10', 'PC-07', 178, '件', 3, 5, 15],
]

/** Of every four parts the office knows the last cost of two, and got one as a sample. */
const costsOf = (index: number, price: number) => {
  const cost = rounded(price * 0.9, 2)
  return {
    current_cost: [cost, null, price, index % 8 === 7 ? 0 : null][index % 4]!,
    cost_price: index % 3 ? cost : null,
  }
}

/** 300 parts. Every other one also lies in a second bin. */
export function createParts(prefix: string, stores: StorageLocation[]): SparePart[] {
  const bins = stores.filter((store) => !stores.some((one) => one.parent_id === store.location_id))
  const shelves = stores.filter((store) => store.parent_id).slice(0, 4)
  const parts: SparePart[] = []

  const add = ([name, part_no, category_id, quantity, unit_price, fits]: Row, unit: string) => {
    const index = parts.length
    const id = `${prefix}-${String(index + 1).padStart(4, '0')}`
    const usual = index < rows.length ? shelves[index % shelves.length]! : bins[index % bins.length]!
    const second = bins.filter((one) => one !== usual)[(index * 5) % (bins.length - 1)]!
    const apart = index % 2 ? Math.floor(quantity / 4) : 0
    parts.push({
      spare_part_id: id,
      part_id: id,
      part_number: part_no,
      part_no,
      name,
      ...describePart(name),
      category_id,
      quantity,
      safety_stock: 5,
      unit,
      unit_price,
      ...costsOf(index, unit_price),
      storage_location_id: usual.location_id,
      bins: [
        { storage_location_id: usual.location_id, quantity: quantity - apart },
        ...(index % 2 ? [{ storage_location_id: second.location_id, quantity: apart }] : []),
      ],
      suggested_quantity: unit === 'm' ? 100 : unit_price < 50 ? 20 : 5,
      default_supplier_id: suppliers[index % suppliers.length]!.id,
      fits: fits ? fits.split(' ').map((code) => `TYPE-${code}`) : [],
    })
  }

  rows.forEach((row) => add(row, row[0].includes('钢丝绳') ? 'm' : '件'))
  for (const [name, number, category, price, unit, first, step, count] of series) {
    for (let size = first; size < first + count * step; size += step) {
      const [sized, part_no] = [name, number].map((text) => text.replace('#', String(size)).trim())
      // A few run short.
      const stock = unit === 'm' ? 37.5 + size : parts.length % 23 === 0 ? 2 : 6 + ((parts.length * 7) % 60)
      add([sized!, part_no!, category, stock, price, ''], unit)
    }
  }
  return parts
}

export const isShort = (part: SparePart) => part.quantity < part.safety_stock

const sumUp = (part: SparePart) => {
  part.quantity = rounded(part.bins.reduce((sum, bin) => sum + bin.quantity, 0))
}

/** Puts goods into a bin, or corrects what lies there. Nothing lies there less than not at all. */
export function putInto(part: SparePart, storage_location_id: string, quantity: number) {
  let bin = part.bins.find((one) => one.storage_location_id === storage_location_id)
  if (!bin) part.bins.push((bin = { storage_location_id, quantity: 0 }))
  bin.quantity = Math.max(0, rounded(bin.quantity + quantity))
  sumUp(part)
}

/** Takes goods out: from the bin that was named, then from the others. */
export function takeFrom(part: SparePart, storage_location_id: string, quantity: number) {
  const isNamed = (bin: Bin) => bin.storage_location_id === storage_location_id
  let rest = quantity
  for (const bin of [...part.bins].sort((a, b) => Number(isNamed(b)) - Number(isNamed(a)))) {
    const taken = Math.min(rest, bin.quantity)
    bin.quantity = rounded(bin.quantity - taken)
    rest = rounded(rest - taken)
  }
  sumUp(part)
}

export function createStores(prefix: string): StorageLocation[] {
  const stores: StorageLocation[] = []
  const add = (name: string, code: string, parent?: number) => {
    const above = parent ? stores[parent - 1]! : null
    stores.push({
      location_id: `${prefix}-${stores.length + 1}`,
      name,
      code,
      parent_id: above && above.location_id,
      full_path: above ? `${above.full_path} / ${name}` : name,
    })
  }
  add('中心备件库', 'WH-1')
  add('A 区货架', 'A', 1)
  add('A-01 货位', 'A-01', 2)
  add('B 区货架', 'B', 1)
  add('现场备件柜', 'WH-2')
  add('油品间', 'OIL', 5)
  for (let number = 2; number <= 12; number += 1) {
    const bin = String(number).padStart(2, '0')
    add(`A-${bin} 货位`, `A-${bin}`, 2)
    add(`B-${bin} 货位`, `B-${bin}`, 4)
  }
  return stores
}
