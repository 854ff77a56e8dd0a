/*
 * Runs the same checks on both text fields: what they hand on and show while a word is being
 * composed, and when they show the count of letters.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import TextArea from './TextArea.vue'
import TextField from './TextField.vue'

it.each([TextField, TextArea])(
  'has each letter of a word that the keyboard has not finished',
  async (view) => {
    const field = mount(view, {
      props: {
        modelValue: '',
        'onUpdate:modelValue': (modelValue: string) => field.setProps({ modelValue: modelValue.trim() }),
      },
    })
    const input = field.get<HTMLInputElement>('input, textarea')
    // No `compositionend` follows, so the word counts as unfinished to the end of the test.
    await input.trigger('compositionstart')
    input.element.value = 'wangw '
    await input.trigger('input')
    // The parent trims "wangw " and hands "wangw" back.
    expect(field.props('modelValue')).toBe('wangw')
    // The keyboard would lose its place in the word.
    expect(input.element.value).toBe('wangw ')
  },
)

it.each([TextField, TextArea])('says that no more fits: what was pasted may end in the middle', (view) => {
  const shown = (modelValue: string) => mount(view, { props: { max: 3, modelValue } }).text()
  expect([shown('ab'), shown('abc')]).toEqual(['', '3/3'])
})
