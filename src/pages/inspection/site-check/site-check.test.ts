/*
 * Checks the rules of the site check on two levels. Tables feed records, replies and scanned texts
 * to the plain functions, while useSiteCheck runs inside a mounted screen on a hand-made core.
 * Position, scanner, permissions and requests are mocked, so each test decides what the phone and
 * the server answer. The last group plays a restart: its set-up scans a code without a network and
 * closes the order, and each test opens it again from the stored draft.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, it, vi, type MockInstance } from 'vitest'
import { reactive, shallowRef } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import { scanCode } from '@/composables/asking/scan'
import { failure } from '@/platform/failures'
import { fix } from '@/platform/device/location'
import { shownToast } from '@/platform/messages/toast'
import * as store from '@/platform/storage/store'
import { mountScreen, type TestScreen } from '@/platform/test-screen'
import { apiRequest, RequestError } from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import { currentOwner } from '@/utils/session/owner'
import { newChild } from '../group/child'
import { createInspection, type Inspection } from '../order'
import { forgetOrder, loadDraft } from '../saving/draft-store'
import type { InspectionCore, SnapshotPart } from '../screen'
import {
  extractCoordinateCandidates,
  findFeature,
  firstPosition,
  positionOfEquipment,
  resolveVerifiedGpsDistance,
} from './position'
import {
  positionHint,
  readRequirements,
  requirementsOfOrder,
  scannedCode,
  siteCheckState,
} from './requirements'
import { useSiteCheck } from './site-check'

// `fix` gives nothing by itself; a test that locates the phone first sets its result or failure.
vi.mock('@/platform/device/location', () => ({ supported: true, fix: vi.fn() }))
vi.mock('@/composables/asking/scan', () => ({ scanCode: vi.fn(async () => 'EQ-1') }))
vi.mock('@/utils/permissions', () => ({ can: () => true }))
// The rest of the module stays real, so a RequestError built in a test is of the same class as the
// one the code under test meets.
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest: vi.fn() }))

/** As on the screen of an inspection. */
function siteCheckOf(core: object) {
  // useSiteCheck registers clean-up, a timer and a page hook, so it has to run in a component's
  // setup. Mounting calls that setup before `check` is returned, which is what the `!` relies on.
  let check!: ReturnType<typeof useSiteCheck>
  const view = { setup: () => ((check = useSiteCheck(core as InspectionCore)), () => null) }
  return { ...mountScreen(view, 'inspection', {}), check }
}

const place = { latitude: 39.9, longitude: 116.4 }

describe('the place of an equipment', () => {
  // In the second row lat/lng fails on the null and the next pair, lat/lon, gives the place. A
  // bare list is read with the longitude first. The last two rows mark the depth limit: a place
  // under a.b.c is at depth 3 and still read, one under a.b.c.d is at depth 4 and ignored.
  it.each([
    [{ gps_latitude: '39.9', gps_longitude: '116.4' }, place],
    [{ lat: 39.9, lng: null, lon: 116.4 }, place],
    [{ location: { coordinates: [116.4, 39.9] } }, place],
    [[116.4, 39.9], place],
    [{ latitude: null, longitude: null }, null],
    [{ latitude: '', longitude: 116.4 }, null],
    [{ latitude: 0, longitude: 0 }, null],
    [{ latitude: 95, longitude: 10 }, null],
    [{ a: { b: { c: place } } }, place],
    [{ a: { b: { c: { d: place } } } }, null],
  ])('in %j', (record, expected) => {
    expect(firstPosition(record)).toEqual(expected)
  })

  it('ends in a record that leads back to itself', () => {
    const record: Record<string, unknown> = { ...place }
    record.self = record
    // The set of visited objects stops the second visit. The depth limit alone would end the walk
    // too, but would list the same place several times.
    expect(extractCoordinateCandidates(record)).toEqual([place])
  })

  it('takes the position before the location', () => {
    expect(positionOfEquipment({ location_lat: 1, location_lng: 2, ...place })).toEqual(place)
    // The null latitude makes the first pair no place, so the search goes on to location_lat and
    // location_lng.
    expect(positionOfEquipment({ gps_latitude: null, location_lat: 1, location_lng: 2 })).toMatchObject({
      latitude: 1,
    })
  })

  it('finds the feature of the equipment, else the only one', () => {
    const one = { properties: { equipment_id: 'eq-1 ' } }
    const other = { properties: { id: 'EQ-2' } }
    // Ids are compared trimmed and in lower case, so 'eq-1 ' matches 'EQ-1'.
    expect(findFeature([other, one], 'EQ-1')).toBe(one)
    // With two features and no match, neither may be picked; the single feature below is taken
    // even though its id differs.
    expect(findFeature([one, other], 'EQ-3')).toBeUndefined()
    expect(findFeature([other], 'EQ-3')).toBe(other)
  })
})

/**
 * On a sphere with a radius of 6,371,000 m one degree of latitude is 6,371,000 × π / 180, about
 * 111,195 m. Moving along the latitude only makes the distance equal to `metres`.
 */
const away = (metres: number) => ({ ...place, latitude: place.latitude + metres / 111_195 })

