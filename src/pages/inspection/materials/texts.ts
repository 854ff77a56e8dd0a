/*
 * Supplies the shared material form with the inspection's wording. The texts are built on each
 * call and not when the module loads, so translations are looked up at the time they are needed.
 */
import { partCode } from '@/components/material-form/parts'
import { materialTexts, type MaterialTexts } from '@/components/material-form/texts'
import { labelScanTexts } from '@/composables/asking/scan'
import { translate } from '@/utils/i18n'

const t = (key: string) => translate(`inspection.${key}`)

export const inspectionMaterialTexts = (): MaterialTexts =>
  materialTexts({
    part: t('partSelection'),
    partPlaceholder: t('selectPart'),
    searchPart: t('searchPart'),
    loadingParts: t('loadingParts'),
    noMatchingParts: t('noMatchingParts'),
    noParts: t('noPartsData'),
    // A part without a price is shown with ¥0, while a price of 12 gives ¥12. The quantity has no
    // such fallback.
    chosenPart: (part) => [
      t('partCode') + partCode(part),
      `${t('stockQty')}: ${part.quantity} | ${t('unitPrice')}: ¥${part.unit_price ?? 0}`,
    ],
    listedCode: (code) => t('partCode') + code,
    listedStock: (quantity) => t('partStock') + quantity,
    quantity: t('quantityLabel'),
    shortage: t('stockInsufficient'),
    location: t('storageLocation'),
    locationPlaceholder: t('selectStorage'),
    noLocations: t('noStorageData'),
    batch: t('batchNumber'),
    batchPlaceholder: t('batchPlaceholder'),
    scan: t('scanCode'),
    notes: t('materialRemark'),
    notesPlaceholder: t('materialRemarkPlaceholder'),
    adjust: t('allowStockAdjust'),
    adjustHint: t('stockAdjustHint'),
    scanning: labelScanTexts(),
    // With an empty batch the inner expression is empty too, and the line ends after the name.
    // With batch B7 it goes on with a bar, the label and B7.
    recognized: (name, batch) => `${t('recognized')}: ${name}${batch && ` | ${t('batchLabel')}${batch}`}`,
    unknownCode: t('noMatchingPartFound'),
    batchFilled: t('batchFilled'),
    incomplete: t('selectPartAndQty'),
    added: t('materialAdded'),
    queued: t('savedOffline'),
    notKept: t('saveFailed'),
  })
