/*
 * Follows a half-filled form while its screen is covered: `mayReplace` passes over it, but
 * `mayReplaceAll` asks, since that would take the covered screen away too.
 */
import { expect, it } from 'vitest'
import { mountScreen } from '@/platform/test-screen'
import { openQuestion } from './confirm'
import { mayReplace, mayReplaceAll, useUnsaved } from './unsaved'

it('asks for the form of a covered screen only when that screen goes', async () => {
  const form = mountScreen({ setup: () => (useUnsaved(() => true), () => null) }, 'equipment-edit')
  form.cover()
  expect(await mayReplace()).toBe(true)
  const answer = mayReplaceAll()
  await openQuestion.value!.answer(false)
  expect(await answer).toBe(false)
  form.uncover()
  // Uncovered, the same form now concerns `mayReplace` as well.
  const here = mayReplace()
  await openQuestion.value!.answer(true)
  expect(await here).toBe(true)
  form.close()
})