// A told 0 doesn't count while the place is known, so the phone's own figure is used: 0.4 would
// round to 0 and is raised to 1, and 12.6 gives 13. A told 25.4 is above 0 and wins, rounded to
// 25.
it.each([
  [0, 0.4, 1],
  [0, 12.6, 13],
  [undefined, 12.6, 13],
  [25.4, 12.6, 25],
])('the server says %s m, the phone %s m: %s m', (told, metres, shown) => {
  expect(resolveVerifiedGpsDistance(told, away(metres), place)).toBe(shown)
})

it('shows 0 m when nobody knows the place', () => {
  expect(resolveVerifiedGpsDistance(null, place, null)).toBe(0)
})

describe('what is wanted on site', () => {
  const on = { enabled: true, required: true, available: true }
  const none = { gps: false, qr: false }

  // The position comes before the code in the hint. In the fourth row both checks are required but
  // not available, so neither binds and the order is satisfied with nothing done.
  it.each([
    [{ gps: on, qr_scan: on }, none, false, 'inspection.completeGPSFirst'],
    [{ gps: on, qr_scan: on }, { gps: true, qr: false }, false, 'scanVerify.required'],
    [{ gps: on, qr_scan: on }, { gps: true, qr: true }, true, ''],
    [{ gps: { ...on, available: false }, qr_scan: { ...on, available: false } }, none, true, ''],
    [null, none, true, ''],
  ])('%j with %j done: %s %s', (reply, done, satisfied, hintKey) => {
    expect(siteCheckState(readRequirements(reply), done)).toMatchObject({ satisfied, hintKey })
  })

  it('follows the order when the server could not be asked', () => {
    // The fallback marks the position as enabled, required and available, which are the three
    // flags a check needs to bind.
    const wanted = requirementsOfOrder({ work_order_id: '1', gps_required: true })
    expect(siteCheckState(wanted, none)).toMatchObject({
      required: true,
      warningKey: 'inspection.gpsRequired',
    })
    expect(siteCheckState(requirementsOfOrder(null), none).required).toBe(false)
  })

  it('tells how near, if it knows', () => {
    const near = (allowed_distance: number) =>
      readRequirements({ gps: { ...on, location: { allowed_distance } } })
    expect(positionHint(near(50), none)).toMatchObject({ params: { distance: 50 } })
    // A distance of 0 is treated as not told, so the text without a number is chosen.
    expect(positionHint(near(0), none)).toEqual({ key: 'inspection.gpsVerifyRequired' })
    expect(positionHint(readRequirements({ gps: { enabled: true } }), none)?.key).toBe(
      'inspection.gpsSuggested',
    )
  })

  // '%2D' becomes '-' after the spaces are cut. '100%' has no two hex digits behind the sign and
  // is left alone. '%E0%A4%A' passes that test, but decodeURIComponent throws on the incomplete
  // sequence, and the text is kept as scanned.
  it.each([
    [' EQ%2D001 ', 'EQ-001'],
    ['100%', '100%'],
    ['%E0%A4%A', '%E0%A4%A'],
  ])('a scanned %j is %j', (scanned, code) => {
    expect(scannedCode(scanned)).toBe(code)
  })
})

it('is due in every order of a group until the main equipment is checked', async () => {
  await ensureTexts()
  const orders = ['A', 'B'].map((equipment_id) => ({
    work_order_id: equipment_id,
    equipment_id,
    root_equipment_id: 'A',
    gps_required: true,
  }))
  // The state is reactive because the test changes `passed` later and expects the computed
  // obstacle to follow.
  const [main, part] = orders.map((order) => ({
    id: order.work_order_id,
    state: reactive({ order, passed: {} as Inspection['state']['passed'] }),
  }))
  // The part B is on the screen while the group's main equipment is A, so orderId has to name A.
  const core = {
    current: shallowRef(part),
    group: { children: orders.map((order) => newChild(order.work_order_id, order)) },
    find: (id: string) => [main, part].find((each) => each!.id === id),
    wanted: { isBatch: true },
    addPart() {},
  }
  const { check, close } = siteCheckOf(core)
  expect([check.orderId(), check.obstacle.value !== '']).toEqual(['A', true])
  // Only A's state changes, yet the obstacle on B's screen goes away, because both read the check
  // from the main order.
  main!.state.passed.gps = true
  expect(check.obstacle.value).toBe('')
  close()
})

it('blames the phone only for what the phone could not do', async () => {
  await ensureTexts()
  vi.spyOn(console, 'warn').mockReturnValue()
  const order = { work_order_id: 'A', ...place }
  const core = {
    current: shallowRef({ id: 'A', state: reactive({ order, passed: {} }) }),
    group: { children: [] },
    find: () => undefined,
    wanted: {},
    addPart() {},
  }
  const { check, close } = siteCheckOf(core)
  vi.mocked(fix).mockResolvedValue({ ...place, accuracy: 5 })
  // This error carries a 'timeout' just like the failed fix further down. Only the one from `fix`
  // may open the question about locating.
  vi.mocked(apiRequest).mockRejectedValue(new RequestError('服务器没有回应', undefined, failure('timeout')))
  await check.verifyGPS()
  expect([shownToast.value?.text, openQuestion.value]).toEqual(['服务器没有回应', null])

  vi.mocked(fix).mockRejectedValue(failure('timeout'))
  // Not awaited: verifyGPS waits for the answer to the question, which nobody gives here.
  void check.verifyGPS()
  await vi.waitFor(() => expect(openQuestion.value?.title).toBe('定位超时'))
  close()
})

