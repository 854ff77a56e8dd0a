/*
 * Pins the words and order of what cards say when a record has hardly any fields. Two tests call
 * the plain functions and compare Chinese texts, so they need the locale set beforehand; the last
 * mounts the component that draws the facts and then changes them.
 */
import { mount } from '@vue/test-utils'
import { beforeAll, expect, it } from 'vitest'
import { setLocale } from '@/utils/i18n'
import CardFacts from './CardFacts.vue'
import { countTags, groupCard, orderCard } from './cards'

beforeAll(() => setLocale('zh-CN'))

it('names an order and who does it with what is known', () => {
  const status = { text: '待处理', tone: 'warning' } as const
  const known = orderCard({ work_order_id: 'W-1', equipment_name: 'Crane', assigned_to: 'Li' }, status)
  expect(known).toMatchObject({ title: 'Crane', assignee: { text: 'Li', faint: false }, time: '-' })
  const bare = orderCard({ work_order_id: 'W-1', priority: 'urgent' }, status)
  // The danger tone of an urgent order puts its priority before the status instead of among the
  // marks in the foot.
  expect(bare).toMatchObject({
    title: 'W-1',
    assignee: { text: '未分配', faint: true },
    tags: [{ text: '紧急', tone: 'danger' }, status],
  })
})

it('counts what a group holds; orders that wait to be submitted only when there are some', () => {
  const group = groupCard({ hierarchy_group_id: 'G-1' })
  expect(group).toMatchObject({ title: 'G-1', plan: '组合工单' })
  // It stands in a list of open orders, which doesn't know those that are done.
  expect(group.counts?.map(({ text }) => text)).toEqual(['待处理 0', '进行中 0'])
  const texts = (summary = {}) => countTags(summary).map(({ text }) => text)
  expect(texts()).toEqual(['待处理 0', '进行中 0', '已完成 0'])
  // A single waiting order brings back the chip that a count of 0 leaves out.
  expect(texts({ pending: 2, draft_completed: 1 })).toEqual(['待处理 2', '进行中 0', '待提交 1', '已完成 0'])
  expect(countTags({ completed: 3 }, { completed: 'status.completed' })).toEqual([
    { text: '已完成 3', tone: 'success' },
  ])
})

it('leaves no fact behind that stood there twice', async () => {
  const facts = (...texts: string[]) => texts.map((text) => ({ text }))
  const shown = mount(CardFacts, { props: { facts: facts('Port', 'Port', 'Hoist') } })
  // Three facts become two. Rows keyed by their text alone would share a key, and Vue could leave
  // a Port over.
  await shown.setProps({ facts: facts('Hoist', 'Port') })
  expect(shown.findAll('li').map((one) => one.text())).toEqual(['Hoist', 'Port'])
})
