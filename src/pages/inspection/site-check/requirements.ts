/** What the server wants to be checked on site before an inspection is submitted. */
import type { WorkOrder } from '@/types'
import { firstOf } from '@/utils/server/replies'

export interface Requirement {
  enabled: boolean
  required: boolean
  available: boolean
}

export interface Requirements {
  gps: Requirement & { location: unknown }
  qr_scan: Requirement
}

const nothingRequired: Requirements = {
  gps: { enabled: false, required: false, available: false, location: null },
  qr_scan: { enabled: false, required: false, available: false },
}

export function readRequirements(reply: unknown): Requirements {
  const flag = (place: string) => Boolean(firstOf(reply, [place], 'present'))
  return {
    gps: {
      enabled: flag('gps.enabled'),
      required: flag('gps.required'),
      available: firstOf(reply, ['gps.available'], 'present') !== false,
      location: firstOf(reply, ['gps.location'], 'present') ?? null,
    },
    qr_scan: {
      enabled: flag('qr_scan.enabled'),
      required: flag('qr_scan.required'),
      available: flag('qr_scan.available'),
    },
  }
}

/** When they could not be read, the order itself tells whether a position is wanted. */
export const requirementsOfOrder = (order: WorkOrder | null | undefined): Requirements => {
  const wanted = Boolean(order?.gps_required)
  return { ...nothingRequired, gps: { enabled: wanted, required: wanted, available: true, location: null } }
}

export interface Checks {
  gps: boolean
  qr: boolean
  /** A code is scanned, and the server hasn't answered yet. */
  waits?: boolean
}

/** What can't be checked here doesn't keep anybody from submitting. */
const binds = ({ enabled, required, available }: Requirement) => enabled && required && available

export interface SiteCheckState {
  gpsRequired: boolean
  qrRequired: boolean
  /** Something is wanted, done or not. */
  required: boolean
  satisfied: boolean
  /** The check that comes next, as a text key; '' when none does. */
  hintKey: string
  /** The same as the card warns of it. */
  warningKey: string
}

export function siteCheckState({ gps, qr_scan }: Requirements, done: Checks): SiteCheckState {
  const gpsRequired = binds(gps)
  const qrRequired = binds(qr_scan)
  const gpsPending = gpsRequired && !done.gps
  const qrPending = qrRequired && !done.qr
  const key = (forGps: string, forCode: string) => (gpsPending ? forGps : qrPending ? forCode : '')
  return {
    gpsRequired,
    qrRequired,
    required: gpsRequired || qrRequired,
    satisfied: !gpsPending && !qrPending,
    hintKey: key('inspection.completeGPSFirst', done.waits ? 'scanVerify.waiting' : 'scanVerify.required'),
    warningKey: key('inspection.gpsRequired', done.waits ? '' : 'scanVerify.required'),
  }
}

/** What the card says of the position: how near one must be, or that it is only advised. */
export function positionHint(
  { gps }: Requirements,
  done: Checks,
): { key: string; params?: { distance: unknown } } | null {
  if (binds(gps)) {
    const distance = firstOf(gps.location, ['allowed_distance'], 'filled')
    return distance
      ? { key: 'inspection.gpsVerifyHint', params: { distance } }
      : { key: 'inspection.gpsVerifyRequired' }
  }
  return gps.enabled && gps.available && !done.gps ? { key: 'inspection.gpsSuggested' } : null
}

/** A scanned text as the server compares it: decoded once, if it can be. */
export function scannedCode(text: string): string {
  const code = text.trim()
  if (!/%[\da-f]{2}/i.test(code)) return code
  try {
    return decodeURIComponent(code)
  } catch {
    return code
  }
}
