/** Documents and pictures that the server keeps. */
import { ref } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { nameOf, open } from '@/platform/device/files'
import { isFailure } from '@/platform/failures'
import { download, type DownloadOptions } from '@/platform/network/http'
import { loading } from '@/platform/messages/loading'
import { toast } from '@/platform/messages/toast'
import type { LocalFile } from '@/types'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { RequestError } from '@/utils/server/request-error'
import { isSuccess } from '@/utils/server/request-send'
import { shareOf } from '@/utils/text/format'
import { resolveFileUrl } from '@/utils/session/server-address'
import { transferHeaders } from '@/utils/session/session-headers'

/** Whether only 200 counts, or every 2xx. */
type Accepted = 'exact' | '2xx'

/** A file of the server's on this device, in one attempt. Other servers hear nothing of the session. */
export async function fetchFile(
  address: string,
  { ok = 'exact', ...options }: { ok?: Accepted } & Omit<DownloadOptions, 'url' | 'headers'> = {},
): Promise<LocalFile> {
  const url = resolveFileUrl(address)
  const { status, file } = await download({ url, headers: transferHeaders(url), ...options })
  const accepted = ok === 'exact' ? status === 200 : isSuccess(status)
  if (!accepted || !file) throw new RequestError(`HTTP ${status}`, status)
  return file
}

interface OpenFileTexts {
  busy: string
  failed: string
  /** By HTTP status. */
  status?: Record<number, string>
  /** No reply came. */
  noReply?: string
  /** Downloaded, but nothing shows it. */
  cannotOpen?: string
}

/** Downloads a file and shows it; a failure is told. The back key ends the wait: nobody stands before a silent server. */
export async function openFile(
  address: string,
  { ok, title, name = title, ...texts }: OpenFileTexts & { ok?: Accepted; title?: string; name?: string },
): Promise<boolean> {
  const waiting = new AbortController()
  const share = ref('')
  const heard = (received: number, total: number) => (share.value = shareOf(received, total))
  const end = loading(
    () => `${texts.busy} ${share.value}`,
    () => waiting.abort(),
  )
  let file: LocalFile | undefined
  try {
    file = await fetchFile(address, { ok, signal: waiting.signal, name, heard })
    try {
      await open(file, title)
    } catch (error) {
      if (!isFailure(error, 'unavailable')) throw error
      // A large one came too late for the tap that asked for it: an iPhone wants a fresh one.
      end()
      const about = title || nameOf(file)
      if ((await confirm({ title: translate('common.openNow'), about })) === false) return false
      await open(file, title)
    }
    return true
  } catch (error) {
    if (waiting.signal.aborted) return false
    writeLog('error', 'composables/documents/open-file', '[File] not opened:', error)
    const status = error instanceof RequestError ? error.status : undefined
    const own = file ? texts.cannotOpen : status === undefined ? texts.noReply : texts.status?.[status]
    toast(own ?? texts.failed)
    return false
  } finally {
    end()
  }
}
