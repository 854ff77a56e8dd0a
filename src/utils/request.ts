/** Requests and file transfers with the session of the moment. */
import { failure, isFailure } from '@/platform/failures'
import * as http from '@/platform/http'
import { loading } from '@/platform/loading'
import * as pages from '@/platform/pages'
import type { LocalFile, Off, WorkOrderFileKind } from '@/types'
import { path } from './address'
import { writeLog } from './log'
import { firstText, uploadedAddress } from './replies'
import { noReply, refusal, RequestError, signedOutText } from './request-error'
import { buildApiUrl, isOwnServer } from './server-address'
import {
  forgetSession,
  requestHeaders,
  resolveRequestTenantId,
  storedToken,
  transferHeaders,
} from './session-headers'

export { RequestError, resolveRequestTenantId, type WorkOrderFileKind }

const log = (level: 'log' | 'warn' | 'error', ...parts: unknown[]) => writeLog(level, 'utils/api', ...parts)

export const isSuccess = (status: number) => status >= 200 && status < 300

export interface ApiOptions {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Sent as JSON; a text is sent as it is. */
  data?: unknown
  header?: Record<string, string>
}

/**
 * A public network may answer everything with its own sign-in page: that is no reply of the server, and what was sent
 * has not arrived.
 */
function refuseForeignPage(status: number, body: unknown): void {
  if (isSuccess(status) && /^\s*<(?:!doctype html|html)/i.test(String(body))) throw failure('network')
}

/** Sends a request of the JSON interface. */
export async function ask(options: http.RequestOptions): Promise<http.Reply> {
  const reply = await http.request(options)
  refuseForeignPage(reply.status, reply.body)
  return reply
}

/** The reply's body. Rejects with a RequestError; a 401 to the current session leads to the sign-in screen. */
export async function apiRequest<T = unknown>(target: string, options: ApiOptions = {}): Promise<T> {
  const { method = 'GET', data, header } = options
  const url = buildApiUrl(target)
  const token = storedToken()
  const headers = requestHeaders(url, header)
  const body = encodeBody(data)
  log('log', `[API] ${method} ${url}`, { tenant: resolveRequestTenantId(), signedIn: Boolean(token) })
  if (body !== undefined) log('log', '[API] 请求体:', { keys: keysOf(data), length: body.length })

  const reply = await ask({ url, method, headers, body }).catch((error: unknown) => {
    log('error', '[API] 请求失败:', target, error)
    throw noReply(error, '网络请求失败')
  })
  log('log', `[API] ${reply.status} ${target}`, { keys: keysOf(reply.body) })
  if (isSuccess(reply.status)) return reply.body as T
  if (reply.status === 401 && isOwnServer(url)) {
    endSession(token)
    throw new RequestError(signedOutText, 401)
  }
  const error = refusal(reply.status, reply.body)
  log('error', '[API] 请求失败:', target, reply.status, error.message)
  throw error
}

export function encodeBody(data: unknown): string | undefined {
  if (data === undefined || data === null) return undefined
  return typeof data === 'string' ? data : JSON.stringify(data)
}

const keysOf = (value: unknown) =>
  Array.isArray(value)
    ? `list of ${value.length}`
    : typeof value === 'object' && value
      ? Object.keys(value).slice(0, 20)
      : typeof value

let isRedirecting = false

/** Several requests of a screen may be refused at once: one of them opens the sign-in screen. */
function endSession(sentToken: string): void {
  const token = storedToken()
  // Somebody has signed in since the request went out.
  if (token && token !== sentToken) return
  log('warn', '[API] 未授权，清除 token')
  forgetSession()
  if (isRedirecting || pages.top() === 'login') return
  isRedirecting = true
  setTimeout(() => (isRedirecting = false), 800)
  pages
    .replaceAll('login')
    .catch((error: unknown) => log('error', '[API] sign-in screen did not open:', error))
}

const isPassing = (status: number) => status === 0 || status === 408 || status === 429 || status >= 500

/** Downloads a file from an absolute address. A passing failure is tried once more, with a word to the user. */
export async function downloadWithRetry(url: string): Promise<LocalFile> {
  const headers = transferHeaders(url)
  let closeOverlay: Off | undefined
  try {
    const first = await download(url, headers)
    if (!(first.error && first.again)) return fileOf(first)
    closeOverlay = loading('网络波动，正在重试...')
    return fileOf(await download(url, headers))
  } finally {
    closeOverlay?.()
  }
}

type Download = { file: LocalFile; error?: undefined } | { error: RequestError; again: boolean }

async function download(url: string, headers: Record<string, string>): Promise<Download> {
  try {
    const { status, file } = await http.download({ url, headers })
    if (isSuccess(status) && file) return { file }
    return { error: new RequestError(`导出失败: HTTP ${status}`, status), again: isPassing(status) }
  } catch (error) {
    const again = isFailure(error, 'timeout', 'network', 'failed') && error.message !== ''
    return { error: noReply(error, '导出失败'), again }
  }
}

function fileOf(result: Download): LocalFile {
  if (result.error) throw result.error
  return result.file
}

/** Sends a file and answers the decoded reply, or its text. */
export async function uploadFile(
  target: string,
  file: LocalFile,
  fields?: Record<string, string>,
): Promise<unknown> {
  const url = buildApiUrl(target)
  const reply = await http
    .upload({ url, file, fields, headers: transferHeaders(url) })
    .then((answer) => {
      refuseForeignPage(answer.status, answer.text)
      return answer
    })
    .catch((error: unknown) => {
      throw noReply(error, '上传失败')
    })
  if (!isSuccess(reply.status)) {
    throw new RequestError(`上传失败: HTTP ${reply.status}`, reply.status, decode(reply.text))
  }
  return decode(reply.text)
}

function decode(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Uploads an image and answers its address as the server gave it. */
export async function uploadImage(file: LocalFile): Promise<string> {
  const reply = await uploadFile('/api/v1/upload/image', file)
  const address =
    typeof reply === 'string'
      ? uploadedAddress(reply)
      : firstText(reply, ['url', 'file_url', 'data.url', 'data.file_url'])
  if (!address) throw new RequestError('上传失败：响应无URL')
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
