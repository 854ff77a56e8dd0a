/** Writes a new equipment, or changes one. */
import { computed } from 'vue'
import { known } from '@/composables/reading/known'
import { useLoad } from '@/composables/reading/load'
import { useFormPhotos } from '@/composables/writing/form-photos'
import { useRecordForm } from '@/composables/writing/record-form'
import { toast } from '@/platform/messages/toast'
import type { Page } from '@/platform/screens/pages'
import type { CustomField } from '@/records/custom-fields'
import type { Equipment } from '@/types'
import {
  createEquipment,
  getCustomFieldOptions,
  getEquipment,
  getEquipments,
  updateEquipment,
  uploadImage,
} from '@/utils/api'
import { statusOf } from '@/utils/server/failure'
import { firstText } from '@/utils/server/replies'
import { resolveFileUrl } from '@/utils/session/server-address'
import { readViewMode } from '@/utils/navigation/equipment-screen'
import { getCurrentLocale, translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { useCodeCheck } from './code-check'
import {
  equipmentImage,
  extraAttributes,
  fieldLabel,
  formFields,
  isChosen,
  isEmpty,
  isWrongNumber,
  naming,
  picturesOf,
  sentValue,
  valueOf,
  withPhotos,
  type FormField,
} from './custom-values'
import { useLeaving } from './leaving'
import {
  attributesOf,
  emptyForm,
  formOf,
  isComponent,
  ownField,
  writeBody,
  type EquipmentForm,
} from './record'

const t = (key: string) => translate(`equipmentForm.${key}`)

/** Null: the user may not see them. */
async function fetchFields(): Promise<FormField[] | null> {
  // Only a 403 becomes null, which the form treats as having no fields of its own. Other failures
  // are logged and thrown on, so that the definitions count as failed and not as empty.
  try {
    return formFields(await getCustomFieldOptions<CustomField | null>('equipment'))
  } catch (error) {
    if (statusOf(error) === 403) return null
    const message = '[EquipmentFormPage] load custom field definitions failed:'
    writeLog('warn', 'components/equipment-form-page', message, error)
    throw error
  }
}

/** `editing`: its id, '' for a new one. */
export function useWriting(page: Page, editing: string, returnTo?: string) {
  // Fixed for the life of the form: it stays true after a first save, which saved() below relies
  // on.
  const isNew = !editing
  const locale = getCurrentLocale()
  const definitions = known('fields of equipment', fetchFields)
  const fields = computed(() => definitions.value.value ?? [])
  const record = useLoad(() => getEquipment(editing))
  const leaving = useLeaving(page, readViewMode(returnTo))

  /** A new one begins with the defaults. */
  const valueIn = (form: EquipmentForm, field: FormField, ofNew = isNew) =>
    valueOf(field, form[ownField(field.field_code)], ofNew)
  // Starts from the whole form, then overrides the code with its trimmed text and each defined
  // field with the value to send. Fields without a definition stay as the form holds them.
  const bodyOf = (form: EquipmentForm, ofNew = isNew): EquipmentForm => ({
    ...form,
    equipment_id: form.equipment_id.trim(),
    ...Object.fromEntries(
      fields.value.map((field) => [
        ownField(field.field_code),
        sentValue(field, valueIn(form, field, ofNew)),
      ]),
    ),
  })

  /** Its components are chosen by the brand: one without a brand can get it once. */
  const isLocked = ({ field_code }: FormField) =>
    field_code === 'brand_type' && !isEmpty(attributesOf(record.value.value)[field_code])
  /** Nobody has to name a brand to change something else. */
  const isNeeded = ({ required, field_code }: FormField) =>
    Boolean(required) && (isNew || field_code !== 'brand_type')
  /** What came with the record, maybe from an import, keeps nobody from changing something else. */
  const isWrong = (form: EquipmentForm, field: FormField) => {
    // If "12x" came with the record and counts as a wrong number, it passes while it stays "12x"
    // or becomes " 12x ", but "13x" is reported.
    const value = valueIn(form, field)
    const had = attributesOf(record.value.value)[field.field_code]
    // Leaving the field takes the outer blanks.
    return isWrongNumber(field, value) && String(value).trim() !== String(had).trim()
  }

  /** What keeps it from being saved, '' when nothing does. */
  function problemOf(written: EquipmentForm): string {
    // Returns the first problem only, in this order: name, category, duplicate code, missing
    // fields, wrong numbers. It reads `code`, a const declared further down, so it mustn't run
    // before useWriting has got that far.
    if (!written.name.trim()) return t('nameRequired')
    if (!isComponent(record.value.value) && !written.category_id) return t('categoryRequired')
    if (code.status.value === 'dup') return t('codeDuplicated')
    const missing = fields.value.filter((field) => isNeeded(field) && isEmpty(valueIn(written, field)))
    if (missing.length) return naming(t('extraRequired'), missing)
    const wrong = fields.value.filter((field) => isWrong(written, field))
    return wrong.length ? naming(t('numberInvalid'), wrong) : ''
  }

  /** `before`: the record as it is now. An update replaces all of it. */
  function requestOf(body: EquipmentForm, before = record.value.value) {
    // `before` supplies what the form doesn't hold: the old attributes, the old picture and
    // whatever writeBody takes from the record. An outdated one would therefore write old values
    // back.
    const own = (field: FormField) => body[ownField(field.field_code)]
    const had = attributesOf(before)
    const extras = {
      // What nobody knows the meaning of goes back as it came: all of it, or what an older list of fields lacks.
      extra_attributes: definitions.value.value
        ? extraAttributes(fields.value, own, had, definitions.failed.value)
        : before?.extra_attributes,
      image_url: equipmentImage(fields.value, own, String(before?.image_url ?? ''), had),
    }
    return writeBody(body, extras, locale, before)
  }

  const writing = useRecordForm<EquipmentForm, Equipment, EquipmentForm>({
    draft: 'equipment',
    empty: emptyForm,
    // Wrapped so that only the form is passed on: a second argument from the caller would
    // otherwise land in `ofNew`.
    bodyOf: (form) => bodyOf(form),
    // Brings a record from the server into the shape of bodyOf, so that the two can be compared.
    // `ofNew` is false here, because defaults filled into a stored record would hide that its
    // fields are empty.
    said(equipment) {
      // Where none was entered, the server gives one. Later nobody can change it.
      const { equipment_id: _, ...others } = bodyOf(formOf(equipment, locale), false)
      return others
    },
    labels: () => ({
      name: { name: t('name'), isText: true },
      equipment_id: t('code'),
      category_id: t('category'),
      structure_template_id: { of: 'category_id' },
      type: t('type'),
      model: t('model'),
      status: t('status'),
      manufacturer: { name: t('manufacturer'), isText: true },
      asset_number: { name: t('assetNumber'), isText: true },
      customer_id: t('customer'),
      location_id: t('location'),
      department_id: t('department'),
      install_date: t('installDate'),
      warranty_end: t('warrantyEnd'),
      remarks: { name: t('remarks'), isText: true },
      ...Object.fromEntries(
        fields.value.map((field) => [
          ownField(field.field_code),
          { name: fieldLabel(field), isText: !isChosen(field) },
        ]),
      ),
    }),
    name: ({ name, equipment_id }) => name || equipment_id,
    // Photos are sent only once the form has no problem. Both sides give a text, and an empty one
    // means that saving may go on.
    ready: async (written) => problemOf(written) || photos.send(),
    problem: problemOf,
    server: {
      // Searches by the code if one was entered, otherwise by the name, among the 50 newest
      // matches.
      async newest({ equipment_id, name }) {
        const keyword = equipment_id || name
        const newest = { keyword, page: 1, page_size: 50, sort_by: 'created_at', order: 'desc' }
        return (await getEquipments(newest)).rows
      },
      idOf: ({ equipment_id }) => equipment_id,
      read: getEquipment,
      async create(body) {
        const { equipment_id } = body
        try {
          // An empty code becomes undefined, so that the server gives one instead of receiving a
          // blank.
          const request = { ...requestOf(body), equipment_id: equipment_id || undefined }
          const made = await createEquipment(request)
          // The code in the reply comes first, then its id. What was entered serves only when the
          // reply names neither.
          return firstText(made, ['equipment_id', 'id']) || equipment_id
        } catch (error) {
          // Marks the code as taken, so problemOf reports it from then on. Without an entered code
          // a 409 can't be about it and leaves the status alone. The error is thrown on in either
          // case, as the form still has to treat the save as failed.
          if (equipment_id && statusOf(error) === 409) code.status.value = 'dup'
          throw error
        }
      },
      // `now` is the record as it stands at this moment. It replaces the one read on opening, so
      // that attributes changed meanwhile aren't overwritten with older ones.
      update: async (id, body, now) => void (await updateEquipment(id, requestOf(body, now))),
    },
    failure: (isFirst) => [isFirst ? t('saveFailed') : translate('common.saveFailed')],
    saved({ id, body, isNew: isFirst }) {
      // The order matters. A form opened on an existing record is done after an update. For a new
      // one, an entered "A-2" that was saved under "A-1" means that an earlier try has arrived.
      // Otherwise, also when no code was entered, it counts as freshly created.
      if (!isNew && !isFirst) void leaving.updated()
      else if (body.equipment_id && body.equipment_id !== id) void leaving.foundFormer(id)
      else void leaving.created({ ...body, equipment_id: id })
      return true
    },
  })
  const { form } = writing
  const code = useCodeCheck(form, page)

  const held = (field: FormField) => valueIn(form.value, field)
  // Attachments go through withPhotos together with what the field holds already; other values
  // replace the old one directly.
  const hold = (field: FormField, value: unknown) =>
    (form.value[ownField(field.field_code)] =
      field.field_type === 'attachment' ? withPhotos(held(field), value) : value)
  const photoFields = () => fields.value.filter(({ field_type }) => field_type === 'attachment')
  const photos = useFormPhotos({
    photos: () => photoFields().flatMap((field) => picturesOf(held(field))),
    upload: async (file) => resolveFileUrl(await uploadImage(file, 'equipment-image')),
    // Swaps a local file for its uploaded address in the first attachment field that contains it,
    // keeping its position: a, file, c becomes a, address, c. If the photo was removed during the
    // upload, nothing changes.
    replace(file, address) {
      const field = photoFields().find((one) => picturesOf(held(one)).includes(file))
      const photo = (one: string) => (one === file ? address : one)
      if (field) hold(field, picturesOf(held(field)).map(photo))
    },
  })

  return {
    ...writing,
    isNew,
    code,
    sendingPhotos: photos.sending,
    // Sends the photos apart from saving, and shows a message only when send() returns one.
    async sendPhotos(): Promise<void> {
      const missing = await photos.send()
      if (missing) toast(missing)
    },
    definitions,
    fields,
    record,
    /** What the form holds of a field that the company added. */
    held,
    hold,
    isLocked,
    isNeeded,
    isWrong: (field: FormField) => isWrong(form.value, field),
    problem: computed(() => problemOf(form.value)),
    // Without a record there is no form to derive, so undefined is passed on for both.
    open: (equipment?: Equipment) => writing.open(editing, equipment && formOf(equipment, locale), equipment),
  }
}
