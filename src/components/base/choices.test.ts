/*
 * Taps and types its way through the button group, the filter chip and the date field, and checks
 * what they show against what they emit. The chosen value belongs to the parent: a component shows
 * a new one only once it comes back as a prop, which the first test does by setProps.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { nextTick } from 'vue'
import ChoiceButtons from './ChoiceButtons.vue'
import DateField from './DateField.vue'
import FilterChip from './FilterChip.vue'

const options = ['wear', 'replace', 'normal'].map((value) => ({ value, label: value }))

it('chooses by tap and by arrow keys, and takes back only where it may', async () => {
  const view = mount(ChoiceButtons, {
    props: {
      choices: options,
      modelValue: null as string | null,
      'onUpdate:modelValue': (value: string | null) => view.setProps({ modelValue: value }),
    },
    attachTo: document.body,
  })
  const chosen = () => view.findAll('[aria-checked=true]').map((button) => button.text())
  const stops = () => view.findAll('[tabindex="0"]').map((button) => button.text())
  // With nothing chosen, the first button takes the tab stop, so that the group can be reached by
  // keyboard.
  expect([chosen(), stops()]).toEqual([[], ['wear']])
  await view.findAll('button')[2]!.trigger('click')
  // From "normal", the last of three, the arrow goes round to "wear" at the start.
  await view.trigger('keydown', { key: 'ArrowRight' })
  expect([chosen(), stops()]).toEqual([['wear'], ['wear']])
  await nextTick()
  expect(document.activeElement?.textContent?.trim()).toBe('wear')
  await view.findAll('button')[0]!.trigger('click')
  // Without `clearable` a tap on the chosen button leaves it chosen.
  expect(chosen()).toEqual(['wear'])
  await view.setProps({ clearable: true })
  await view.findAll('button')[0]!.trigger('click')
  expect(chosen()).toEqual([])
  view.unmount()
})

it('shows what is chosen, not what was tapped', async () => {
  const view = mount(ChoiceButtons, { props: { choices: options, modelValue: 'wear' } })
  await view.findAll('button')[2]!.trigger('click')
  // Nobody passes the new value back here, so "wear" stays marked although "normal" was told.
  expect(view.get('[aria-checked=true]').text()).toBe('wear')
  expect(view.emitted('pick')).toEqual([['normal']])
})

it('says what a list is narrowed down to, and tells a tap on the chosen option too', async () => {
  const view = mount(FilterChip, { props: { options, modelValue: 'wear', usual: 'normal' } })
  // "wear" differs from the usual "normal", and that marks the chip as set.
  expect(view.get('.chip').classes()).toContain('set')
  await view.get('.chip').trigger('click')
  await view.get('[aria-current=true]').trigger('click')
  expect(view.emitted('pick')).toEqual([['wear']])
  expect(view.find('.list').exists()).toBe(false)
})

it('dates what was built years ago in a few taps', async () => {
  const view = mount(DateField, { props: { modelValue: '2026-03-31' } })
  await view.get('button').trigger('click')
  // Each tap on the first button of the head goes back one year: 2026 - 15 = 2011, with month and
  // day kept.
  for (let taps = 0; taps < 15; taps++) await view.get('.head button').trigger('click')
  await view.get('[aria-label="2011-03-31"]').trigger('click')
  expect(view.emitted('update:modelValue')).toEqual([['2011-03-31']])
})
