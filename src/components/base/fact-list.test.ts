/*
 * Swaps the facts of a mounted list, where the first letter is the label: a1 and a2 share one,
 * later a3 and a4 do.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import FactList from './FactList.vue'

it('shows no former facts, also where two have one label', async () => {
  const facts = (...texts: string[]) => ({ facts: texts.map((text) => ({ label: text[0]!, text })) })
  const list = mount(FactList, { props: facts('a1', 'a2', 'b1') })
  await list.setProps(facts('b2', 'a3', 'a4'))
  expect(list.findAll('dd').map((text) => text.text())).toEqual(['b2', 'a3', 'a4'])
})
