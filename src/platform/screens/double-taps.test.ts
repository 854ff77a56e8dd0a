/*
 * Sends clicks with set times and places through the filter and compares the ids that still reach
 * the body.
 */
import { expect, it, vi } from 'vitest'
import { dropSecondTaps } from './double-taps'

it('lets a second tap reach only what the first one meant, and switch nothing back', () => {
  document.body.innerHTML =
    '<button id="more">+</button><div id="mask"></div><label>a<input id="field"></label><button id="fold" aria-expanded="false"></button>'
  const heard: string[] = []
  document.body.addEventListener('click', (event) => heard.push((event.target as Element).id))
  dropSecondTaps()
  const tap = (id: string, at: number, clientX = 100) => {
    const event = new MouseEvent('click', { bubbles: true, detail: 1, clientX })
    vi.spyOn(event, 'timeStamp', 'get').mockReturnValue(at)
    document.getElementById(id)!.dispatchEvent(event)
  }
  tap('more', 1000)
  tap('more', 1150)
  tap('mask', 1300)
  tap('field', 1400, 200)
  tap('mask', 1600)
  // Only 1 ms later, as when a label passes its click on, so it gets through.
  tap('field', 1601)
  tap('fold', 2000)
  // Same button, but its `aria-expanded` lets only the first of two quick taps through.
  tap('fold', 2150)
  tap('fold', 2600)
  expect(heard).toEqual(['more', 'more', 'field', 'mask', 'field', 'fold', 'fold'])
})
