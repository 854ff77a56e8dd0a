/*
 * Checks the stroke helpers on plain points, then leads a mounted pad through one signing that
 * goes wrong several times before it succeeds. That last test is a single sequence: the queued
 * answers of `picture` and `customer` are used up in turn, so its steps can't be reordered.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { shownToast } from '@/platform/messages/toast'
import SignaturePad from './SignaturePad.vue'
import { fitInto, isSignature, picture } from './strokes'

// Nothing is drawn here, while `isSignature` and `fitInto` stay real.
vi.mock('./strokes', async (load) => ({ ...(await load<object>()), paint() {}, picture: vi.fn() }))
enableAutoUnmount(afterEach)

const line = (...points: [number, number][]) => points.map(([x, y]) => ({ x, y }))

it('tells a signature from taps', () => {
  expect(isSignature([])).toBe(false)
  // The gaps between strokes don't count: 0 + 3.2 + 0 stays below 24, while the two strokes of the
  // next line make 10 + 20 = 30.
  expect(isSignature([line([5, 5]), line([90, 90], [93, 91]), line([200, 10])])).toBe(false)
  expect(isSignature([line([5, 5], [15, 5]), line([50, 5], [50, 25])])).toBe(true)
})

// The second stroke is 100 wide, so its left edge goes to 400 - 100 = 300. The third is 800 wide
// on 400, so both directions are halved.
it.each([
  ['what fits stays', line([10, 10], [300, 200]), line([10, 10], [300, 200])],
  ['what stands outside moves in', line([310, 20], [410, 20]), line([300, 20], [400, 20])],
  ['what is too large shrinks evenly', line([0, 0], [800, 200]), line([0, 0], [400, 100])],
])('keeps the strokes when the phone is turned: %s', (_name, drawn, shown) => {
  expect(fitInto([drawn], { width: 400, height: 250 })).toEqual([shown])
})

it('keeps its signer and the strokes until the signature is taken', async () => {
  HTMLElement.prototype.setPointerCapture ??= () => {}
  const customer = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true)
  const technician = vi.fn()
  const pad = mount(SignaturePad, {
    props: { open: false, title: 'Customer', missing: 'sign first', failed: 'no picture', done: customer },
  })
  await pad.setProps({ open: true })
  // Title and callback change while the pad is open; the signature must still go to `customer`.
  await pad.setProps({ title: 'Technician', done: technician })
  // The pad stands sideways: down the page is along the line of writing.
  const touch = (type: string, y = 0) =>
    document
      .querySelector('canvas')!
      .dispatchEvent(new PointerEvent(type, { pointerId: 1, clientX: 0, clientY: y }))
  const confirm = async () => {
    document.querySelector<HTMLElement>('.buttons .primary')!.click()
    await flushPromises()
    await vi.waitFor(() => expect(document.querySelector('.buttons [aria-busy]')).toBeNull())
  }

  touch('pointerdown')
  touch('pointerup')
  await confirm()
  expect(shownToast.value?.text).toBe('sign first')
  expect(picture).not.toHaveBeenCalled()

  touch('pointerdown')
  touch('pointermove', 80)
  touch('pointerup', 80)
  // The first confirmation after this fails here, before `customer` is asked; the next reaches its
  // false, which keeps the pad open, and the last its true.
  vi.mocked(picture)
    .mockRejectedValueOnce(new Error('no memory'))
    .mockResolvedValue(new Blob(['png']))
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  await confirm()
  expect(shownToast.value?.text).toBe('no picture')
  // "Cancel" stands beside "confirm".
  document.querySelector<HTMLElement>('.buttons > :nth-last-child(2)')!.click()
  // Declining the question must leave the strokes in place.
  await openQuestion.value!.answer(false)
  await confirm()
  expect(customer).toHaveBeenCalledOnce()
  expect(pad.emitted('close')).toBeUndefined()
  await confirm()
  expect(pad.emitted('close')).toHaveLength(1)
  // The early tap is still part of the signature, and 80 down the page has become 80 along x.
  expect(vi.mocked(picture).mock.lastCall![0]).toEqual([line([0, 0]), line([0, 0], [80, 0])])
  expect(technician).not.toHaveBeenCalled()
})
