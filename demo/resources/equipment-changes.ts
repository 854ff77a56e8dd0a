/** Equipment that is added, changed, and completed with the components of its template. */
import { Hono } from 'hono'
import type { Equipment } from '@/types'
import { now } from '../data/clock'
import { customFields } from '../data/equipment-fields'
import {
  categoryOf,
  models,
  nameOfType,
  templateOf,
  templates,
  typeOfCategory,
} from '../data/equipment-types'
import { languageMap } from '../data/names'
import { customersOf } from '../data/signatures'
import { isRecord, need, readBody, Refusal, textOf, type Ask, type Body, type Env } from '../http'
import { equipmentOf } from './equipment'
import type { Company } from '../data/records'

const statuses = ['RUNNING', 'IDLE', 'MAINTENANCE', 'FAULT', 'STOPPED', 'RESERVED']

/**
 * An empty status becomes RUNNING. One that isn't in the list is refused with its own text in the
 * message, so the comparison is exact and "running" in small letters fails.
 */
function readStatus(value: unknown): string {
  const status = textOf(value) || 'RUNNING'
  if (!statuses.includes(status))
    throw new Refusal(422, 'equipment.invalid_status', `设备状态无效：${status}`)
  return status
}

/** Active fields are replaced as a whole. What older, inactive ones hold stays. */
function extraAttributes(before: unknown, sent: unknown): Body {
  // Keeps the old values whose code belongs to no active field, which covers inactive fields and
  // codes that customFields doesn't know at all.
  const kept = Object.entries(isRecord(before) ? before : {}).filter(
    ([code]) => !customFields.some((field) => field.is_active && field.field_code === code),
  )
  // What was sent is spread last and wins over a kept value of the same code. An active field
  // missing from it is gone, and if nothing usable was sent, just the kept values remain.
  return { ...Object.fromEntries(kept), ...(isRecord(sent) && sent) }
}

/** What the form holds. A field that it leaves out is emptied. */
function formFields(company: Company, body: Body, before?: Equipment): Partial<Equipment> {
  const name = textOf(body.name)
  if (!name) throw new Refusal(422, 'equipment.name_required', '请填写设备名称')
  // Empty text becomes null. The fields below that add "?? undefined" leave the property out of
  // the JSON instead of sending null.
  const text = (field: string) => textOf(body[field]) || null
  // The names of place, customer and department are taken from the company's own records and not
  // from the request, so id and name agree. An unknown id empties both.
  const place = company.places.find((one) => one.location_id === body.location_id)
  const customer = customersOf(company).find((one) => one.customer_id === body.customer_id)
  const department = company.departments.find((one) => one.department_id === body.department_id)
  return {
    name,
    name_i18n: isRecord(body.name_i18n) ? (body.name_i18n as Record<string, string>) : { 'zh-CN': name },
    status: readStatus(body.status),
    manufacturer: text('manufacturer'),
    asset_number: text('asset_number') ?? undefined,
    customer_id: customer?.customer_id ?? null,
    customer_name: customer?.name,
    location_id: place?.location_id,
    location_name: place?.name,
    department_id: department?.department_id ?? null,
    department_name: department?.name ?? null,
    installation_date: text('install_date'),
    warranty_end_date: text('warranty_end'),
    specification: body.remarks ? String(body.remarks) : null,
    image_url: text('image_url') ?? undefined,
    type: text('type'),
    model: text('model'),
    extra_attributes: extraAttributes(before?.extra_attributes, body.extra_attributes),
  }
}

/**
 * Copies the names of the category into the record and ties it to the category's structure
 * template, from which generate later builds components. An unknown category is refused, so
 * whoever spreads the result gets it complete.
 */
function categoryFields(id: unknown): Partial<Equipment> {
  const category = categoryOf(id)
  if (!category) throw new Refusal(422, 'equipment.category_required', '请选择装备分类')
  const { category_id, name, name_i18n } = category
  return {
    category_id,
    category_name: name,
    category_name_i18n: name_i18n,
    structure_template_id: templateOf(category_id),
  }
}

const nextId = ({ equipment }: Company) => {
  // The pattern is anchored at both ends, so a component such as EQ-0012-HOIST-01 or a code typed
  // by hand counts as 0 and doesn't disturb the numbering.
  const numbers = equipment.map((one) => Number(/^EQ-(\d+)$/.exec(one.equipment_id)?.[1] ?? 0))
  // With EQ-0012 as the highest number the next is 13, padded to EQ-0013. Gaps left by deleted
  // equipment are not filled.
  return `EQ-${String(Math.max(...numbers) + 1).padStart(4, '0')}`
}

const isTaken = ({ equipment }: Company, id: string) => equipment.some((one) => one.equipment_id === id)

/** "EQ-0001-HOIST-02" is the second hoist of EQ-0001. */
function kindOf(root: Equipment, code: string): string {
  // For root EQ-0001 the code EQ-0001-HOIST-02 loses its first 8 characters, and HOIST-02 yields
  // HOIST. A code of another root becomes empty text, matches nothing and is refused below, since
  // undefined is no leaf.
  const kind = /^(.+)-\d+$/.exec(
    code.startsWith(`${root.equipment_id}-`) ? code.slice(root.equipment_id.length + 1) : '',
  )?.[1]
  // The exclamation mark relies on generate, which refuses a root without a template before it
  // gets here.
  const { leaves } = templates[String(root.structure_template_id)]!
  if (!leaves.some(([leaf]) => leaf === kind)) {
    throw new Refusal(422, { message: `模板中没有子机构 ${code}` }, '子机构编码无效')
  }
  return kind!
}

