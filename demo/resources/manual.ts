/** The operation manual: one folder of markdown files for each language. */
import { Hono } from 'hono'
import { readdir, readFile } from 'node:fs/promises'
import { notFound } from '../http'
import { pictures } from '../pictures'

const folder = new URL('../manual/', import.meta.url)

export const manual = () =>
  new Hono()
    .get('/:language{zh|en|ja}/images/:name', (ask) => {
      const name = ask.req.param('name')
      // Object.hasOwn accepts only keys of the table itself. A plain lookup would also find
      // inherited names such as "toString".
      if (!Object.hasOwn(pictures, name)) throw notFound('图片')
      return ask.body(pictures[name]!, 200, { 'Content-Type': 'image/svg+xml' })
    })
    .get('/:language{zh|en|ja}/:file', async (ask) => {
      const { language, file } = ask.req.param()
      const chapters = await readdir(new URL(`${language}/`, folder))
      // Only a name equal to an entry of the language's folder is read. A name with "../" in it
      // equals none.
      if (!chapters.includes(file)) throw notFound('章节')
      // Unencoded, a "?" or "#" in a file name would end the path of the URL early.
      const text = await readFile(new URL(`${language}/${encodeURIComponent(file)}`, folder), 'utf8')
      return ask.body(text, 200, { 'Content-Type': 'text/markdown; charset=utf-8' })
    })
