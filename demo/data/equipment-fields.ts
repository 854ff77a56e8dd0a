/** The fields that the company added to its equipment records. */
import { languageMap, type Names } from './names'

/**
 * The first name, the Chinese one, serves as the plain label beside the full language map. Extra
 * keys come last, which is how brand adds its meta.
 */
const option = (value: string, names: Names, more = {}) => ({
  value,
  label: names[0],
  label_i18n: languageMap(names),
  ...more,
})

/**
 * A field is active and optional unless told otherwise: the extras are spread last and so override
 * these defaults, as old_code does with is_active.
 */
const field = (field_code: string, field_type: string, group_name: string, names: Names, more = {}) => ({
  field_code,
  field_type,
  group_name,
  label: names[0],
  label_i18n: languageMap(names),
  is_active: true,
  required: false,
  ...more,
})

/** A brand allows the component types whose ids begin like this. */
const brand = (value: string, names: Names, ...type_id_prefixes: string[]) =>
  option(value, names, { meta: { type_id_prefixes } })

/**
 * The place in this list is not the sort_order: brand_type is written second but carries 1,
 * responsible is written first and carries 2. Default values are strings whatever the field type,
 * so a boolean has 'true' and a multiselect has a JSON array as text. Codes such as rail_length,
 * control and photos are also the keys that createEquipment writes into extra_attributes, so
 * renaming one means changing both.
 */
export const customFields = [
  field('responsible', 'text', '基础信息', ['责任人', 'Responsible', '責任者'], {
    required: true,
    sort_order: 2,
    placeholder: '姓名或岗位',
  }),
  field('brand_type', 'select', '基础信息', ['品牌类型', 'Brand', 'ブランド'], {
    required: true,
    sort_order: 1,
    help_text: '决定可选的子机构类型',
    options: [
      brand('HG', ['华工起重', 'Huagong', '華工'], 'HG-'),
      brand('GJ', ['海工港机', 'Haigong', '海工'], 'GJ-'),
      brand('TY', ['通用', 'Generic', '汎用'], 'TY-'),
      brand('OT', ['其他品牌', 'Other brand', 'その他のブランド']),
    ],
  }),
  field('remote_monitoring', 'boolean', '基础信息', ['远程监控', 'Remote monitoring', '遠隔監視'], {
    sort_order: 4,
    default_value: 'true',
  }),
  field('environment', 'multiselect', '基础信息', ['使用环境', 'Environment', '使用環境'], {
    sort_order: 3,
    default_value: '["indoor"]',
    options: [
      option('indoor', ['室内', 'Indoor', '屋内']),
      option('outdoor', ['室外', 'Outdoor', '屋外']),
      option('dusty', ['粉尘', 'Dusty', '粉じん']),
      option('humid', ['潮湿', 'Humid', '多湿']),
    ],
  }),
  field('registered_on', 'date', '强检/证书', ['登记日期', 'Registered on', '登録日']),
  field('load_test_at', 'datetime', '强检 / 证书', ['载荷试验', 'Load test', '荷重試験'], {
    help_text: '下次试验的日期',
  }),
  field('rail_length', 'number', '起重机参数', ['轨道长度', 'Rail length', 'レール長'], { unit: 'm' }),
  field('control', 'select', '起重机参数', ['操纵方式', 'Control', '操作方式'], {
    options: [option('cabin', ['司机室', 'Cabin', '運転室']), option('remote', ['遥控', 'Remote', '無線'])],
  }),
  field('photos', 'attachment', '附件', ['现场照片', 'Site photos', '現場写真']),
  field('hazards', 'textarea', '', ['现场风险', 'Hazards on site', '現場の危険'], {
    placeholder: '例如：高压滑线、叉车通道',
  }),
  field('old_code', 'text', '其他', ['旧编号', 'Old code', '旧番号'], { is_active: false }),
]
