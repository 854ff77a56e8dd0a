/** Scanning an equipment's label: which equipment a text stands for, whatever the code was made from. */
import { onScopeDispose } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { useLatest } from '@/composables/reading/latest'
import { scanCode } from '@/composables/asking/scan'
import { usePage } from '@/platform/screens/pages'
import { hideToast, toast } from '@/platform/messages/toast'
import type { Equipment } from '@/types'
import { decodeScanned, scanKeywords } from '@/records/equipment-label'
import { findEquipment } from '@/records/find-equipment'
import { failureText, isRefusal, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { localizedEquipmentName } from '@/records/localized-record'

/**
 * A label may carry any of these; a field that the record lacks reads as empty text.
 */
const names = ['id', 'equipment_id', 'asset_number', 'qr_code', 'barcode', 'serial_number']

export function isScannedEquipment(equipment: Equipment, keyword: string): boolean {
  const wanted = keyword.trim().toLowerCase()
  const own = [localizedEquipmentName(equipment), ...names.map((name) => String(equipment[name] ?? ''))]
  // Whole texts are compared, without case or outer spaces: eq-1 means EQ-1, but EQ-1 does not
  // mean EQ-10. A blank keyword would otherwise equal an absent field.
  return Boolean(wanted) && own.some((text) => text.trim().toLowerCase() === wanted)
}

export function useEquipmentScan(show: (equipment: Equipment) => unknown) {
  const latest = useLatest()
  const page = usePage()
  // Whether the toast on screen is the progress of a search: only then may hideProgress take it
  // away.
  let isSearching = false

  function hideProgress(): void {
    if (isSearching) hideToast()
    isSearching = false
  }
  /** A lookup that still runs shows nothing any more. */
  function end(): void {
    latest.drop()
    hideProgress()
  }
  onScopeDispose(end)

  async function lookUp(scanned: string, isCurrent: () => boolean): Promise<void> {
    // The camera has closed; without a word the search would look like nothing.
    isSearching = true
    toast(translate('common.loading'), { icon: 'loading', duration: 60_000 })
    let failure: unknown
    // A failure is kept aside and leaves the equipment undefined, so it must be tested before the
    // result is taken for "not found".
    const equipment = await findEquipment(scanKeywords(scanned), {
      matches: isScannedEquipment,
      strict: true,
    }).catch((error: unknown) => void (failure = error))
    // The flag is shared by all lookups: an older one that ends late must not hide the progress of
    // a newer one.
    if (latest.isLast(isCurrent)) hideProgress()
    if (!isCurrent() || !page.isTop()) return
    const message = decodeScanned(scanned)
    const status = statusOf(failure)
    // Asking again would not lift a refusal, so it gets a toast instead of the question.
    if (isRefusal(status)) toast(failureText(failure, translate('common.noPermission')))
    else if (failure) {
      const answer = await confirm({
        title: status ? failureText(failure, translate('scan.notAnswered')) : translate('scan.notAsked'),
        message,
        ok: translate('scan.again'),
      })
      // The same text is looked up again without the camera, unless another scan has begun or
      // end() was called meanwhile.
      if (answer !== false && isCurrent()) await lookUp(scanned, isCurrent)
    } else if (equipment) {
      await show(equipment)
    } else {
      await confirm({
        title: translate('home.scanResult'),
        message,
        ok: translate('common.confirm'),
        cancel: false,
      })
    }
  }

  return {
    async scan(): Promise<void> {
      // Ends the scan before this one, with its progress toast, so that only the newest can show a
      // result.
      end()
      const isCurrent = latest.start()
      const text = await scanCode({
        empty: translate('scan.noContent'),
        failed: translate('scan.scanFailed'),
      })
      if (text && isCurrent()) await lookUp(text, isCurrent)
    },
    end,
  }
}
