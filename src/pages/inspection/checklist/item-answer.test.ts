/*
 * Mounts the answer part of an item's card and checks what it draws for given server fields, and
 * what typing or clicking does to it. Cases go through `show`, which reads the fields into a
 * reactive item, so that a click changes the same object that the view draws from. The expected
 * words are Chinese, so the texts have to be loaded before the first case.
 */
import { mount } from '@vue/test-utils'
import { beforeAll, expect, it } from 'vitest'
import { reactive, ref, shallowRef } from 'vue'
import { ensureTexts } from '@/utils/i18n'
import { itemToolsKey, type ItemTools } from './item-tools'
import ItemAnswer from './ItemAnswer.vue'
import { readChecklistItem } from './reading'

beforeAll(() => ensureTexts())

/**
 * `sent` is spread last and can replace the id or type in what is read. Only two tools are
 * provided and the cast hides the rest: a case that takes a photo or writes a remark has to add
 * the tool it needs.
 */
function show(type: string, sent: object) {
  const item = reactive(readChecklistItem({ item_id: 1, type, ...sent }))
  const tools = { readOnly: ref(false), sought: shallowRef(null) } as unknown as ItemTools
  const global = { provide: { [itemToolsKey as symbol]: tools } }
  return { item, view: mount(ItemAnswer, { props: { item, type }, global }) }
}

// Some phones have no minus on their decimal keys. A limit below zero therefore asks for the full
// keyboard, and so does a temperature without a lower limit; `min: 0` rules negative values out
// again.
it.each([
  [{ min: -20 }, 'text'],
  [{ max: -18 }, 'text'],
  [{ unit: '°C', max: 85 }, 'text'],
  [{ unit: '℃', min: 0 }, 'decimal'],
  [{ unit: 'mm', max: 5 }, 'decimal'],
])('a value of %j is typed on keys for %s', (sent, keys) => {
  expect(show('numeric', sent).view.find('input').attributes('inputmode')).toBe(keys)
})

// One to three digits, a comma and three more may be a decimal or a thousand. 1200 lies within 5
// to 1500, so no other complaint can take the place of this one.
it('asks for one number where somebody has typed what may be two', async () => {
  const { view } = show('numeric', { min: 5, max: 1500 })
  await view.get('input').setValue('1,200')
  expect(view.text()).toContain('请输入数值')
  await view.get('input').setValue('1200')
  expect(view.text()).not.toContain('请输入数值')
})

// The options equal their positions, so `at` is also the expected value. 0 is the case to watch:
// it is falsy, yet has to count as chosen, and as a number, not as text.
it('shows which of several numbers was chosen', async () => {
  const { item, view } = show('select', { options: '[0, 1, 2]' })
  const options = view.findAll('[role=radio]')
  for (const [at, option] of options.entries()) {
    await option.trigger('click')
    expect(item.result_value).toBe(at)
    expect(options.map((one) => one.attributes('aria-checked'))).toEqual(
      options.map((one) => String(one === option)),
    )
  }
})

// Each row holds the options sent, the stored value, the words drawn and the one marked. In the
// last row nothing is stored, so no radio is checked and `find` gives undefined.
it.each([
  ['正常,异常', true, ['正常', '异常'], '正常'],
  ['Normal,Abnormal,Stopped', '异常', ['正常', '异常', '已停机'], '异常'],
  ['完好,需修复,不适用', 'N/A', ['完好', '需修复', '不适用'], '不适用'],
  ['良好,一般,较差', '良好', ['良好', '一般', '较差'], '良好'],
  [undefined, '停止中', ['正常', '异常', '已停机'], '已停机'],
  [undefined, '', ['正常', '异常'], undefined],
])('of %s shows %s as chosen, in whatever words it was stored', (options, value, offered, chosen) => {
  const { view } = show('select', { options, value })
  const shown = view.findAll('[role=radio]')
  expect(shown.map((one) => one.text())).toEqual(offered)
  expect(shown.find((one) => one.attributes('aria-checked') === 'true')?.text()).toBe(chosen)
})

it('shows a "normal" that came without a verdict', () => {
  expect(show('text', { value: '正常' }).view.text()).toContain('正常')
})
