/*
 * Checks picked photos, scanned codes and opened files with the device and the network mocked,
 * while the toast, the loading text and the open question are real shared state that the tests
 * read. The usual course is to tell the mocks how to answer, run the composable, then compare its
 * result with what the user was told. The mocks and the toast are reset before each test, since
 * both outlive a single one.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { failure } from '@/platform/failures'
import { loadingText } from '@/platform/messages/loading'
import { shownToast } from '@/platform/messages/toast'
import { parseBarcode } from '@/utils/api'
import { openFile } from '../documents/open-file'
import { pickPhotos, uploadAll } from '../writing/photos'
import { photoUrl } from '@/records/files'
import { setLocale } from '@/utils/i18n'
import { openQuestion } from './confirm'
import { parseLabel, scanCode } from './scan'

/**
 * `vi.mock` calls are moved above the imports, so the functions that their factories use have to
 * be hoisted as well; plain constants would not be initialised yet.
 */
const device = vi.hoisted(() => ({
  pick: vi.fn(),
  scan: vi.fn(),
  readCode: vi.fn(),
  download: vi.fn(),
  open: vi.fn(),
}))
const chooseSource = vi.hoisted(() => vi.fn())
vi.mock('@/platform/device/images', () => ({ pick: device.pick }))
vi.mock('@/platform/device/codes', () => ({ scan: device.scan, readCode: device.readCode }))
// `nameOf` gives the file back as its own name, which is why a question about an untitled file
// carries the file's path.
vi.mock('@/platform/device/files', () => ({ open: device.open, isLocal: () => false, nameOf: String }))
vi.mock('@/platform/network/http', () => ({ download: device.download }))
vi.mock('@/utils/api', () => ({ parseBarcode: vi.fn() }))
vi.mock('./choose-source', () => ({ chooseSource }))

beforeEach(() => {
  // This drops the implementations too, so a test can't lean on an answer that an earlier one set.
  vi.resetAllMocks()
  shownToast.value = null
})
const told = () => shownToast.value?.text
const sheet = { title: 'From where?', camera: 'Camera', album: 'Album' }

const send = async (file: string) => {
  if (file === 'b') throw new Error('gone')
  return `/${file}`
}

describe('photos', () => {
  it('keeps to the room that is left and is silent when the user backs out', async () => {
    device.pick.mockResolvedValue(['a', 'b', 'c'])
    // One of three places is taken, so two are left and the third picked photo is dropped.
    expect(await pickPhotos({ max: 3, have: 1, source: 'album', failed: 'no' })).toEqual(['a', 'b'])
    chooseSource.mockResolvedValue(null)
    expect(await pickPhotos({ max: 3, have: 1, source: { ask: sheet }, failed: 'no' })).toEqual([])
    expect(told()).toBeUndefined()
    // A refusing device is told with the `failed` text, yet the caller still gets an empty list
    // and no exception.
    device.pick.mockRejectedValue(new Error('denied'))
    expect(await pickPhotos({ max: 3, have: 1, source: 'camera', failed: 'no' })).toEqual([])
    expect(told()).toBe('no')
  })

  it('tells how many of the chosen could not be added, beside those that found no room', async () => {
    await setLocale('en')
    // Four are chosen for three places, so one finds no room. Of the three that fit only two
    // arrive, and the toast counts just that one.
    device.pick.mockImplementation(async ({ onChosen }) => {
      onChosen(4)
      return ['a', 'b']
    })
    expect(await pickPhotos({ max: 3, have: 0, source: 'album', failed: 'no' })).toEqual(['a', 'b'])
    expect(told()).toBe('Photos that could not be added: 1')
  })

  it('goes on after a failed upload and counts it', async () => {
    expect(await uploadAll(['a', 'b', 'c'], send)).toEqual({ addresses: ['/a', '/c'], failed: 1 })
  })

  it('finds the address in every form of an entry', () => {
    // The text is trimmed, an empty `url` falls through to `file_url`, and an entry without an
    // address gives an empty string.
    expect([' /a ', { url: '', file_url: '/b' }, { path: '/c' }, null, {}].map(photoUrl)).toEqual([
      '/a',
      '/b',
      '/c',
      '',
      '',
    ])
  })
})

