/*
 * Checks what `merging` makes of two people's changes, and what its question tells of the other's.
 */
import { expect, it } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { merging } from './merging'

it('merges lists by what their entries say: each read of a record brings new objects', () => {
  const photos = (...names: string[]) => ({ photos: names.map((url) => ({ url })) })
  const { fields } = merging()
  // 'a' was there before and is missing in ours, so it goes; 'theirs' was in neither ours nor
  // before, so it comes in, after our own.
  const merged = fields(photos('a', 'b', 'theirs'), photos('b', 'own'), [photos('a', 'b')], {
    photos: 'Photos',
  })
  expect(merged).toEqual(photos('b', 'own', 'theirs'))
})

it('shows what somebody else has written, but not the ids of what they have chosen', () => {
  const { fields, mayReplace } = merging()
  const names = { remark: 'Remark', place: 'Place' }
  const [theirs, ours] = [
    { remark: 'theirs', place: 'P-1' },
    { remark: 'ours', place: 'P-2' },
  ]
  // Only `remark` is typed: `place` is disputed too, but without its value.
  fields(theirs, ours, [{ remark: '', place: '' }], names, ['remark'])
  void mayReplace()
  expect(openQuestion.value!.message).toContain('theirs')
  expect(openQuestion.value!.message).not.toContain('P-1')
})
