import { push } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import type { LocalFile } from '@/types'
import { buildApiUrl, downloadWithRetry } from '@/utils/api'
import { failureText } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { useBusy } from '../screen/busy'

interface PdfExport {
  /** Server path of the report. */
  path: string
  /** What the preview is called. */
  title: string
  /** What customers get the file as; the title unless given. */
  name?: string
  /** Text keys by status; `other` is told of everything else. */
  texts?: Record<number | 'other', string>
}

const usualTexts = {
  401: 'common.sessionExpired',
  403: 'common.noPermission',
  404: 'workorderDetail.exportNoData',
  other: 'tasks.exportFailed',
}

/** Fetches a report and shows it. One at a time; a report that comes after the screen was left opens nothing. */
export function usePdfExport(isWanted: () => boolean) {
  const { busy, run } = useBusy()

  async function fetchReport({ path, title, name = title, texts = usualTexts }: PdfExport): Promise<void> {
    let file: LocalFile
    try {
      file = await downloadWithRetry(buildApiUrl(path), name)
      if (!isWanted()) return
      await push('pdf-preview', { filePath: file, title })
    } catch (error) {
      writeLog('error', 'composables/documents/export-pdf', '[Export] 导出报告失败:', error)
      if (!isWanted()) return
      const { other, ...status } = Object.fromEntries(
        Object.entries(texts).map(([code, key]) => [code, translate(key)]),
      )
      toast(failureText(error, other!, { status, server: false }))
      return
    }
    toast(translate('tasks.exportSuccess'), { icon: 'success' })
  }
  return { busy, run: (report: PdfExport) => run(() => fetchReport(report)) }
}
