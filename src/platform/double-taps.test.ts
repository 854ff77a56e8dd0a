/*
 * Sends clicks with set times and places through `dropSecondTaps` and compares which ones the body
 * still hears.
 */
import { expect, it, vi } from 'vitest'
import { dropSecondTaps } from './double-taps'

it('lets a second tap reach only what the first one meant', () => {
  document.body.innerHTML =
    '<button id="more">+</button><div id="mask"></div><label>a<input id="field"></label>'
  const heard: string[] = []
  document.body.addEventListener('click', (event) => heard.push((event.target as Element).id))
  dropSecondTaps()
  const tap = (id: string, at: number, clientX = 100) => {
    const event = new MouseEvent('click', { bubbles: true, detail: 1, clientX })
    vi.spyOn(event, 'timeStamp', 'get').mockReturnValue(at)
    document.getElementById(id)!.dispatchEvent(event)
  }
  // Only the mask's tap at 1300 is lost: 150 ms after one at the same place on another element.
  // The field's at 1400 is elsewhere.
  tap('more', 1000)
  tap('more', 1150)
  tap('mask', 1300)
  tap('field', 1400, 200)
  tap('mask', 1600)
  tap('field', 1601)
  expect(heard).toEqual(['more', 'more', 'field', 'mask', 'field'])
})
