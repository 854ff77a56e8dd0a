/*
 * Runs the whole form on a mounted screen against a small server in memory. `stored` is what that
 * server holds: the mocked calls read and change it, and a test alters it directly to play a
 * colleague. A test opens the form, enters something, submits, and then looks at `stored` and at
 * the last toast. Drafts are kept between two openings within a test and cleared after it.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, nextTick } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import { shownToast } from '@/platform/messages/toast'
import { usePage } from '@/platform/screens/pages'
import { mountScreen } from '@/platform/test-screen'
import type { Equipment } from '@/types'
import { setLocale, translate } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { refusal, RequestError } from '@/utils/server/request-error'
import { picturesOf } from './custom-values'
import { useEquipmentForm, type EquipmentFormState } from './equipment-form'

/**
 * Hoisted because `vi.mock` runs before the other declarations of the module. The plain functions
 * keep their replies through `vi.resetAllMocks`; those made with `vi.fn` lose theirs and get them
 * again in `beforeEach`.
 */
const api = vi.hoisted(() => ({
  createEquipment: vi.fn(),
  updateEquipment: vi.fn(),
  getEquipment: vi.fn(),
  getEquipments: vi.fn(),
  getCustomFieldOptions: vi.fn(),
  uploadImage: vi.fn(),
  getCustomerOptions: async () => [],
  getDepartmentOptions: async () => [],
  getEquipmentCategoryOptions: vi.fn(),
  getLocationOptions: async () => [],
  getManufacturerOptions: async () => [],
  getEquipmentTypes: async () => [],
  // The id tells which type was asked for, so a request made without the type would show up as "of
  // every type".
  getEquipmentModelOptions: async (type: string) => [{ id: `of ${type || 'every type'}` }],
}))
// Replaces the module without keeping the original: what the form calls from it has to be listed
// in `api`.
vi.mock('@/utils/api', () => api)
vi.mock('@/utils/permissions', () => ({ can: () => true, requirePermission: () => true }))
vi.mock('@/utils/navigation/equipment-screen', async (original) => ({
  ...(await original<object>()),
  returnToEquipment: vi.fn(),
}))

const crane = { name: 'Crane 7', category_id: 'C' }
const noAnswer = new RequestError('offline')
const fields = [
  ...['rail', 'owner'].map((field_code) => ({ field_code, label: field_code, field_type: 'text' })),
  { field_code: 'plate', field_type: 'attachment' },
]

let stored: Equipment[]
let close: () => void

/** The reply gets lost, and so does the next question whether it has arrived. */
function loseReply() {
  // Taken before the one-time reply is set, so that it is the regular creation. The equipment does
  // get stored, and only then does the form see a failure.
  const work = api.createEquipment.getMockImplementation()!
  api.createEquipment.mockImplementationOnce(async (body) => {
    await work(body)
    api.getEquipments.mockRejectedValueOnce(noAnswer)
    throw noAnswer
  })
}

beforeEach(async () => {
  await setLocale('en')
  vi.resetAllMocks()
  shownToast.value = null
  stored = []
  api.getCustomFieldOptions.mockResolvedValue(fields)
  api.getEquipmentCategoryOptions.mockResolvedValue([])
  api.getEquipments.mockImplementation(async ({ keyword }) => ({
    rows: stored.filter((one) => [one.name, one.equipment_id].includes(keyword)),
  }))
  // Hands out a copy, as a real reply would be. With the stored object itself, typing in the form
  // could change the server's record before any save.
  api.getEquipment.mockImplementation(async (id) => {
    const found = stored.find((one) => one.equipment_id === id)
    if (!found) throw new RequestError('none', 404)
    return structuredClone(found)
  })
  api.createEquipment.mockImplementation(async (body) => {
    // Without a code the number follows from the count: with one record stored, the next becomes
    // E-2.
    const made = { ...body, equipment_id: body.equipment_id ?? `E-${stored.length + 1}` }
    stored.push(made)
    return made
  })
  // Lays the body over the stored record; what the body doesn't name stays as it was.
  api.updateEquipment.mockImplementation(async (id, body) =>
    Object.assign(
      stored.find((one) => one.equipment_id === id)!,
      body,
    ),
  )
})
// The screen closes first and the drafts are cleared last, so that no entry of one test turns up
// in the form of the next.
afterEach(async () => {
  close()
  await OfflineStorage.getAllDrafts()
  await flushPromises()
  await OfflineStorage.clearAll()
})

/**
 * Mounts the form, since it needs a component's setup, and returns it once loaded. `close` holds
 * just the latest screen, so a test that opens another one closes the earlier itself.
 */
