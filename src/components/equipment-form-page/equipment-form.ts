/** The form of an equipment, new or known: what it holds, what is still wrong with it, and saving it. */
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { known } from '@/composables/reading/known'
import { useLoad } from '@/composables/reading/load'
import { changesIn, merging } from '@/composables/writing/changes'
import { useDraft } from '@/composables/writing/drafts'
import { failureWords } from '@/composables/writing/failure-words'
import { newTried, useSureWrite } from '@/composables/writing/sure-write'
import type { Page } from '@/platform/screens/pages'
import { system } from '@/platform/device/system'
import { toast } from '@/platform/messages/toast'
import type { CustomField } from '@/records/custom-fields'
import type { Equipment } from '@/types'
import { getCustomFieldOptions, getEquipment, updateEquipment } from '@/utils/api'
import { statusOf } from '@/utils/server/failure'
import { readViewMode } from '@/utils/navigation/equipment-screen'
import { getCurrentLocale, translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { findStructureTemplateId } from '@/utils/text/options'
import { requirePermission } from '@/utils/permissions'
import { isRecord, readList } from '@/utils/server/replies'
import { soon } from '@/utils/within'
import { useCodeCheck } from './code-check'
import {
  equipmentImage,
  extraAttributes,
  fieldLabel,
  formFields,
  isEmpty,
  isWrongNumber,
  naming,
  sentValue,
  valueOf,
  type FormField,
  type Values,
} from './custom-values'
import { useLists, useTypeLists } from './lists'
import { usePictures } from './pictures'
import { emptyForm, formOf, isComponent, writeBody } from './record'
import { useCreate, useLeaving, type TriedCreate } from './saving'

/** Null: the user may not see them. */
async function fetchFields(): Promise<FormField[] | null> {
  try {
    return formFields(readList<CustomField | null>(await getCustomFieldOptions('equipment')))
  } catch (error) {
    if (statusOf(error) === 403) return null
    const message = '[EquipmentFormPage] load custom field definitions failed:'
    writeLog('warn', 'components/equipment-form-page', message, error)
    throw error
  }
}

/** What can be changed in every equipment, and the keys of its labels. */
const labels = {
  name: 'name',
  category_id: 'category',
  type: 'type',
  model: 'model',
  status: 'status',
  manufacturer: 'manufacturer',
  asset_number: 'assetNumber',
  customer_id: 'customer',
  location_id: 'location',
  department_id: 'department',
  install_date: 'installDate',
  warranty_end: 'warrantyEnd',
  remarks: 'remarks',
}

const attributesOf = (record?: Equipment): Values =>
  isRecord(record?.extra_attributes) ? record.extra_attributes : {}

export interface FormOptions {
  /** Without one it is a new equipment. */
  id?: string
  returnTo?: string
}

export function useEquipmentForm(page: Page, { id, returnTo }: FormOptions) {
  const isNew = id === undefined
  const locale = getCurrentLocale()
  const form = reactive(emptyForm())
  const values = reactive<Values>({})
  const lists = useLists()
  const { types, models } = useTypeLists(() => form.type)
  const code = useCodeCheck(form, page)
  const pictures = usePictures()
  const definitions = known('fields of equipment', fetchFields)
  const fields = computed(() => definitions.value.value ?? [])
  const record = useLoad(() => getEquipment(id!))
  const loaded = computed(() => record.value.value)

  const lacksPictures = computed(() =>
    fields.value.some(({ field_code }) => pictures.unsent[field_code]?.length),
  )
  const held = (field: FormField) => valueOf(field, values, isNew)
  /** Its components are chosen by the brand: one without a brand can get it once. */
  const isLocked = ({ field_code }: FormField) =>
    !isNew && field_code === 'brand_type' && !isEmpty(attributesOf(loaded.value)[field_code])
  /** Nobody has to name a brand to change something else. */
  const isNeeded = ({ required, field_code }: FormField) =>
    Boolean(required) && (isNew || field_code !== 'brand_type')

  // --- Loading

  const state = ref<'loading' | 'failed' | 'ready'>('loading')
  const failure = shallowRef<unknown>()
  const untouched = ref('')
  const content = () => JSON.stringify([form, values])

  async function load(): Promise<void> {
    state.value = 'loading'
    // Always read afresh: an update empties what a field holds that nobody here has heard of.
    const definitionsRead = definitions.read()
    const [hasLists, found] = await Promise.all([
      lists.ensure(),
      isNew ? null : record.load(),
      isNew && definitions.value.value !== undefined ? null : definitionsRead,
    ])
    if (found) {
      Object.assign(form, formOf(found, locale))
      Object.assign(values, attributesOf(found))
      if (form.type) void Promise.all([types.ensure(), models.ensure()])
    }
    failure.value = record.error.value
    state.value = hasLists && (isNew || found) ? 'ready' : 'failed'
    untouched.value = content()
    if (state.value === 'ready') await draft.open(id ?? 'new')
  }

  onScopeDispose(
    system.onNetwork((online) => {
      if (online && state.value === 'failed') void load()
    }),
  )

  // --- What is wrong with it

  /** What keeps the form from being saved, '' when nothing does. */
  const problem = computed(() => {
    if (!form.name.trim()) return t('equipmentForm.nameRequired')
    if (!isComponent(loaded.value) && !form.category_id) return t('equipmentForm.categoryRequired')
    if (code.status.value === 'dup') return t('equipmentForm.codeDuplicated')
    const missing = fields.value.filter((field) => isNeeded(field) && isEmpty(held(field)))
    if (missing.length) return naming(t('equipmentForm.extraRequired'), missing)
    const wrong = fields.value.filter((field) => isWrongNumber(field, held(field)))
    if (wrong.length) return naming(t('equipmentForm.numberInvalid'), wrong)
    if (pictures.sending.value) return t('equipmentForm.uploading')
    return lacksPictures.value ? t('equipmentForm.uploadFailed') : ''
  })

  // --- Saving

  /** `source` holds the company's own fields, and `before` what the record has. */
  function bodyOf(source = form, before = loaded.value, own: (field: FormField) => unknown = held) {
    const image = String(before?.image_url ?? '')
    const extras = {
      // What nobody knows the meaning of goes back as it came: all of it, or what an older list of fields lacks.
      extra_attributes: definitions.value.value
        ? extraAttributes(fields.value, own, definitions.failed.value ? attributesOf(before) : {})
        : before?.extra_attributes,
      image_url: equipmentImage(fields.value, own, image, attributesOf(before)),
    }
    return writeBody(source, extras, locale, before)
  }

  /** What its user has changed since the record was read. */
  function changes(): { form: Values; values: Values } {
    const [before, had] = JSON.parse(untouched.value || '[{},{}]') as [Values, Values]
    return { form: changesIn(form, before), values: changesIn(values, had) }
  }
  /** Numbers as they are sent: "2.50" is no other than 2.5. */
  const written = (all: Values): Values =>
    Object.fromEntries(
      fields.value
        .filter(({ field_code }) => all[field_code] !== undefined)
        .map((field) => [field.field_code, sentValue(field, all[field.field_code])]),
    )
  /** What the form held when it was sent. */
  const sent: string[] = []
  /**
   * An update replaces the whole record: what a colleague has changed in it meanwhile goes back as it is now. Null when
   * it isn't to be sent.
   */
  async function updateBody() {
    const now = await soon(getEquipment(id!))
    if (!now) return bodyOf()
    const states = [untouched.value, ...sent].map((text) => JSON.parse(text) as [typeof form, Values])
    const { fields: merge, mayReplace } = merging()
    const basic = merge(
      formOf(now, locale),
      form,
      states.map(([one]) => one),
      Object.fromEntries(Object.entries(labels).map(([field, key]) => [field, t(`equipmentForm.${key}`)])),
    )
    const attributes = merge(
      written(attributesOf(now)),
      written(values),
      states.map(([, one]) => written(one)),
      Object.fromEntries(fields.value.map((field) => [field.field_code, fieldLabel(field)])),
    )
    if (!(await mayReplace())) return null
    sent.push(content())
    const own = changes()
    const all = { ...attributesOf(now), ...own.values, ...attributes }
    return bodyOf({ ...formOf(now, locale), ...own.form, ...basic }, now, (field) =>
      valueOf(field, all, false),
    )
  }

  const { busy, run } = useBusy()
  const isSaved = ref(false)
  const tried = newTried<TriedCreate>()
  const create = useCreate(tried)
  const sureUpdate = useSureWrite<unknown>()
  const leaving = useLeaving(page, readViewMode(returnTo))

  /** Whether the record holds by now what was wanted. */
  async function isUpdated(wanted: string): Promise<true | undefined> {
    const current: Equipment = await getEquipment(id!)
    const now = attributesOf(current)
    const body = bodyOf(formOf(current, locale), current, (field) => valueOf(field, now, false))
    return JSON.stringify(body) === wanted || undefined
  }

  const isUnsaved = computed(() => state.value === 'ready' && !isSaved.value && content() !== untouched.value)
  const draft = useDraft({
    type: 'equipment',
    tried,
    read: () => ({ ...changes(), unsent: pictures.unsent }),
    show(kept) {
      Object.assign(pictures.unsent, kept.unsent)
      Object.assign(form, kept.form)
      Object.assign(values, kept.values)
    },
    isStarted: () => isUnsaved.value || (!isSaved.value && lacksPictures.value),
  })

  async function save(): Promise<boolean> {
    const say = failureWords()
    const body = isNew ? bodyOf() : await updateBody()
    if (!body) return false
    try {
      if (isNew) {
        const saved = await create(body)
        isSaved.value = true
        void draft.drop()
        if (saved.former) void leaving.foundFormer(saved.equipment)
        else void leaving.created({ ...body, ...saved.equipment } as Equipment)
      } else {
        const text = JSON.stringify(body)
        await sureUpdate(
          text,
          () => updateEquipment(id, body),
          () => isUpdated(text),
        )
        isSaved.value = true
        void draft.drop()
        void leaving.updated()
      }
      return true
    } catch (error) {
      if (isNew && statusOf(error) === 409 && body.equipment_id) code.status.value = 'dup'
      toast(say(error, t('equipmentForm.saveFailed')))
      return false
    }
  }

  const mayNot = isNew ? 'equipment.noCreatePermission' : 'equipment.noUpdatePermission'

  return {
    isNew,
    form,
    lists,
    types,
    models,
    code,
    pictures,
    definitions,
    fields,
    record: loaded,
    held,
    isLocked,
    isNeeded,
    hold: (field: FormField, value: unknown) => (values[field.field_code] = value),
    chooseCategory(category: string) {
      form.category_id = category
      form.structure_template_id = findStructureTemplateId(category, lists.categories.options.value)
    },
    state,
    failure,
    load,
    problem,
    busy,
    /** With the photos that haven't arrived. */
    isUnsaved: computed(() => isUnsaved.value || (!isSaved.value && lacksPictures.value)),
    discard: () => void draft.drop(),
    /** The button stays busy until the screen has left: nobody creates it twice. */
    submit: () =>
      run(
        async () => {
          if (!requirePermission(isNew ? 'equipment:create' : 'equipment:update', mayNot)) return false
          if (problem.value) toast(problem.value)
          return problem.value ? false : draft.send(save, isNew)
        },
        { hold: Boolean },
      ),
  }
}

export type EquipmentFormState = ReturnType<typeof useEquipmentForm>
