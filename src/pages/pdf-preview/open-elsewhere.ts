import { isFailure } from '@/platform/failures'
import { nameOf, openElsewhere } from '@/platform/device/files'
import { toast } from '@/platform/messages/toast'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'

/** The copy goes to customers: phones tell copies of one document apart by themselves. */
export function copyName(file: string): string {
  const name = nameOf(file)
    .replaceAll(/[\\/:*?"<>|]/g, '_')
    .replace(/\.pdf$/i, '')
  return `${name || 'report'}.pdf`
}

/** Hands the document to another app; a failure is told. */
export async function openInOtherApp(file: string): Promise<void> {
  if (!file) return toast(t('workorderDetail.reportPreviewFileMissing'))
  try {
    await openElsewhere(file, copyName(file))
  } catch (error) {
    writeLog('warn', 'pages/pdf-preview', '[PDF Preview] not opened elsewhere:', error)
    // "Something went wrong" says less than what it was about.
    const ownWords = isFailure(error) && error.kind !== 'failed' ? error.message : ''
    toast(ownWords || t('workorderDetail.reportPreviewOpenExternalFailed'))
  }
}
