/*
 * Checks that a question belongs to the screen on top when it was asked, so a covered screen's
 * question waits and is found again once that screen returns.
 */
import { expect, it } from 'vitest'
import { newScreen, stack } from '@/platform/screens/pages'
import { confirm, openQuestion } from './confirm'

it('asks on the screen that is on top, though a covered one has an open question', async () => {
  const [lower, upper] = [newScreen('index'), newScreen('approval-detail')]
  stack.value = [lower]
  const first = confirm({ title: 'Sign out?' })
  stack.value = [lower, upper]
  const second = confirm({ title: 'Approve?' })
  expect(openQuestion.value?.title).toBe('Approve?')
  await openQuestion.value!.answer(true)
  expect(await second).toBe('')
  // Taking the upper screen off is enough to bring the first question back.
  stack.value = [lower]
  expect(openQuestion.value?.title).toBe('Sign out?')
  await openQuestion.value!.answer(false)
  expect(await first).toBe(false)
})