/**
 * Builds one component without storing it, so that a refusal here changes nothing. Place,
 * customer, department, position and category are copied from the root at this moment; a later
 * change of the root through the PUT route doesn't reach its components.
 */
function component(root: Equipment, code: string, wanted: Body): Equipment {
  const kind = kindOf(root, code)
  const type = textOf(wanted.type)
  const names = nameOfType(type)
  // The model must belong to the wanted type; the same code under another type doesn't count.
  const model = models.find((one) => one.type_id === type && one.code === textOf(wanted.model))
  if (!names || !model) throw new Refusal(422, { message: `${code} 的类型或型号无效` }, '类型或型号无效')
  // For EQ-0001-HOIST-02 this is "-HOIST-02", which is appended to the root's name in each
  // language.
  const end = code.slice(root.equipment_id.length)
  const { location_id, location_name, customer_id, customer_name, department_id, department_name } = root
  const { gps_latitude, gps_longitude, equipment_type_id, category_id, category_name } = root
  return {
    equipment_id: code,
    qr_code: code,
    name: root.name + end,
    name_i18n: Object.fromEntries(
      Object.entries(root.name_i18n ?? {}).map(([language, name]) => [language, `${name}${end}`]),
    ),
    type,
    equipment_type_id,
    equipment_type_name: names[0],
    equipment_type_name_i18n: languageMap(names),
    category_id,
    category_name,
    model: model.code,
    status: readStatus(wanted.status),
    asset_number: textOf(wanted.asset_number) || undefined,
    location_id,
    location_name,
    customer_id,
    customer_name,
    department_id,
    department_name,
    gps_latitude,
    gps_longitude,
    is_component: true,
    parent_equipment_id: root.equipment_id,
    component_kind: kind,
    sort_order: wanted.sort_order,
    has_children: false,
    created_at: now(),
  }
}

/** Everything is made or nothing. */
function generate(ask: Ask, { mode, overrides, only_codes }: Body) {
  const { company } = ask.var
  const root = equipmentOf(ask)
  if (!root.structure_template_id) throw new Refusal(422, 'equipment.no_template', '该设备未绑定机构模板')
  if (mode !== 'create_missing' && mode !== 'create_all') {
    throw new Refusal(422, 'equipment.invalid_mode', '生成方式无效')
  }
  const codes = Array.isArray(only_codes) ? only_codes.map(textOf) : []
  // A request without codes is refused here, so neither mode falls back to the whole template.
  if (!codes.length) throw new Refusal(422, 'equipment.nothing_to_generate', '没有需要生成的子机构')
  const wishes = Array.isArray(overrides) ? overrides.filter(isRecord) : []
  const missing = codes.filter((code) => !isTaken(company, code))
  // Each component is built and checked before the push below. If the third of five codes is
  // invalid, the refusal leaves the company as it was. A code without an override gets an empty
  // wish, which fails for lack of a type and model.
  const created = missing.map((code) => component(root, code, wishes.find((one) => one.code === code) ?? {}))
  company.equipment.push(...created)
  // The flag is set only when something was added; a root whose codes were all taken keeps the
  // value it has.
  if (created.length) root.has_children = true
  // Three codes of which one exists already give created 2 and skipped 1.
  return { created: created.length, skipped: codes.length - created.length }
}

export const equipmentChanges = () =>
  new Hono<Env>()
    .post('/', async (ask) => {
      need(ask, 'equipment:create')
      const { company } = ask.var
      const body = await readBody(ask)
      // The body is read before the id is chosen. From here to the push nothing is awaited, so two
      // requests at the same time can't get the same number.
      const equipment_id = textOf(body.equipment_id) || nextId(company)
      if (isTaken(company, equipment_id)) throw new Refusal(409, 'equipment.code_exists', '设备编码已存在')
      // The order of the spreads matters: category and type come after the form, and the fixed
      // fields at the end can't be overwritten by either. A refusal from one of the helpers
      // happens before the push, so no half-filled record is stored.
      const created: Equipment = {
        equipment_id,
        qr_code: equipment_id,
        ...formFields(company, body),
        ...categoryFields(body.category_id),
        ...typeOfCategory(body.category_id),
        is_component: false,
        parent_equipment_id: null,
        has_children: false,
        created_at: now(),
      }
      company.equipment.push(created)
      return ask.json(created, 201)
    })
    .put('/:id', async (ask) => {
      need(ask, 'equipment:update')
      const equipment = equipmentOf(ask)
      const body = await readBody(ask)
      // Object.assign also copies properties whose value is undefined, and this is what clears a
      // field that the form left empty.
      Object.assign(equipment, formFields(ask.var.company, body, equipment))
      // A component keeps the category that it took from its root, so its form needn't send one.
      if (!equipment.is_component) Object.assign(equipment, categoryFields(body.category_id))
      return ask.json(equipment)
    })
    .post('/:id/generate-components', async (ask) => {
      need(ask, 'equipment:generate_components')
      return ask.json(generate(ask, await readBody(ask)))
    })
