/*
 * Takes in uploaded files and serves pictures, a film, floor plans and archive PDFs. An upload
 * passes receiveFile, which checks it and reads its bytes; world.keep then stores it and returns
 * the address. The uploads route of media later finds it by name in world.files, so both parts
 * must be given the same world. The media routes ask for no right and know no company, which is
 * why archives are looked up across all companies.
 */
import { Hono } from 'hono'
import type { Context } from 'hono'
import { readFile } from 'node:fs/promises'
import { floorPlanPicture } from '../data/equipment-floor-plans'
import { archiveAddress } from '../data/site-facts'
import { createPdf } from '../pdf'
import { isPicture, pictures } from '../pictures'
import { notFound, Refusal, type Env } from '../http'
import type { StoredFile, World } from '../world'

/**
 * 20 MB is 20,971,520 bytes, and a file of exactly that size is still accepted.
 */
const largest = 20 * 1024 * 1024

/** The file of a multipart request with the fields beside it. */
export async function receiveFile(
  ask: Context,
): Promise<{ file: StoredFile; fields: Record<string, unknown> }> {
  // A body that can't be parsed is treated like one without a file, so the caller gets the 422
  // below instead of a server error.
  const { file, ...fields } = await ask.req.parseBody().catch(() => ({ file: undefined }))
  // A plain text field named "file" arrives as a string and is refused here, as is a file of zero
  // bytes.
  if (!(file instanceof File) || !file.size) throw new Refusal(422, 'upload.file_required', '没有收到文件')
  if (file.size > largest) throw new Refusal(413, 'upload.too_large', '文件超过 20 MB')
  // The bytes are copied out only after the size check, so a file that is too large isn't held a
  // second time.
  const bytes = new Uint8Array(await file.arrayBuffer())
  return { file: { name: file.name, type: file.type, bytes }, fields }
}

export const uploads = (world: World) =>
  new Hono<Env>().post('/:kind{image|equipment-image}', async (ask) => {
    const { file } = await receiveFile(ask)
    if (!isPicture(file.type)) throw new Refusal(422, 'upload.not_an_image', '只能上传图片')
    return ask.json({ url: world.keep(file), filename: file.name }, 201)
  })

/** Pictures, and links that people have copied, open by their address alone, without a session. */
export const media = (world: World) =>
  new Hono()
    .get('/equipment/:name', (ask) => {
      const name = ask.req.param('name')
      // Checks for an own key, so inherited names of the object don't pass as pictures.
      if (!Object.hasOwn(pictures, name)) throw notFound('图片')
      return ask.body(pictures[name]!, 200, { 'Content-Type': 'image/svg+xml' })
    })
    .get('/lessons/lifting.mp4', async (ask) => {
      const film = await readFile(new URL('../files/lifting.mp4', import.meta.url))
      // Browsers ask for parts of a film, some of them for nothing else.
      const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(ask.req.header('Range') ?? '') ?? []
      const headers = { 'Content-Type': 'video/mp4', 'Accept-Ranges': 'bytes' }
      // Without a range, or with a form that the pattern doesn't know, such as "bytes=-500", the
      // whole film is sent with status 200. The start is text here, so "0" is not mistaken for a
      // missing one.
      if (!from || Number(from) >= film.length) return ask.body(film, 200, headers)
      // The end of a range is included while subarray leaves its end out, hence the 1:
      // "bytes=0-99" takes 0 to 100 and yields 100 bytes. With no end given, the part runs to the
      // end of the film.
      const part = film.subarray(Number(from), to ? Number(to) + 1 : undefined)
      // The last position is worked out from the part's real length, because subarray stops at the
      // end of the film even when the browser asks for more.
      const range = `bytes ${from}-${Number(from) + part.length - 1}/${film.length}`
      return ask.body(part, 206, { ...headers, 'Content-Range': range })
    })
    .get('/floor-plans/:name', (ask) => {
      const picture = floorPlanPicture(ask.req.param('name'))
      if (!picture) throw notFound('平面图')
      return ask.body(picture, 200, { 'Content-Type': 'image/svg+xml' })
    })
    .get('/archives/:key/:name', (ask) => {
      const orders = [...world.companies.values()].flatMap((company) => company.orders)
      // The whole path is compared with the address made from the order's id, so key and name must
      // both fit. An order that isn't completed has no archive yet.
      const order = orders.find(
        (one) => one.completed_at && archiveAddress(one.work_order_id) === ask.req.path,
      )
      if (!order) throw notFound('文件')
      const title = `Inspection ${order.work_order_id}`
      // The PDF is written anew for each request from the order as it is now; nothing is stored.
      const file = createPdf({ title, lines: [`Completed ${order.completed_at}`] })
      return ask.body(file, 200, { 'Content-Type': 'application/pdf' })
    })
    .get('/uploads/:name', (ask) => {
      const name = ask.req.param('name')
      // Built-in pictures go first, so an upload stored under the same name would not be reached.
      if (Object.hasOwn(pictures, name))
        return ask.body(pictures[name]!, 200, { 'Content-Type': 'image/svg+xml' })
      const file = world.files.get(name)
      if (!file) throw notFound('文件')
      // Whatever isn't a picture is only ever saved: an uploaded page must not run beside the app.
      const headers: Record<string, string> = isPicture(file.type)
        ? { 'Content-Type': file.type }
        : { 'Content-Type': 'application/octet-stream', 'Content-Disposition': 'attachment' }
      return ask.body(file.bytes, 200, headers)
    })
