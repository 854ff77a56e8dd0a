// @vitest-environment node
import { expect, test } from 'vitest'
import { useDemo, type Json } from './test-session'

const { call, get, request } = useDemo()

/**
 * Has no equipment_id, so the server must give one unless a test adds it.
 */
const crane = {
  name: 'Crane 7',
  name_i18n: { en: 'Crane 7' },
  status: 'RUNNING',
  is_component: 0,
  category_id: 'CAT-BRIDGE-SINGLE',
  extra_attributes: { brand_type: 'HG', responsible: '张强' },
}

test('adds equipment once, and an update empties what it leaves out but no inactive field', async () => {
  const sent = {
    ...crane,
    equipment_id: 'QD-7',
    install_date: '2026-01-02',
    remarks: ' 5 t ',
    customer_id: 'CUS-2',
  }
  // Names change on the way: install_date comes back as installation_date and remarks as
  // specification, with its spaces kept. The customer's name and the template weren't sent at all.
  expect(await call('POST', '/equipment', sent)).toMatchObject({
    status: 201,
    body: {
      equipment_id: 'QD-7',
      installation_date: '2026-01-02',
      specification: ' 5 t ',
      customer_name: '钱江重工',
      structure_template_id: 'TPL-QD',
    },
  })
  // The same id again is a conflict, an empty category is refused as invalid, and a body without
  // an id gets one.
  expect((await call('POST', '/equipment', sent)).status).toBe(409)
  expect((await call('POST', '/equipment', { ...crane, category_id: '' })).status).toBe(422)
  expect((await call('POST', '/equipment', crane)).body.equipment_id).toMatch(/^EQ-\d{4}$/)

  // The body leaves out install_date and customer_id, and both end as null. It doesn't send
  // old_code either, but that one stays.
  await call('PUT', '/equipment/EQ-0001', { ...crane, extra_attributes: { responsible: '王芳' } })
  expect(await get('/equipment/EQ-0001')).toMatchObject({
    installation_date: null,
    customer_id: null,
    extra_attributes: { responsible: '王芳', old_code: 'A-17' },
  })
})

test('generates the components that are asked for, and none twice', async () => {
  const { equipment_id: id } = (await call('POST', '/equipment', crane)).body
  // The type is the model without its last three characters: HG-HOIST-10 gives HG-HOIST.
  const row = (kind: string, model: string) => ({
    code: `${id}-${kind}-01`,
    type: model.slice(0, -3),
    model,
    status: 'RUNNING',
    asset_number: null,
  })
  const rows = [row('HOIST', 'HG-HOIST-10'), row('限位开关（上升）', 'TY-LIMIT-2-10')]
  const generate = (overrides: Json[]) =>
    call('POST', `/equipment/${id}/generate-components`, {
      mode: 'create_missing',
      overrides,
      only_codes: overrides.map((one) => one.code),
    })
  // The status has to be the code, not the Chinese word. Both refusals stand before the first
  // success: that two are created afterwards shows that the refused calls left nothing behind.
  expect((await generate([{ ...rows[0]!, status: '运行' }])).status).toBe(422)
  expect((await generate([])).status).toBe(422)
  expect((await generate(rows)).body).toEqual({ created: 2, skipped: 0 })
  expect((await generate(rows)).body).toEqual({ created: 0, skipped: 2 })
  const { items } = await get(`/equipment?parent_equipment_id=${id}`)
  // Sorted, so that the test doesn't depend on the order of the list.
  expect(items.map((one: Json) => one.component_kind).toSorted()).toEqual(['HOIST', '限位开关（上升）'])
})

test('lists roots alone when asked to, and counts at each place what stands there itself', async () => {
  const port = 'TENANT-PORT'
  const count = async (query: string) => (await get(`/equipment?include_children=true&${query}`, port)).total
  const roots = await count('include_components=false')
  expect(roots).toBeGreaterThan(300)
  expect(await count('include_components=true')).toBeGreaterThan(roots)

  const flat = (nodes: Json[]): Json[] => nodes.flatMap((one) => [one, ...flat(one.children)])
  const tree = await get('/locations/tree?include_components=false', port)
  const sum = flat(tree as Json[]).reduce((all, one) => all + one.equipment_count, 0)
  // If a place also counted what stands in the places below it, equipment deep in the tree would
  // be added once per level and the sum would exceed the roots.
  expect(sum).toBe(roots)

  const { features } = await get('/gis/equipments/map?include_components=false', port)
  expect(features).toHaveLength(roots)
  // A feature without geometry gives undefined, and at least one such is expected.
  const places = features.map((one: Json) => one.geometry?.coordinates.join())
  expect(places).toContain(undefined)
  // Many pieces share a point: with 310 roots there must be fewer than 260 different places, where
  // undefined counts as one.
  expect(new Set(places).size).toBeLessThan(roots - 50)

  const plan = await get('/locations/YARD-06/floor-plan', port)
  expect(plan.equipments.some((one: Json) => one.has_position)).toBe(true)
  expect((await request(plan.floor_plan.image_url)).status).toBe(200)
})
