/** Labels to hold a phone's camera to: of parts and bins in the forms that warehouses print, and of equipment. */
import { renderSVG } from 'uqr'

const labels = [
  ['深沟球轴承 6308', '6308-2RS'],
  ['深沟球轴承 6308, batch B2412', '6308-2RS*B2412'],
  ['深沟球轴承 6205 in A-04', '{"spare_part_code":"6205-2RS","bin_code":"A-04"}'],
  ['制动闸瓦 in the oil room', 'SPARE:SP-3100-0004|PART:BR-300-45|LOC:ST-3100-6'],
  ['Bin A-04', 'BIN_CODE:A-04'],
  ['QD-01 桥式起重机', 'EQ-0001'],
  ['QD-01 起升机构', 'EQ-0002'],
] as const

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

export const labelSheet = () =>
  `<div style="display: flex; flex-wrap: wrap; gap: 2rem">${labels
    .map(
      ([name, text]) => `<figure style="width: 14rem; margin: 0; overflow-wrap: anywhere">
${renderSVG(text, { border: 4 })}<figcaption>${escaped(name)}<br><code>${escaped(text)}</code></figcaption></figure>`,
    )
    .join('')}</div>`
