/** Reading codes with the camera or from a picture, and what the labels of spare parts say. */
import { readCode, scan } from '@/platform/device/codes'
import { isFailure } from '@/platform/failures'
import { pick } from '@/platform/device/images'
import { loading } from '@/platform/messages/loading'
import { toast } from '@/platform/messages/toast'
import { parseBarcode } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { lookTime, within } from '@/utils/within'
import { chooseSource, type SourceSheetTexts } from './choose-source'

export interface ScanTexts {
  /** The camera gave nothing readable; '' says nothing. */
  empty: string
  failed: string
  /** Given, the user may also take a picture from the album. */
  picture?: { source: SourceSheetTexts; busy: string; empty: string; failed: string }
}

/** Texts for the labels of spare parts. The sheet's own are handed in, since they differ by screen. */
export const partScanTexts = (source: SourceSheetTexts): ScanTexts => ({
  empty: translate('workorderDetail.scan.noContent'),
  failed: translate('workorderDetail.scan.scanFailed'),
  picture: {
    source,
    busy: translate('workorderDetail.scan.recognizing'),
    empty: translate('workorderDetail.scan.noBarcode'),
    failed: translate('workorderDetail.scan.photoFailed'),
  },
})

/** Texts for any label that the camera or a picture shows. */
export function labelScanTexts(): ScanTexts {
  const t = (key: string) => translate(`inspection.${key}`)
  return {
    empty: t('noValidContent'),
    failed: t('scanFailed'),
    picture: {
      source: {
        title: t('barcodeTitle'),
        hint: t('barcodeSubtitle'),
        camera: t('cameraScan'),
        cameraHint: t('cameraScanDesc'),
        album: t('albumSelect'),
        albumHint: t('albumSelectDesc'),
        cancel: translate('common.cancel'),
      },
      busy: t('ocrProcessing'),
      empty: t('noBarcodeFound'),
      failed: t('recognitionFailedRetry'),
    },
  }
}

/** The code, trimmed; null when the user backed out or was told why there is none. */
export async function scanCode({ empty, failed, picture }: ScanTexts): Promise<string | null> {
  const from = picture ? await chooseSource(picture.source) : 'camera'
  if (!from) return null
  if (from === 'album' && picture) return codeOfPicture(picture)
  return read(scan, { empty, failed })
}

async function codeOfPicture({
  busy,
  empty,
  failed,
}: NonNullable<ScanTexts['picture']>): Promise<string | null> {
  // A small code would be lost in a compressed picture.
  const image = await read(async () => (await pick({ from: 'album', compress: false }))[0] ?? null, {
    empty,
    failed,
  })
  if (!image) return null
  const end = loading(busy)
  try {
    return await read(() => readCode(image), { empty, failed })
  } finally {
    end()
  }
}

async function read(
  source: () => Promise<string | null>,
  texts: { empty: string; failed: string },
): Promise<string | null> {
  try {
    const text = await source()
    if (text === null) return null
    if (text.trim()) return text.trim()
    if (texts.empty) toast(texts.empty)
  } catch (error) {
    writeLog('warn', 'composables/asking/scan', '[Scan] failed:', error)
    // Trying again wouldn't help: these say what does.
    toast(isFailure(error, 'denied', 'unsupported') ? error.message : texts.failed)
  }
  return null
}

export interface Label {
  /** The part's code by the server's rules, '' when no rule fits. */
  code: string
  batch: string
  /** The text as it was read. */
  raw: string
  price?: number
}

/** Reads a label by the server's rules. Without a fitting rule, and without a network, only `raw` is filled. */
export async function parseLabel(text: string): Promise<Label> {
  const unread: Label = { code: '', batch: '', raw: text }
  try {
    // It only helps: nobody waits a minute with a label in hand.
    const reply = await within(lookTime, parseBarcode(text))
    if (reply?.matched !== true) return unread
    const fields: Record<string, unknown> = reply.fields ?? {}
    const price = fields.unit_cost === null || fields.unit_cost === '' ? NaN : Number(fields.unit_cost)
    return {
      code: String(fields.spare_part_code || fields.part_no || ''),
      batch: String(fields.batch_no || ''),
      raw: String(reply.raw || ''),
      ...(Number.isFinite(price) && { price }),
    }
  } catch (error) {
    writeLog('warn', 'composables/asking/scan', '[Scan] label not parsed:', error)
    return unread
  }
}