describe('codes', () => {
  const texts = { empty: 'empty', failed: 'failed' }
  const picture = { source: sheet, busy: 'busy', empty: 'no code', failed: 'unreadable' }

  // Null means the user backed out and stays silent, whereas a blank code is told as empty. Both
  // give the caller null.
  it.each([
    [' EQ-1 ', 'EQ-1', undefined],
    [null, null, undefined],
    [' ', null, 'empty'],
    [new Error('x'), null, 'failed'],
  ])('camera gives %s', async (given, code, text) => {
    // An implementation rather than a fixed value, so that the row with an Error can reject.
    device.scan.mockImplementation(async () => {
      if (given instanceof Error) throw given
      return given
    })
    expect([await scanCode(texts), told()]).toEqual([code, text])
  })

  it('reads a whole picture from the album', async () => {
    chooseSource.mockResolvedValue('album')
    device.pick.mockResolvedValue(['photo'])
    device.readCode.mockResolvedValue('')
    // The picture's own text for an empty result is told here, not the one for the camera.
    expect([await scanCode({ ...texts, picture }), told()]).toEqual([null, 'no code'])
    expect(device.pick).toHaveBeenCalledWith({ from: 'album', compress: false })
  })

  it('takes a label as it is when the server has no rule for it or can not be asked', async () => {
    const parse = vi.mocked(parseBarcode)
    parse.mockResolvedValueOnce({
      matched: true,
      raw: 'x',
      fields: { part_no: 'P', batch_no: 'B', unit_cost: 0 },
    })
    // A cost of 0 is a real price and must be kept; a plain truth test would lose it.
    expect(await parseLabel('x')).toEqual({ code: 'P', batch: 'B', raw: 'x', price: 0 })
    parse.mockResolvedValueOnce({ matched: false, fields: { part_no: 'P' } })
    // Without a match the fields are ignored, even though the reply has a part number.
    expect(await parseLabel('x')).toEqual({ code: '', batch: '', raw: 'x' })
    parse.mockRejectedValueOnce(new Error('gone'))
    expect(await parseLabel('x')).toEqual({ code: '', batch: '', raw: 'x' })
  })
})

describe('openFile', () => {
  const texts = {
    busy: 'busy',
    failed: 'failed',
    noReply: 'no reply',
    cannotOpen: 'no viewer',
    status: { 404: 'gone' },
  }
  // Only 200 with a file counts: 206 fails although it brings one. A status without a text of its
  // own falls back to `failed`, and a rejected download has no status, so it is told as no reply.
  it.each([
    [{ status: 200, file: 'f' }, undefined],
    [{ status: 206, file: 'f' }, 'failed'],
    [{ status: 200, file: '' }, 'failed'],
    [{ status: 404, file: '' }, 'gone'],
    [null, 'no reply'],
  ])('%o: %s', async (reply, text) => {
    device.download.mockImplementation(async () => {
      if (!reply) throw new Error('network')
      return reply
    })
    expect(await openFile('/doc.pdf', texts)).toBe(text === undefined)
    expect(told()).toBe(text)
  })
  it('tells when nothing shows the file', async () => {
    device.download.mockResolvedValue({ status: 200, file: 'f' })
    device.open.mockRejectedValue(new Error('unsupported'))
    await openFile('/doc.pdf', texts)
    // The file had arrived, so the text for a missing viewer is chosen before any status is looked
    // at.
    expect(told()).toBe('no viewer')
  })
  it('asks for a fresh tap when the file took too long for the one before, and no longer says "please wait"', async () => {
    device.download.mockResolvedValue({ status: 200, file: 'list.xlsx' })
    // Only the first attempt is refused as unavailable; the one after the fresh tap succeeds.
    device.open.mockRejectedValueOnce(failure('unavailable')).mockResolvedValue(undefined)
    // Not awaited here: it can't end before the question below is answered.
    const opening = openFile('/list.xlsx', texts)
    await vi.waitFor(() => expect(openQuestion.value?.about).toBe('list.xlsx'))
    // The loading text has to go before the question is asked, or it would still stand there while
    // the user is to tap.
    expect(loadingText.value).toBeNull()
    await openQuestion.value!.answer(true)
    expect([await opening, device.open.mock.calls.length]).toEqual([true, 2])
  })
})
