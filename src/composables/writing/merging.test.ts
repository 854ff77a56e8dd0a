import { expect, it } from 'vitest'
import { merging } from './merging'

it('merges lists by what their entries say: each read of a record brings new objects', () => {
  const photos = (...names: string[]) => ({ photos: names.map((url) => ({ url })) })
  const { fields } = merging()
  const merged = fields(photos('a', 'b', 'theirs'), photos('b', 'own'), [photos('a', 'b')], {
    photos: 'Photos',
  })
  expect(merged).toEqual(photos('b', 'own', 'theirs'))
})
