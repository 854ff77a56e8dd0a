/** Proof that somebody stood beside the equipment: by the phone's position, or by the code on the plate. */
import { Hono } from 'hono'
import { now } from '../data/clock'
import { wantsCode, wantsPosition } from '../data/site-facts'
import { need, readBody, textOf, type Ask, type Env } from '../http'
import { orderOf } from './work-orders'

/**
 * In metres. The same value is sent to the client and used for the decision, so both sides work
 * with one limit.
 */
const allowedMetres = 200

/**
 * Undefined when the order's equipment isn't in the company's list; callers have to handle that.
 */
const targetOf = (ask: Ask) =>
  ask.var.company.equipment.find((one) => one.equipment_id === orderOf(ask).equipment_id)

/** On a map as flat as a factory. */
function metresBetween(one: [number, number], other: [number, number]): number {
  // Degrees become metres: 0.001 degrees of latitude is about 111.2 metres. Degrees of longitude
  // shrink towards the poles, hence the cosine below, which halves that to 55.6 at latitude 60.
  const north = (one[0] - other[0]) * 111_195
  const east = (one[1] - other[1]) * 111_195 * Math.cos((one[0] * Math.PI) / 180)
  // Rounded to a tenth of a metre before the comparison, so 200.04 counts as 200.
  return Math.round(Math.hypot(north, east) * 10) / 10
}

export const siteChecks = () =>
  new Hono<Env>()
    .get('/:id/verification-requirements', (ask) => {
      const order = orderOf(ask)
      const target = targetOf(ask)
      return ask.json({
        gps: {
          enabled: true,
          required: wantsPosition(order),
          available: Boolean(target),
          location: target && {
            latitude: target.gps_latitude,
            longitude: target.gps_longitude,
            allowed_distance: allowedMetres,
          },
        },
        qr_scan: { enabled: wantsCode(order), required: wantsCode(order), available: wantsCode(order) },
      })
    })
    .post('/:id/verify-gps', async (ask) => {
      need(ask, 'mobile:gps:checkin')
      const order = orderOf(ask)
      const target = targetOf(ask)
      const { latitude, longitude } = await readBody(ask)
      // Without equipment there is nothing to measure against, and null keeps that apart from a
      // distance of zero.
      if (!target) return ask.json({ verified: false, distance: null })
      const distance = metresBetween(
        [Number(latitude), Number(longitude)],
        [Number(target.gps_latitude), Number(target.gps_longitude)],
      )
      // A missing latitude becomes NaN, and NaN <= 200 is false, so it is never verified.
      const verified = distance <= allowedMetres
      // Only a success is written to the order. A later failed attempt leaves the earlier proof in
      // place.
      if (verified)
        Object.assign(order, { gps_verified: true, gps_distance: distance, gps_verified_at: now() })
      return ask.json({ verified, distance })
    })
    .post('/:id/verify-equipment', async (ask) => {
      const target = targetOf(ask)
      const code = textOf((await readBody(ask)).scanned_code)
      const scanned = ask.var.company.equipment.find((one) =>
        [one.equipment_id, one.qr_code, one.asset_number].includes(code),
      )
      // Compared by identity. The check for target matters because two failed lookups are both
      // undefined and would otherwise count as a match.
      return ask.json({
        matched: Boolean(target) && scanned === target,
        equipment_name: target?.name,
        expected_equipment_id: target?.equipment_id,
        scanned_equipment_id: scanned?.equipment_id ?? null,
      })
    })
