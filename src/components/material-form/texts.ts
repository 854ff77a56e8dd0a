/** What a material form calls its fields and tells its user. */
import { partScanTexts, type ScanTexts } from '@/composables/asking/scan'
import type { SparePartOption } from '@/types'
import { translate as t } from '@/utils/i18n'
import { partCode } from './parts'

export interface MaterialTexts {
  part: string
  partPlaceholder: string
  searchPart: string
  loadingParts: string
  noMatchingParts: string
  noParts: string
  /** Lines below the name of the chosen part. */
  chosenPart(part: SparePartOption): string[]
  /** In the list: the code of a part, and what is left of it. */
  listedCode(code: string): string
  listedStock(quantity: number): string
  quantity: string
  /** Followed by the stock. */
  shortage: string
  location: string
  locationPlaceholder: string
  noLocations: string
  batch: string
  batchPlaceholder: string
  scan: string
  notes: string
  notesPlaceholder: string
  adjust: string
  adjustHint: string

  scanning: ScanTexts
  recognized(name: string, batch: string): string
  /** Followed by the code. */
  unknownCode: string
  batchFilled: string

  incomplete: string
  added: string
  queued: string
  /** Neither sent nor kept on the device. */
  notKept: string
  failed: string
  /** Given, a failed list of parts is told. */
  partsFailed?: string
}

/** The words of the order's detail. Other screens hand in where theirs differ. */
export function materialTexts(own: Partial<MaterialTexts> = {}): MaterialTexts {
  const material = (key: string) => t(`workorderDetail.material.${key}`)
  const scan = (key: string) => t(`workorderDetail.scan.${key}`)
  const code = partCode
  return {
    part: material('partLabel'),
    partPlaceholder: material('partPlaceholder'),
    searchPart: material('searchPartPlaceholder'),
    loadingParts: material('loadingParts'),
    noMatchingParts: material('noMatchingParts'),
    noParts: material('noPartsData'),
    chosenPart: (part) => [
      `${material('partCode')}: ${code(part)}`,
      `${material('stockQty')}: ${part.quantity} | ${material('unitPrice')}: ¥${part.unit_price ?? 0}`,
    ],
    listedCode: (text) => `${material('partCode')}: ${text}`,
    listedStock: (quantity) => `${material('stockQty')}: ${quantity}`,
    quantity: material('quantityLabel'),
    shortage: material('stockWarning'),
    location: material('storageLabel'),
    locationPlaceholder: material('storagePlaceholder'),
    noLocations: material('noStorageData'),
    batch: material('batchLabel'),
    batchPlaceholder: material('batchPlaceholder'),
    scan: material('scanCode'),
    notes: material('remarkLabel'),
    notesPlaceholder: material('remarkPlaceholder'),
    adjust: material('allowStockAdjust'),
    adjustHint: material('stockAdjustHint'),
    scanning: partScanTexts({
      title: scan('title'),
      hint: scan('subtitle'),
      camera: scan('cameraScan'),
      cameraHint: scan('cameraDesc'),
      album: scan('albumSelect'),
      albumHint: scan('albumDesc'),
      cancel: t('common.cancel'),
    }),
    recognized: (name, batch) =>
      `${scan('recognized')}: ${name}${batch && ` | ${material('batchNo')}: ${batch}`}`,
    unknownCode: scan('noMatch'),
    batchFilled: scan('batchFilled'),
    incomplete: material('validationHint'),
    added: material('addSuccess'),
    queued: t('workorderDetail.savedOffline'),
    notKept: t('common.saveFailed'),
    failed: material('addFailed'),
    ...own,
  }
}
