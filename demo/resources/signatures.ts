/*
 * Serves the signing of service days. The days themselves are not stored here: serviceDays derives
 * them from the company's orders, and isSameDay pairs each with a record in company.signatures,
 * the list that the routes share. Reading routes turn a day's orders into cards and signatures
 * into records, while the POST route finds the served day, keeps the pictures and replaces or adds
 * the signature. A signature made earlier for the same day is merged, so a day signed in two steps
 * ends as one record.
 */
import { Hono } from 'hono'
import type { LocalizedText, WorkOrder } from '@/types'
import { now } from '../data/clock'
import { isSameDay, serviceDays } from '../data/signatures'
import { find, need, paged, readBody, Refusal, textOf, type Ask, type Env } from '../http'
import type { World } from '../world'
import { checklistView } from './checklists'
import type { ServiceDay, Signature } from '../data/records'

/**
 * A missing locale, a missing table of names and an empty translation all end in the plain name,
 * because || falls through on each.
 */
const nameIn = (locale: string | undefined, names: unknown, name: unknown) =>
  (names as LocalizedText | undefined)?.[locale ?? ''] || textOf(name)

/** A single order, or the finished orders of one group. */
function cardOf(ask: Ask, orders: WorkOrder[]) {
  const { locale } = ask.req.query()
  // The cast promises at least one order. It holds because cardsOf takes its ids from the same
  // orders it then filters, so no id is left without an order.
  const [first] = orders as [WorkOrder]
  const group = first.hierarchy_group_id
  return {
    card_id: group ?? first.work_order_id,
    title: first.title,
    equipment_name: nameIn(locale, first.equipment_name_i18n, first.equipment_name),
    is_group: Boolean(group),
    is_paid: first.type === '故障维修',
    work_order_count: orders.length,
    hierarchy_group_id: group ?? null,
    work_order_ids: orders.map((one) => one.work_order_id),
    primary_work_order_id: first.work_order_id,
    abnormal_items: orders.flatMap((order) =>
      checklistView(ask, order)
        .filter((item) => item.verdict === 'wear' || item.verdict === 'replace')
        .map((item) => ({
          equipment_name: nameIn(locale, order.equipment_name_i18n, order.equipment_name),
          category_name: nameIn(locale, item.category_name_i18n, item.category_name),
          item_title: nameIn(locale, item.title_i18n, item.title),
          verdict: item.verdict,
        })),
    ),
  }
}

/**
 * Orders of one group share a card and an order without a group gets its own: two orders of group
 * G and one loose order make two cards. The Set keeps insertion order, so cards follow the first
 * order of each group.
 */
function cardsOf(ask: Ask, day: ServiceDay) {
  // A day that matches no service day gives an empty list of orders, and so no cards instead of a
  // refusal.
  const orders = serviceDays(ask.var.company).find((one) => isSameDay(one, day))?.orders ?? []
  const ids = new Set(orders.map((one) => one.hierarchy_group_id ?? one.work_order_id))
  return [...ids].map((id) =>
    cardOf(
      ask,
      orders.filter((one) => (one.hierarchy_group_id ?? one.work_order_id) === id),
    ),
  )
}

/** Technicians see their own days. */
const isVisible = (ask: Ask, { technician_id }: ServiceDay) =>
  technician_id === ask.var.person.user_id || ask.var.person.permissions.includes('workorder:create')

const visible = (ask: Ask) => ask.var.company.signatures.filter((one) => isVisible(ask, one))

/**
 * The flag is derived from the stored path on every answer, so null or an empty path reads as
 * false.
 */
const recordOf = (signature: Signature) => ({
  ...signature,
  has_technician_signature: Boolean(signature.technician_signature_image_path),
})

