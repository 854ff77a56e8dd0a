/*
 * Each row is read twice under the shared locale: in English known beginnings are translated and
 * names kept, in zh-CN the text returns as sent.
 */
import { expect, it } from 'vitest'
import { setLocale } from '@/utils/i18n'
import { serverText } from './server-texts'

// What people named begins with such words too.
it.each([
  ['组合工单审批：QD-02 钢丝绳更换', 'Grouped Work Order Approval: QD-02 钢丝绳更换'],
  ['备件出库：制动闸瓦 × 2', 'Spare Parts Issuing: 制动闸瓦 × 2'],
  ['创建工单', 'Work order created'],
  ['评价 3 星', 'Rated 3 / 5'],
  ['夜班', 'Night'],
  ['知识库 · 起重设备', 'Knowledge Base · 起重设备'],
  ['安全带检查', '安全带检查'],
  [undefined, ''],
])('%s', async (sent, shown) => {
  await setLocale('en')
  expect(serverText(sent)).toBe(shown)
  await setLocale('zh-CN')
  // A missing text becomes "", never undefined.
  expect(serverText(sent)).toBe(sent ?? '')
})
