/** SOP documents, the articles beside them, and the PDF files that both lead to. */
import { Hono } from 'hono'
import { articles, library, pdfTexts, sops } from '../data/documents'
import { find, need, notFound, type Env } from '../http'
import { createPdf } from '../pdf'

/**
 * A document without a list of equipment types or order types fits all of them. The file route
 * below finds its text by name, while the library route goes through an entry that names a text
 * and may ask for a right.
 */
export const documents = () =>
  new Hono<Env>()
    .get('/sop-links/match', (ask) => {
      need(ask, 'sop:link:view')
      const { equipment_id, work_order_type } = ask.req.query()
      const equipment = ask.var.company.equipment.find((one) => one.equipment_id === equipment_id)
      // Unknown equipment becomes the text "undefined", so it gets just the documents that aren't
      // tied to an equipment type.
      const type = String(equipment?.equipment_type_id)
      return ask.json({
        items: sops.filter(
          (one) =>
            (!one.equipment_types || one.equipment_types.includes(type)) &&
            (!one.order_types || !work_order_type || one.order_types.includes(work_order_type)),
        ),
      })
    })
    .get('/knowledge/:id', (ask) => ask.json(find(articles, 'knowledge_id', ask.req.param('id'), '知识文章')))
    .get('/documents/:file', (ask) => {
      const name = ask.req.param('file').replace(/\.pdf$/, '')
      // Object.hasOwn keeps inherited names such as "constructor" from passing as documents.
      if (!Object.hasOwn(pdfTexts, name)) throw notFound('文档')
      return ask.body(createPdf(pdfTexts[name]!), 200, { 'Content-Type': 'application/pdf' })
    })

export const documentLibrary = () =>
  new Hono<Env>().get('/documents/:id/download', (ask) => {
    const id = ask.req.param('id')
    if (!Object.hasOwn(library, id)) throw notFound('文档')
    const { text, right } = library[id]!
    // The right depends on the entry, so it can be checked only after the id is known to exist. An
    // entry without one asks for nothing here.
    if (right) need(ask, right)
    return ask.body(createPdf(pdfTexts[text]!), 200, { 'Content-Type': 'application/pdf' })
  })
