/** Requests and file transfers with the session of the moment. */
import { failure, isFailure } from '@/platform/failures'
import * as http from '@/platform/network/http'
import { loading } from '@/platform/messages/loading'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import type { LocalFile, WorkOrderFileKind } from '@/types'
import { path } from './address'
import { translate } from '../i18n'
import { writeLog } from '../log'
import { firstText, uploadedAddress } from './replies'
import { noReply, refusal, RequestError } from './request-error'
import { isSuccess, sendSigned, type SendOptions } from './request-send'
import { forItsOwner, resolveRequestTenantId } from '../session/owner'
import { buildApiUrl } from '../session/server-address'
import { forgetSession, storedToken, transferHeaders } from '../session/session-headers'

const log = (level: 'log' | 'warn' | 'error', ...parts: unknown[]) => writeLog(level, 'utils/api', ...parts)

export interface ApiOptions extends SendOptions {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
}

/** The reply's body. Rejects with a RequestError; a 401 to the current session leads to the sign-in screen. */
export async function apiRequest<T = unknown>(target: string, options: ApiOptions = {}): Promise<T> {
  const { method = 'GET', data } = options
  const signedIn = Boolean(storedToken())
  log('log', `[API] ${method} ${buildApiUrl(target)}`, {
    tenant: resolveRequestTenantId(),
    signedIn,
    sent: keysOf(data),
  })
  try {
    const body = await sendSigned<T>(target, options, endSession)
    log('log', `[API] ${method} ${target} answered`, keysOf(body))
    return body
  } catch (error) {
    log('error', '[API] 请求失败:', target, error)
    throw error
  }
}

const keysOf = (value: unknown) =>
  Array.isArray(value)
    ? `list of ${value.length}`
    : typeof value === 'object' && value
      ? Object.keys(value).slice(0, 20)
      : typeof value

let isRedirecting = false

/** Several requests of a screen may be refused at once: one of them opens the sign-in screen. */
function endSession(): void {
  log('warn', '[API] 未授权，清除 token')
  forgetSession()
  if (isRedirecting || pages.top() === 'login') return
  isRedirecting = true
  setTimeout(() => (isRedirecting = false), 800)
  toast(translate('common.sessionExpired'))
  pages
    .replaceAll('login')
    .catch((error: unknown) => log('error', '[API] sign-in screen did not open:', error))
}

const isPassing = ({ status, detail }: RequestError) =>
  status === undefined
    ? isFailure(detail, 'timeout', 'network', 'failed')
    : status === 408 || status === 429 || status >= 500

/** Downloads a file from an absolute address. A passing failure is tried once more, with a word to the user. */
export async function downloadWithRetry(url: string, name?: string): Promise<LocalFile> {
  const options = { url, name, headers: transferHeaders(url) }
  const first = await download(options).catch((error: RequestError) => error)
  if (typeof first === 'string') return first
  if (!isPassing(first)) throw first
  const end = loading(translate('request.retrying'))
  return download(options).finally(end)
}

async function download(options: http.DownloadOptions): Promise<LocalFile> {
  const { status, file } = await http.download(options).catch((error: unknown) => {
    throw noReply(error, translate('request.downloadFailed'))
  })
  if (isSuccess(status) && file) return file
  throw new RequestError(translate('request.downloadRefused', { status }), status)
}

/** Sends a file and answers the decoded reply, or the address that stands there as plain text. */
export async function uploadFile(
  target: string,
  file: LocalFile,
  fields?: Record<string, string>,
): Promise<unknown> {
  const url = buildApiUrl(target)
  try {
    const { status, text } = await forItsOwner(
      () => http.upload({ url, file, fields, headers: transferHeaders(url) }),
      { writes: true },
    )
    const reply = decode(text)
    if (!isSuccess(status)) {
      throw refusal(status, reply, translate('request.uploadRefused', { status }))
    }
    // The page of a public network: the file has not arrived.
    if (typeof reply === 'string' && reply.trim() && !isAddress(reply.trim())) throw failure('network')
    return reply
  } catch (error) {
    throw error instanceof RequestError ? error : noReply(error, translate('request.uploadFailed'))
  }
}

/** A reply in JSON that was cut off is none. */
const isAddress = (text: string) => /^(?:(?:https?:\/)?\/[^<\r\n]+|[^\s<{["][^\s<]*)$/.test(text)

function decode(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Uploads an image and answers its address as the server gave it. */
export async function uploadImage(
  file: LocalFile,
  kind: 'image' | 'equipment-image' = 'image',
): Promise<string> {
  const reply = await uploadFile(`/api/v1/upload/${kind}`, file)
  const address =
    typeof reply === 'string'
      ? uploadedAddress(reply)
      : firstText(reply, ['url', 'file_url', 'data.url', 'data.file_url', 'path'])
  if (!address) throw new RequestError(translate('request.uploadWithoutAddress'))
  return address
}

/** Attaches a file to a work order, of no kind with `null`. The reply's address is read with `uploadedAddress`. */
export async function uploadWorkOrderFile(
  workOrderId: string,
  file: LocalFile,
  kind: WorkOrderFileKind | null = 'inspection',
): Promise<unknown> {
  const reply = await uploadFile(
    path`/api/v1/work-orders/${workOrderId}/attachments`,
    file,
    kind ? { type: kind } : undefined,
  )
  return typeof reply === 'string' ? { url: uploadedAddress(reply) } : reply
}