describe('a code that was scanned without a network', () => {
  const owner = currentOwner()
  const order = { work_order_id: 'A' }
  const on = { enabled: true, required: true, available: true }
  let post: MockInstance

  /** Opens the order on this phone, as the screen does. */
  async function open() {
    const inspection = createInspection('A', owner)
    // The draft is the only way by which the scanned code gets from the first screen to the
    // second.
    inspection.show(order, [], { stored: await loadDraft('A', owner) })
    let part!: SnapshotPart
    const core = {
      current: shallowRef(inspection),
      group: { children: [] },
      find: () => inspection,
      wanted: {},
      // Catches the part that useSiteCheck registers, so the test can call show and load in the
      // screen's place.
      addPart: (_: string, added: SnapshotPart) => (part = added),
    }
    const screen = siteCheckOf(core)
    // Kept requirements spare show its own request. Only the code is required here, so the
    // obstacle depends on nothing else.
    part.show({ ...requirementsOfOrder(null), qr_scan: on })
    // Not awaited, since the requirements request never settles in this group. The waiting code is
    // compared before that request is made.
    void part.load()
    return { ...screen, inspection }
  }

  beforeEach(async () => {
    await ensureTexts()
    store.set('kalvio_token', 'T')
    vi.mocked(apiRequest).mockReturnValue(new Promise(() => {}))
    // An error without a status is no refusal, so the code goes on waiting instead of being
    // dropped.
    post = vi.spyOn(MobileAuth, 'post').mockRejectedValue(new RequestError('网络连接失败'))
    const { check, inspection, close } = await open()
    await check.verifyEquipmentQR()
    expect(check.obstacle.value).toBe('已扫码，连上服务器后自动核对')
    // Closed to the end before a test starts, because open() then reads the draft.
    await inspection.close()
    close()
  })
  // Without this the draft of one test would be found by the next.
  afterEach(() => forgetOrder('A', owner))

  // A mismatch opens a notice, while a match or a refusal shows a toast; the notice is looked at
  // first.
  const told = () => openQuestion.value?.title ?? shownToast.value?.text
  // Each of the three answers ends the waiting. Only the match satisfies the check; after the
  // mismatch and the 409 a new scan is due.
  it.each([
    ['设备已核对', '', async () => ({ matched: true })],
    ['设备不匹配', '本工单需要扫描设备码', async () => ({ matched: false })],
    ['扫码验证失败: 已关闭', '本工单需要扫描设备码', () => Promise.reject(new RequestError('已关闭', 409))],
  ])('is compared when the order is opened again: %s', async (text, obstacle, answer) => {
    post.mockImplementation(answer)
    const { check, inspection, close } = await open()
    await vi.waitFor(() => expect(told()).toBe(text))
    expect([check.obstacle.value, post.mock.lastCall![1]]).toEqual([obstacle, { scanned_code: 'EQ-1' }])
    // Closes the mismatch notice; in the other rows no question is open and this does nothing.
    void openQuestion.value?.answer(true)
    await inspection.close()
    close()
  })

  it('gives way to the right one, also when its refusal comes after that', async () => {
    let refuse!: (error: Error) => void
    // Holds back the answer for EQ-1, which open() sends off by itself while loading.
    post.mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)))
    const { check, inspection, close } = await open()
    let match!: (reply: object) => void
    post.mockReturnValueOnce(new Promise((resolve) => (match = resolve)))
    vi.mocked(scanCode).mockResolvedValueOnce('EQ-2')
    const checked = check.verifyEquipmentQR()
    // By now EQ-2 has replaced EQ-1 as the waiting code, so the refusal below belongs to a code
    // that no longer counts.
    await vi.waitFor(() => expect(post.mock.lastCall![1]).toEqual({ scanned_code: 'EQ-2' }))
    refuse(new RequestError('未知设备', 404))
    // Lets the late refusal be handled completely before the match arrives. Had it cleared EQ-2,
    // the match would be ignored and the obstacle would stay.
    await flushPromises()
    match({ matched: true })
    await checked
    expect(check.obstacle.value).toBe('')
    await inspection.close()
    close()
  })

  it.each([
    ['with the network', () => dispatchEvent(new Event('online'))],
    ['on return', ({ cover, uncover }: TestScreen) => (cover(), uncover())],
  ])('is compared by itself %s', async (_, comeBack) => {
    const screen = await open()
    // Set after open(), whose own attempt has already used the failing answer. Only a new attempt,
    // started by comeBack, can succeed.
    post.mockResolvedValue({ matched: true })
    comeBack(screen)
    await vi.waitFor(() => expect(screen.check.obstacle.value).toBe(''))
    await screen.inspection.close()
    screen.close()
  })
})
