/** The lists from which an equipment record is filled in. */
import { Hono } from 'hono'
import { customFields } from '../data/equipment-fields'
import { categoryTree, models, templates, types } from '../data/equipment-types'
import { kinds, type Kind } from '../data/kinds'
import { languageMap } from '../data/names'
import { notFound, type Env } from '../http'

/**
 * The Set keeps each maker once, in the order of first appearance. The MF numbers below are made
 * from that order, so reordering the kinds gives a maker another id.
 */
const makers = [...new Set(Object.values(kinds).map((one: Kind) => one.maker))]

export const equipmentOptions = () =>
  new Hono<Env>()
    .get('/equipment-categories/options', (ask) => ask.json({ items: categoryTree }))
    .get('/equipment-structure-templates/:id/leaves', (ask) => {
      const id = ask.req.param('id')
      // Checks for an own key, so that an unknown id, or an inherited name such as "constructor",
      // ends as not found before the template is read.
      if (!Object.hasOwn(templates, id)) throw notFound('机构模板')
      return ask.json({ leaves: templates[id]!.leaves.map(([code, count]) => ({ code, count })) })
    })
    .get('/equipment-types', (ask) => {
      // Without is_active both active and inactive types pass. The text "true" selects the active
      // ones, and other text selects the inactive ones.
      const { is_active, exclude_category } = ask.req.query()
      // The list of names is taken out of each row and replaced by the first name and a map by
      // language.
      return ask.json({
        items: types
          .filter((one) => !is_active || one.is_active === (is_active === 'true'))
          .filter((one) => one.category !== exclude_category)
          .map(({ names, ...one }) => ({ ...one, name: names[0], name_i18n: languageMap(names) })),
      })
    })
    .get('/equipment-models/options', (ask) => {
      const { type_id } = ask.req.query()
      // Without type_id all models are listed. The code is repeated as id beside the model's own
      // fields.
      return ask.json({
        items: models
          .filter((one) => !type_id || one.type_id === type_id)
          .map((one) => ({ ...one, id: one.code })),
      })
    })
    .get('/manufacturer-dict/options', (ask) =>
      ask.json({ items: makers.map((name, index) => ({ manufacturer_id: `MF-${index + 1}`, name })) }),
    )
    .get('/custom-fields/options', (ask) =>
      ask.json({ items: ask.req.query('scope') === 'equipment' ? customFields : [] }),
    )
