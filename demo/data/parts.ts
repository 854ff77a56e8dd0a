import { kinds } from './kinds'

export interface SparePart {
  spare_part_id: string
  part_id: string
  part_number: string
  name: string
  category_id: string
  quantity: number
  safety_stock: number
  unit: string
  unit_price: number
  storage_location_id: string
  /** Types of equipment whose bill of materials lists the part. */
  fits: string[]
}

export interface StorageLocation {
  location_id: string
  name: string
  parent_id: string | null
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

export const createParts = (prefix: string, stores: StorageLocation[]): SparePart[] =>
  rows.map(([name, part_number, category_id, quantity, unit_price, fits], index) => {
    const id = `${prefix}-${String(index + 1).padStart(4, '0')}`
    const shelves = stores.filter((store) => store.parent_id)
    return {
      spare_part_id: id,
      part_id: id,
      part_number,
      name,
      category_id,
      quantity,
      safety_stock: 5,
      unit: name.includes('钢丝绳') ? 'm' : '件',
      unit_price,
      storage_location_id: shelves[index % shelves.length]!.location_id,
      fits: fits.split(' ').map((code) => `TYPE-${code}`),
    }
  })

export const createStores = (prefix: string): StorageLocation[] => {
  const store = (number: number, name: string, parent?: number): StorageLocation => ({
    location_id: `${prefix}-${number}`,
    name,
    parent_id: parent ? `${prefix}-${parent}` : null,
  })
  return [
    store(1, '中心备件库'),
    store(2, 'A 区货架', 1),
    store(3, 'A-01 货位', 2),
    store(4, 'B 区货架', 1),
    store(5, '现场备件柜'),
    store(6, '油品间', 5),
  ]
}