async function open(id?: string): Promise<EquipmentFormState> {
  let form!: EquipmentFormState
  const view = defineComponent({
    setup: () => ((form = useEquipmentForm(usePage('equipment-edit'), { id })), () => null),
  })
  close = mountScreen(view, 'equipment-edit', { equipment_id: id ?? '' }).close
  await form.load()
  return form
}
const told = () => shownToast.value?.text

// E-1 has the same name and category but was there before. The second submit has to find E-2, the
// one that its own lost try created, and write the remarks there.
it('gives what arrived unnoticed the last entries, and creates nothing twice', async () => {
  stored = [{ ...crane, equipment_id: 'E-1' }]
  const form = await open()
  Object.assign(form.form.value, crane)
  loseReply()
  await form.submit()
  expect(told()).toBe('offline')

  form.form.value.remarks = 'by the gate'
  await form.submit()
  expect(stored.map((one) => [one.equipment_id, one.remarks])).toEqual([
    ['E-1', undefined],
    ['E-2', 'by the gate'],
  ])
  expect(told()).toBe(translate('equipmentForm.createSuccess'))
})

it('says that a crane was created before when its code has been changed since', async () => {
  const form = await open()
  Object.assign(form.form.value, crane, { equipment_id: 'E-9' })
  loseReply()
  await form.submit()
  // The record already exists under E-9 and a code can't be changed by an update, so the user is
  // led to it and no E-10 is created.
  form.form.value.equipment_id = 'E-10'
  await form.submit()
  expect(stored.map((one) => one.equipment_id)).toEqual(['E-9'])
  expect(told()).toBe(translate('equipmentForm.createdBefore', { id: 'E-9' }))
})

it('tells at once that a code is taken', async () => {
  api.createEquipment.mockRejectedValue(new RequestError('taken', 409))
  const form = await open()
  Object.assign(form.form.value, crane, { equipment_id: 'E-1' })
  await form.submit()
  // The toast carries the server's own words, while the form keeps its own text about the code as
  // its problem.
  expect([told(), form.problem.value]).toEqual(['taken', translate('equipmentForm.codeDuplicated')])
})

it('opens without the categories only where none has to be chosen', async () => {
  stored = [
    { ...crane, equipment_id: 'E-1' },
    { equipment_id: 'E-2', is_component: true },
    { equipment_id: 'E-3' },
  ]
  api.getEquipmentCategoryOptions.mockRejectedValue(new RequestError('no right', 403))
  const states = []
  // A refused list doesn't count as failed, so the category decides: E-1 has one and E-2 is a
  // component. E-3 and the new equipment would have to choose from a list that the user may not
  // see.
  for (const id of ['E-1', 'E-2', 'E-3', undefined]) {
    states.push((await open(id)).state.value)
    close()
  }
  expect(states).toEqual(['ready', 'ready', 'failed', 'failed'])
})

it('offers the models of its type', async () => {
  stored = [{ ...crane, equipment_id: 'E-9', type: 'hoist', is_component: true }]
  const { models } = await open('E-9')
  // `load` starts the type and model lists without waiting for them, so they may arrive after the
  // form is ready.
  await vi.waitFor(() => expect(models.options.value.map(({ value }) => value)).toEqual(['of hoist']))
})

it('changes what its user has changed, and leaves what a colleague has changed since', async () => {
  const extra_attributes = { rail: '1', owner: 'Li' }
  const read = { ...crane, equipment_id: 'E-9', asset_number: 'A-1', manufacturer: 'M-1', extra_attributes }
  stored = [read]
  const form = await open('E-9')
  form.form.value.manufacturer = 'M-2'
  form.hold(form.fields.value[0]!, '2')
  // The colleague's change comes after the form was read. The asset number and the owner are
  // theirs, the manufacturer and the rail are the user's, and the save has to keep both, even
  // within `extra_attributes`.
  stored = [{ ...read, asset_number: 'A-2', extra_attributes: { rail: '1', owner: 'Wang' } }]
  await form.submit()
  expect(stored[0]).toMatchObject({
    manufacturer: 'M-2',
    asset_number: 'A-2',
    extra_attributes: { rail: '2', owner: 'Wang' },
  })
})

