/*
 * Builds the wording that the shared material form shows in the group drawer. Two helpers put the
 * prefix before each key, one for the drawer's own texts and one for those borrowed from the work
 * order screen.
 */
import { materialTexts, type MaterialTexts } from '@/components/material-form/texts'
import { partCode } from '@/components/material-form/parts'
import { partScanTexts } from '@/composables/asking/scan'
import { translate } from '@/utils/i18n'

const t = (key: string) => translate(`groupMaterial.${key}`)
const material = (key: string) => translate(`workorderDetail.material.${key}`)

/**
 * A function, so that the translations are looked up on each call and not once on import.
 */
export const groupTexts = (): MaterialTexts =>
  materialTexts({
    // A part without a price is shown with ¥0.
    chosenPart: (part) => [
      `${material('partCode')}: ${partCode(part)}`,
      `${material('stockQty')}: ${part.quantity} | ${t('unitPrice')}: ¥${part.unit_price ?? 0}`,
    ],
    quantity: t('quantity'),
    location: t('location'),
    locationPlaceholder: t('locationPlaceholder'),
    noLocations: t('noLocations'),
    batch: t('batchNo'),
    batchPlaceholder: t('batchPlaceholder'),
    scan: t('scan'),
    notes: t('notes'),
    notesPlaceholder: t('notesPlaceholder'),
    adjust: t('adjust'),
    adjustHint: t('adjustHint'),
    scanning: partScanTexts({
      title: t('scanTitle'),
      hint: t('scanHint'),
      camera: t('camera'),
      cameraHint: t('cameraHint'),
      album: t('album'),
      albumHint: t('albumHint'),
      cancel: t('cancel'),
    }),
    // With a batch it ends in "name | batch"; an empty batch leaves out the separator too.
    recognized: (name, batch) =>
      `${translate('workorderDetail.scan.recognized')}: ${name}${batch && ` | ${batch}`}`,
    incomplete: t('incomplete'),
    added: t('added'),
    queued: t('queued'),
    failed: t('failed'),
    partsFailed: t('partsFailed'),
  })
