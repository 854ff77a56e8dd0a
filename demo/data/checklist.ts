import { languageMap, type Names } from './names'

const item = (item_id: string, check_type: string, names: Names, standard: string, more = {}) => ({
  item_id,
  check_type,
  title: names[0],
  title_i18n: languageMap(names),
  standard,
  required: true,
  allow_na: true,
  photo_required_when: 'on_replace',
  ...more,
})

const passOrFail = { options: ['正常', '异常'] }

/** What a technician goes through at every inspection. */
export const checklist = [
  item(
    'CK-01',
    'select',
    ['外观与结构', 'Appearance and structure', '外観と構造'],
    '无变形、裂纹和锈蚀',
    passOrFail,
  ),
  item('CK-02', 'select', ['紧固件', 'Fasteners', '締結部品'], '无松动、缺失', passOrFail),
  item('CK-03', 'select', ['安全装置', 'Safety devices', '安全装置'], '限位、急停动作可靠', passOrFail),
  item('CK-04', 'numeric', ['电机温度', 'Motor temperature', 'モーター温度'], '不超过 85 °C', {
    unit: '°C',
    min_value: 0,
    max_value: 85,
  }),
  item('CK-05', 'numeric', ['制动间隙', 'Brake gap', 'ブレーキ隙間'], '0.8–1.0 mm', {
    unit: 'mm',
    min_value: 0.8,
    max_value: 1,
  }),
  item('CK-06', 'text', ['润滑情况', 'Lubrication', '潤滑状態'], '油位在标线之间', { required: false }),
  item('CK-07', 'photo', ['现场照片', 'Site photo', '現場写真'], '拍摄铭牌和整体', { required: false }),
  item('CK-08', 'signature', ['检查人签名', 'Inspector signature', '点検者署名'], '检查人本人签名'),
].map((one, index) => ({ ...one, seq: index + 1 }))
