/*
 * Checks that the start index counts what is left: with the first picture gone, 1 becomes 0.
 */
import { expect, it } from 'vitest'
import { preview, shownPictures } from './picture-view'

it('begins with the tapped picture, though one before it is gone', () => {
  preview(['local://once-gone/1.jpg', 'http://files/2.jpg', 'http://files/3.jpg'], 1)
  const { pictures, start } = shownPictures.value!
  expect(pictures[start]).toBe('http://files/2.jpg')
})
