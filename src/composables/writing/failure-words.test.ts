/*
 * Asks one `failureWords` function for its text before and after the top screen is taken off
 * `stack`; it noted that screen when it was made.
 */
import { expect, it } from 'vitest'
import { newScreen, stack } from '@/platform/screens/pages'
import { RequestError } from '@/utils/server/request-error'
import { failureWords } from './failure-words'

it('says what has failed once its screen was left', () => {
  stack.value = [newScreen('workorders'), newScreen('workorder-detail')]
  const say = failureWords()
  const error = new RequestError('server down', 503)
  expect(say(error, 'Not closed')).toBe('server down')
  stack.value = stack.value.slice(0, 1)
  expect(say(error, 'Not closed')).toMatch(/^Not closed.+server down$/)
  // The reason is the same as what has failed, so it isn't said twice.
  expect(say(new Error('internal'), 'Not closed')).toBe('Not closed')
  expect(say(error, 'Not closed', { 503: 'come back later' })).toMatch(/^Not closed.+come back later$/)
})