export function serviceSignatures(world: World) {
  /** Keeps the picture; answers its path below the folder of uploads. */
  const keep = (picture: unknown) => {
    // No picture is no error here: null lets one party sign without the other. The POST route
    // checks that at least one of the two has signed.
    if (!textOf(picture)) return null
    // Only a PNG data URL with at least one base64 character matches. Another image type, or the
    // bare prefix, leaves data undefined and is refused below.
    const data = /^data:image\/png;base64,(?<bytes>[\w+/=]+)$/.exec(textOf(picture))?.groups?.bytes
    if (!data) throw new Refusal(422, 'signature.invalid_image', '签名图片无法识别')
    const bytes = Uint8Array.from(Buffer.from(data, 'base64'))
    // Only the last segment of the kept path is stored in the signature, so whoever shows the
    // picture has to put the folder in front again.
    return world.keep({ name: 'signature.png', type: 'image/png', bytes }).split('/').at(-1)!
  }

  return new Hono<Env>()
    .use(async (ask, next) => {
      // Registered before the routes, so each of them runs only after this permission check.
      need(ask, 'service_signature:sign')
      await next()
    })
    .get('/pending', (ask) => {
      // A day counts as signed once the customer has signed. With the technician's signature alone
      // it stays in the pending list.
      const signed = ask.var.company.signatures.filter((one) => one.customer_signature_image_path)
      const waiting = serviceDays(ask.var.company).filter(
        (day) => isVisible(ask, day) && !signed.some((one) => isSameDay(one, day)),
      )
      // The orders are taken out of the answer and only counted: three orders, two of them in one
      // group, give card_count 2 and work_order_count 3.
      const groups = waiting.map(({ orders, ...day }) => {
        const cards = new Set(orders.map((one) => one.hierarchy_group_id ?? one.work_order_id))
        return { ...day, card_count: cards.size, work_order_count: orders.length }
      })
      return ask.json({ data: { groups } })
    })
    .get('/work-order-cards', (ask) => {
      const { customer_id = '', technician_id = '', service_date = '' } = ask.req.query()
      // The query carries no names, so both stay blank in the day that is compared.
      const day = { customer_id, technician_id, service_date, customer_name: '', technician_name: '' }
      return ask.json({ data: { cards: cardsOf(ask, day) } })
    })
    .get('/', (ask) => {
      // Dates are compared as text. For dates written like 2024-05-01 the defaults leave both ends
      // open, since that text sorts after '' and before '9999'.
      const { date_from = '', date_to = '9999', customer_id, technician_id } = ask.req.query()
      const found = visible(ask).filter(
        (one) =>
          one.service_date >= date_from &&
          one.service_date <= date_to &&
          (!customer_id || one.customer_id === customer_id) &&
          (!technician_id || one.technician_id === technician_id),
      )
      // Sorting in place is harmless to the company's own list, because filter has already made a
      // new array.
      const newest = found.sort((a, b) => b.signed_at.localeCompare(a.signed_at)).map(recordOf)
      return ask.json({ data: paged(ask, newest) })
    })
    .get('/:id', (ask) => {
      // The search runs over visible signatures only, so somebody else's signature is answered
      // just like an unknown id.
      const signature = find(visible(ask), 'signature_id', ask.req.param('id'), '签字记录')
      return ask.json({ data: { ...recordOf(signature), work_order_cards: cardsOf(ask, signature) } })
    })
    .post('/', async (ask) => {
      const { company } = ask.var
      const body = await readBody(ask)
      const wanted = {
        customer_id: textOf(body.customer_id),
        technician_id: textOf(body.technician_id),
        service_date: textOf(body.service_date),
        customer_name: '',
        technician_name: '',
      }
      const served = serviceDays(company).find((one) => isSameDay(one, wanted))
      if (!served) throw new Refusal(422, 'signature.no_work_orders', '当日无匹配工单')
      if (!isVisible(ask, served)) throw new Refusal(403, 'permission.denied', '只能签自己的工单')
      // What is stored comes from the served day and not from the body, which is why the blank
      // names above never reach the signature.
      const { orders: _, ...day } = served
      const customer = keep(body.customer_signature_base64)
      const technician = keep(body.technician_signature_base64)
      if (!customer && !technician) throw new Refusal(422, 'signature.required', '请先签名')

      // Whoever signed before and doesn't sign again has still signed.
      const before = company.signatures.find((one) => isSameDay(one, day))
      // With seven signatures the next number is 008. Signing a day again swaps one record for
      // another and leaves the length unchanged, so it uses up no number.
      const number = String(company.signatures.length + 1).padStart(3, '0')
      const signature: Signature = {
        ...day,
        signature_id: before?.signature_id ?? `SIG-${company.series}-${number}`,
        signed_at: now(),
        customer_signer_name: textOf(body.customer_signer_name) || null,
        remarks: textOf(body.remarks) || null,
        customer_signature_image_path: customer ?? before?.customer_signature_image_path ?? null,
        technician_signature_image_path: technician ?? before?.technician_signature_image_path ?? null,
      }
      // The new record goes first and the earlier one for the day is dropped by identity. Without
      // an earlier one, before is undefined and the filter keeps the whole list.
      company.signatures = [signature, ...company.signatures.filter((one) => one !== before)]
      return ask.json({ success: true, data: recordOf(signature) }, 201)
    })
}