it('keeps nobody from a change because a number came as text, and changes that without a question', async () => {
  api.getCustomFieldOptions.mockResolvedValue([{ field_code: 'span', label: 'Span', field_type: 'number' }])
  stored = [{ ...crane, equipment_id: 'E-6', extra_attributes: { span: '12-15' } }]
  // Opens the form afresh each time, so a step starts from what the one before has stored.
  const change = async (work: (form: EquipmentFormState) => void) => {
    const form = await open('E-6')
    work(form)
    await form.submit()
    close()
    return stored[0]!.extra_attributes
  }
  const span = (value: string) => (form: EquipmentFormState) => form.hold(form.fields.value[0]!, value)
  expect(await change((form) => (form.form.value.asset_number = 'A-6'))).toEqual({ span: '12-15' })
  expect(stored[0]!.asset_number).toBe('A-6')
  // A mere tap into the field takes the blanks of an import.
  stored[0]!.extra_attributes = { span: '12-15 ' }
  // "12-15" is no number, yet it passes, as it differs from the stored text only by the blank at
  // its end. "12-16" is a real change to something that is no number: it is refused and the stored
  // value stays.
  expect(await change(span('12-15'))).toEqual({ span: '12-15' })
  expect(await change(span('12-16'))).toEqual({ span: '12-15' })
  expect(told()).toBe('Enter a valid number: Span')
  expect(await change(span('13'))).toEqual({ span: 13 })
})

it('asks before it replaces what a colleague has written while the app was closed', async () => {
  stored = [{ ...crane, equipment_id: 'E-9', extra_attributes: { rail: '1', owner: 'Li' } }]
  const first = await open('E-9')
  first.hold(first.fields.value[0]!, '2')
  // Gives Vue's watchers a turn before the screen closes, as the entry has to be kept for the next
  // opening.
  await nextTick()
  close()
  stored[0]!.extra_attributes = { rail: '3', owner: 'Wang' }

  const form = await open('E-9')
  // The rail comes from the kept entry, the owner from the server as nobody changed it here, and
  // the attachment field without a value holds an empty list.
  expect(form.fields.value.map(form.held)).toEqual(['2', 'Wang', []])
  // Not awaited yet: the save stands still until the question is answered, and the answer comes
  // from this test. Declining leaves the colleague's values in place.
  const saving = form.submit()
  await vi.waitFor(() => expect(openQuestion.value?.message).toContain('rail: 3'))
  await openQuestion.value!.answer(false)
  await saving
  expect(stored[0]!.extra_attributes).toEqual({ rail: '3', owner: 'Wang' })
})

it("calls the company's own fields by their labels when the server refuses them", async () => {
  api.getCustomFieldOptions.mockResolvedValue([
    { field_code: 'rail', label: 'Rail type', field_type: 'text' },
  ])
  // The refusal names the field by its path in the body; the user should read its label instead of
  // the code `rail`.
  const detail = [{ loc: ['body', 'extra_attributes', 'rail'], msg: 'unknown' }]
  api.createEquipment.mockRejectedValue(refusal(422, { detail }))
  const form = await open()
  Object.assign(form.form.value, crane)
  await form.submit()
  expect(told()).toBe('Rail type: unknown')
})

it('keeps a photo that has not arrived when the app is closed, and sends it with the form', async () => {
  stored = [{ ...crane, equipment_id: 'E-8' }]
  const first = await open('E-8')
  first.hold(first.fields.value[2]!, ['local://1/plate.jpg'])
  await nextTick()
  close()

  const form = await open('E-8')
  expect(form.isChanged.value).toBe(true)
  // The first upload fails and later ones succeed. The first submit therefore stores nothing and
  // tells how many photos are left; the second sends the photo and then the form. As the equipment
  // had no picture, this photo becomes it.
  api.uploadImage.mockRejectedValueOnce(noAnswer).mockResolvedValue('http://server/plate.jpg')
  await form.submit()
  expect([told(), stored[0]!.image_url]).toEqual(['Photos not sent: 1 · offline', undefined])
  await form.submit()
  expect(stored[0]).toMatchObject({
    image_url: 'http://server/plate.jpg',
    extra_attributes: { plate: ['http://server/plate.jpg'] },
  })
})

it('leaves the picture and the photos as they came when something else is changed, or a photo added', async () => {
  const record = {
    ...crane,
    equipment_id: 'E-7',
    image_url: '/office.jpg',
    extra_attributes: { plate: [{ url: '/a.jpg', name: 'Front' }, '/b.jpg'] },
  }
  stored = [structuredClone(record)]
  const form = await open('E-7')
  form.form.value.asset_number = 'A-7'
  await form.submit()
  expect(stored[0]).toMatchObject({ ...record, asset_number: 'A-7' })
  close()

  const again = await open('E-7')
  const plate = again.fields.value[2]!
  // `picturesOf` reduces the entries to addresses, so the name "Front" is not in what is held
  // here. It has to come back from the record, as the expected list shows, with only the new photo
  // added as a plain address. `/office.jpg` stays because it was no photo of this field.
  again.hold(plate, [...picturesOf(again.held(plate)), 'http://server/new.jpg'])
  await again.submit()
  expect(stored[0]).toMatchObject({
    image_url: '/office.jpg',
    extra_attributes: { plate: [...record.extra_attributes.plate, 'http://server/new.jpg'] },
  })
})
