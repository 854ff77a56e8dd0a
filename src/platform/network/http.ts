/** Requests and file transfers. Every HTTP status resolves; only a missing reply rejects. */
import type { LocalFile } from '@/types'
import { asFailure, failure } from '../failures'
import { blobOf, create, nameOf } from '../device/files'
import { system } from '../device/system'
import { noteServerTime } from './server-clock'

interface RequestOptions {
  url: string
  method?: string
  headers?: Record<string, string>
  body?: string
  /** Milliseconds, 60000 unless given. */
  timeout?: number
  /** 'json': only JSON, or nothing at all, is a reply. 'text' leaves the reply's body undecoded. */
  as?: 'json' | 'text'
  signal?: AbortSignal
}

export interface Reply {
  status: number
  /** Names in lower case. */
  headers: Record<string, string>
  /** Decoded JSON, else the text. */
  body: unknown
}

export interface UploadOptions {
  url: string
  file: LocalFile
  fields?: Record<string, string>
  headers?: Record<string, string>
}

export interface DownloadOptions {
  url: string
  headers?: Record<string, string>
  signal?: AbortSignal
  /** Ends the download, and the file with it: see `create`. */
  until?: AbortSignal
  /** What the file is called on the screen, for when the server's name can't be read. */
  name?: string
  /** Hears how many bytes have come, and of how many; 0 when the server doesn't tell. */
  heard?(received: number, total: number): void
}

/** The time-out covers the whole exchange, the reply's body included. `goOn` begins it anew. */
async function exchange<T>(
  url: string,
  options: RequestInit,
  read: (reply: Response, goOn: () => void) => Promise<T>,
  timeout = 60_000,
): Promise<T> {
  const controller = new AbortController()
  let isLate = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const goOn = () => {
    clearTimeout(timer)
    timer = setTimeout(() => {
      isLate = true
      controller.abort()
    }, timeout)
  }
  goOn()
  const cancel = () => controller.abort()
  options.signal?.addEventListener('abort', cancel)
  if (options.signal?.aborted) cancel()
  try {
    return await read(await fetch(url, { ...options, signal: controller.signal }), goOn)
  } catch (error) {
    throw isLate ? failure('timeout', error) : asFailure(error, 'network')
  } finally {
    clearTimeout(timer)
    options.signal?.removeEventListener('abort', cancel)
  }
}

export function request(options: RequestOptions & { as: 'text' }): Promise<Reply & { body: string }>
export function request(options: RequestOptions): Promise<Reply>
export function request({ url, method, headers, body, timeout, as, signal }: RequestOptions): Promise<Reply> {
  // With its cache, a browser holds a second try back for 20 seconds while the first one waits for a silent server.
  const options: RequestInit = { method: method ?? 'GET', headers, body, signal, cache: 'no-store' }
  const read = async (reply: Response) => {
    const text = await reply.text()
    const json = as === 'text' ? null : parsed(text)
    if (as === 'json' && json) {
      system.noteAnswer()
      noteServerTime(reply.headers.get('date'))
    }
    if (as === 'json' && !json && text.trim() && isDecisive(reply.status)) throw failure('network')
    return {
      status: reply.status,
      headers: Object.fromEntries(reply.headers),
      body: json ? json.value : text,
    }
  }
  return exchange(url, options, read, timeout)
}

function parsed(text: string): { value: unknown } | null {
  try {
    return { value: JSON.parse(text) }
  } catch {
    return null
  }
}

/**
 * A public network answers with a page of its own, whatever was asked. It must not pass for a success, nor end a
 * session. Other refusals may come from a proxy in front of the server, which speaks no JSON.
 */
const isDecisive = (status: number) => status < 400 || status === 401 || status === 403

export async function upload(options: UploadOptions): Promise<{ status: number; text: string }> {
  const { url, file, fields, headers } = options
  const form = new FormData()
  for (const [name, value] of Object.entries(fields ?? {})) form.append(name, value)
  form.append('file', await blobOf(file), nameOf(file))
  const sent = { method: 'POST', headers: withoutContentType(headers), body: form }
  return exchange(url, sent, async (reply) => ({ status: reply.status, text: await reply.text() }))
}

/** The browser writes the content type of a form itself, with the boundary between its parts. */
function withoutContentType(headers: Record<string, string> = {}): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-type'))
}

/** `file` is '' unless the server delivered one (status 2xx). */
export function download(options: DownloadOptions): Promise<{ status: number; file: LocalFile | '' }> {
  const { url, headers, until, signal = until, name, heard } = options
  return exchange(url, { headers, signal }, async (reply, goOn) => {
    if (!reply.ok) return { status: reply.status, file: '' }
    const total = Number(reply.headers.get('content-length')) || 0
    let size = 0
    const content = await received(reply, (part) => {
      goOn()
      heard?.((size += part), total)
    })
    if (await isForeignPage(url, reply, content)) throw failure('network')
    return { status: reply.status, file: await create(content, deliveredName(reply, name), { until }) }
  })
}

/** A large document takes minutes on a weak line: it is given up only when nothing more comes. */
function received({ body, headers }: Response, heard: (size: number) => void): Promise<Blob> {
  const parts = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(part, into) {
      heard(part.length)
      into.enqueue(part)
    },
  })
  return new Response(body?.pipeThrough(parts), { headers }).blob()
}

/** A page to read on the spot, where a file was asked for, comes from a public network. */
async function isForeignPage(url: string, { headers }: Response, content: Blob): Promise<boolean> {
  if (
    /^attachment/i.test(headers.get('content-disposition') ?? '') ||
    /\.html?$/i.test(url.split(/[?#]/)[0]!)
  ) {
    return false
  }
  const type = headers.get('content-type')
  return type ? /html/i.test(type) : /^\s*<(?!\?xml|svg)/i.test(await content.slice(0, 200).text())
}

const extensionOfType: Record<string, string> = {
  'application/pdf': 'pdf',
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': 'pptx',
}

/** The name that the server gives, else the one on the screen or the address's, with the extension of the file's type. */
export function deliveredName(reply: Pick<Response, 'url' | 'headers'>, shown = ''): string {
  const disposition = reply.headers.get('content-disposition') ?? ''
  const encoded = /filename\*\s*=\s*[\w-]*'[^']*'([^;]+)/i.exec(disposition)?.[1]
  const plain = /filename\s*=\s*(?:"([^"]+)"|([^;]+))/i.exec(disposition)
  const given = decodePart(encoded) || plain?.[1] || plain?.[2]?.trim()
  const last = decodePart(new URL(reply.url || 'http://unknown/').pathname.split('/').at(-1))
  const name = given || shown || last || 'file'
  const type = (reply.headers.get('content-type') ?? '').split(';')[0]!.trim()
  // Some servers call whatever people have uploaded an "octet-stream": its address tells what it is.
  const ending = extensionOfType[type] ?? (given ? undefined : endingOf(last))
  // A title may end in ".12", too.
  return !ending || endingOf(name) === ending ? name : `${name}.${ending}`
}

const endingOf = (name: string) => /\.(\w{1,5})$/.exec(name.toLowerCase())?.[1]?.replace('jpeg', 'jpg')

function decodePart(text = ''): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
