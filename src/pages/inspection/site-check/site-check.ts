/** Proves that somebody stands beside the equipment: by the phone's position, by the equipment's code, or both. */
import { computed, onScopeDispose, shallowRef } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { scanCode } from '@/composables/asking/scan'
import { useTimer } from '@/composables/screen/timers'
import { isFailure } from '@/platform/failures'
import { loading } from '@/platform/messages/loading'
import { fix, supported } from '@/platform/device/location'
import { system } from '@/platform/device/system'
import { patience } from '@/platform/patience'
import { usePage } from '@/platform/screens/pages'
import type { WorkOrder } from '@/types'
import { apiRequest } from '@/utils/api'
import { path } from '@/utils/server/address'
import { failureText, isRefusal, statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { MobileAuth } from '@/utils/mobile-auth'
import { can } from '@/utils/permissions'
import { showSizedToast } from '@/utils/text/sized-toast'
import { soon } from '@/utils/within'
import type { InspectionCore } from '../screen'
import { currentBatchRootWorkOrder } from '../group/child'
import { mayReachServer } from '../opened'
import { isFinishedOrder, type Inspection } from '../order'
import { log } from '../log'
import { resolveVerifiedGpsDistance } from './position'
import {
  positionHint,
  readRequirements,
  requirementsOfOrder,
  scannedCode,
  siteCheckState,
  type Requirements,
} from './requirements'
import { findTarget } from './target'

/**
 * Maps the kind of a location failure to the stem of its text keys, to which tellLocation adds
 * Title and Content. Kinds not listed here end in a plain toast.
 */
const locationTexts: Record<string, string> = {
  denied: 'gpsPermissionDenied',
  unavailable: 'gpsUnavailable',
  timeout: 'gpsTimeout',
  unsupported: 'gpsNotSupported',
}

const notice = (title: string, message: string) =>
  confirm({ title, message, ok: t('common.confirm'), cancel: false })
const tellLocation = (key: string) => notice(t(`inspection.${key}Title`), t(`inspection.${key}Content`))

/** A group is checked at its main equipment, and that check holds for all of it. */
export function useSiteCheck({ current, find, group, wanted, addPart }: InspectionCore) {
  // Null until requirements were read or kept; meanwhile `known` falls back on the order. Loading
  // lasts as long as both this and `failed` are empty.
  const requirements = shallowRef<Requirements | null>(null)
  const failed = shallowRef('')

  const root = computed(() => currentBatchRootWorkOrder(group.children))
  // The order that the server is asked about: the group's main one, else the current one. With B
  // on the screen and A as the main equipment, the requests name A.
  const scopeId = () => root.value?.id ?? current.value?.id ?? ''
  /** Undefined until the main equipment of the group has been on the screen. */
  const site = computed(() => (current.value ? find(scopeId())?.state : undefined))
  // The live order comes first; the group's own record stands in until the main equipment has been
  // shown.
  const order = computed(() => site.value?.order ?? root.value?.record ?? null)

  // With code 'EQ-1' stored and no qr, `waits` is true; once matched, qr is true, the code is ''
  // and `waits` is false. A position also counts when the order itself says it was verified.
  const done = computed(() => {
    const { gps, qr, code } = site.value?.passed ?? {}
    return { gps: gps || order.value?.gps_verified === true, qr: Boolean(qr), waits: !qr && Boolean(code) }
  })
  const known = computed(() => requirements.value ?? requirementsOfOrder(order.value))
  const state = computed(() => siteCheckState(known.value, done.value))

  async function read(): Promise<void> {
    // Remembered so that an answer arriving after a change of inspection is dropped instead of
    // being applied to the wrong order.
    const asked = current.value
    try {
      const reply = await apiRequest(path`/api/v1/work-orders/${scopeId()}/verification-requirements`)
      if (current.value !== asked) return
      // An empty reply stores the fallback, which also ends the loading state.
      requirements.value = reply ? readRequirements(reply) : known.value
      failed.value = ''
    } catch (error) {
      log('requirements not read:', error)
      // What was read before still counts without a network.
      if (current.value === asked && (!requirements.value || isRefusal(statusOf(error))))
        failed.value = failureText(error, t('inspection.verificationLoadFailed'))
    }
  }
  /** Asked beside the checklist: what is required is open when that shows, and doesn't push it down later. */
  let early: Promise<void> | null = null
  addPart('verification', {
    read: () => requirements.value,
    show(kept) {
      requirements.value = (kept as Requirements | undefined) ?? null
      failed.value = ''
      // Asks only when nothing was kept. load() then takes over this running request instead of
      // sending a second one.
      if (!kept && current.value) early = read()
    },
    load() {
      compareWaiting()
      const reading = early ?? read()
      // Used once, so that a later load asks the server again.
      early = null
      return reading
    },
  })

  /** It is kept with the answers: a restart doesn't send anybody back to the crane. */
  function pass(inspection: Inspection, checks: Inspection['state']['passed']): void {
    // Merged, not replaced: passing the position leaves a passed or waiting code as it is.
    Object.assign(inspection.state.passed, checks)
    inspection.touch()
  }

  /** Where the phone is, and what the server makes of it. */
  async function comparePosition(checked: WorkOrder | null) {
    // Not awaited yet, so the search for the target runs while the phone is being located.
    const target = findTarget(checked, known.value.gps.location)
    const position = await fix({ accurate: true })
    const asked = apiRequest<{ verified?: boolean; distance?: unknown } | null>(
      path`/api/v1/work-orders/${scopeId()}/verify-gps`,
      { method: 'POST', data: position, timeout: patience },
    )
    // The request is already on its way here, so the target gets that time too. A target that
    // comes out undefined becomes null.
    const [reply, place = null] = await Promise.all([asked, soon(target)])
    // Ends up in the catch of verifyGPS, which shows a toast because this is no location failure.
    if (!reply) throw new Error('no answer')
    return { reply, place, distance: resolveVerifiedGpsDistance(reply.distance, position, place) }
  }

  async function checkPosition(inspection: Inspection): Promise<void> {
    const endLoading = loading(t('inspection.gettingLocation'))
    // Takes the loading sign away on success and failure alike, before a toast or question
    // appears.
    const { reply, place, distance } = await comparePosition(inspection.state.order).finally(endLoading)
    if (reply.verified === true) {
      pass(inspection, { gps: true, distance })
      showSizedToast({ title: `${t('inspection.gpsVerified')} (${distance}m)`, icon: 'success' })
      return
    }
    // With neither a place nor a told distance, the computed distance is just 0, and asking about
    // a deviation of 0 m would mislead.
    if (!place && (reply.distance ?? '') === '') {
      await tellLocation('gpsTargetMissing')
      return
    }
    const accepted = await confirm({
      title: t('inspection.locationDeviationHint'),
      message: t('inspection.locationDeviationContent', { distance }),
    })
    // An accepted deviation passes the check like a verified position, and its distance is kept
    // with it.
    if (accepted !== false) pass(inspection, { gps: true, distance })
  }

  /** Only an answer of the server ends the waiting of a scanned code: in a lift shaft there is no network. */
  async function compareCode(inspection: Inspection): Promise<void> {
    // Remembered to tell after the wait whether the answer still belongs to the waiting code.
    const { code } = inspection.state.passed
    try {
      const reply = await MobileAuth.post<Record<string, unknown> | null>(
        path`/api/v1/work-orders/${inspection.id}/verify-equipment`,
        { scanned_code: code },
      )
      // It was answered meanwhile, or another one scanned.
      if (inspection.state.passed.code !== code) return
      if (reply?.matched === true) {
        pass(inspection, { qr: true, code: '' })
        showSizedToast({ title: t('scanVerify.matched'), icon: 'success' })
        return
      }
      // The mismatched code is dropped, so it isn't sent again and the obstacle asks for a new
      // scan.
      pass(inspection, { code: '' })
      const expected = reply?.equipment_name || reply?.expected_equipment_id || '-'
      const facts = [
        t('scanVerify.mismatched'),
        `${t('scanVerify.expected')}: ${String(expected)}`,
        `${t('scanVerify.scanned')}: ${String(reply?.scanned_equipment_id || code)}`,
      ]
      // Not awaited, so the loading sign of verifyEquipmentQR doesn't stay until the notice is
      // answered.
      void notice(t('scanVerify.mismatchTitle'), facts.join('\n'))
    } catch (error) {
      log('equipment not checked:', error)
      // Without a refusal the code stays stored, and compareWaiting sends it again. A refusal of
      // an earlier code must not clear the newer one.
      if (!isRefusal(statusOf(error)) || inspection.state.passed.code !== code) return
      pass(inspection, { code: '' })
      const reason = error instanceof Error && error.message ? `: ${error.message}` : ''
      showSizedToast(t('scanVerify.verifyFailed') + reason)
    }
  }

  const page = usePage()
  // Runs on load, on return to the page, when the network comes back and every 30 seconds. Without
  // a waiting code it ends at once, so calling it often costs no request.
  function compareWaiting(): void {
    const inspection = find(scopeId())
    if (!inspection?.state.passed.code || inspection.readOnly) return
    if (page.isShowing() && mayReachServer(inspection.owner)) void compareCode(inspection)
  }
  page.onShow(compareWaiting)
  // onNetwork's result is run when the scope ends, so a closed screen no longer reacts to the
  // network.
  onScopeDispose(system.onNetwork((online) => online && compareWaiting()))
  // A weak line tells nobody that it is back.
  useTimer().every(30_000, compareWaiting)

  return {
    state,
    failed,
    done,
    mayLocate: computed(() => can('mobile:gps:checkin')),
    mayScan: computed(() => known.value.qr_scan.available),
    isLoading: computed(() => !requirements.value && !failed.value),
    /** Only where the check counts. */
    isShown: computed(
      () =>
        Boolean(current.value && !current.value.readOnly) &&
        (!wanted.isBatch || scopeId() === current.value?.id),
    ),
    distance: computed(() => site.value?.passed.distance ?? Number(order.value?.gps_distance ?? 0)),
    hint: computed(() => {
      const hint = positionHint(known.value, done.value)
      return hint ? t(hint.key, hint.params) : ''
    }),
    /** The check that is still due; '' when none is. */
    obstacle: computed(() =>
      state.value.hintKey && !isFinishedOrder(order.value) ? t(state.value.hintKey) : '',
    ),
    /** The order at which the site is checked. */
    orderId: scopeId,

    async verifyGPS(): Promise<void> {
      // The pass goes to this inspection, while the requests name scopeId(). In a batch, isShown
      // is true only where the two are the same order.
      const inspection = current.value
      if (!inspection) return
      if (!can('mobile:gps:checkin')) showSizedToast(t('inspection.gpsNoPermission'))
      else if (!supported) await tellLocation('gpsNotSupported')
      else {
        try {
          await checkPosition(inspection)
        } catch (error) {
          log('position not checked:', error)
          // A server that is silent or refuses says nothing about the phone's position.
          const key = isFailure(error) ? locationTexts[error.kind] : undefined
          if (key) await tellLocation(key)
          else showSizedToast(failureText(error, t('inspection.gpsVerifyFailed')))
        }
      }
    },

    async verifyEquipmentQR(): Promise<void> {
      const inspection = current.value
      const texts = { empty: t('inspection.noValidContent'), failed: t('scanVerify.scanFailed') }
      const scanned = inspection && (await scanCode(texts))
      if (!scanned) return
      // Stored before it is sent, so that the scan outlasts a failed request and a restart.
      pass(inspection, { code: scannedCode(scanned) })
      // The comparison starts first, then loading() shows its sign and returns the function that
      // `finally` calls to remove it.
      await compareCode(inspection).finally(loading(t('scanVerify.verifying')))
    },
  }
}

export type SiteCheck = ReturnType<typeof useSiteCheck>
