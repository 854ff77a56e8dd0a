/** Requests and file transfers. Every HTTP status resolves; only a missing reply rejects. */
import type { LocalFile } from '@/types'
import { failure } from './failures'

export interface RequestOptions {
  url: string
  method?: string
  headers?: Record<string, string>
  body?: string
  /** Milliseconds, 60000 unless given. */
  timeout?: number
  /** 'text' leaves the reply's body undecoded. */
  as?: 'text'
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
  /** The name of the file's part, "file" unless given. */
  field?: string
  fields?: Record<string, string>
  headers?: Record<string, string>
  timeout?: number
}

export interface DownloadOptions {
  url: string
  headers?: Record<string, string>
  timeout?: number
}

export function request(_options: RequestOptions & { as: 'text' }): Promise<Reply & { body: string }>
export function request(_options: RequestOptions): Promise<Reply>
export function request(_options: RequestOptions): Promise<Reply> {
  return Promise.reject(failure('unsupported'))
}

export function upload(_options: UploadOptions): Promise<{ status: number; text: string }> {
  return Promise.reject(failure('unsupported'))
}

/** `file` is '' unless the server delivered one (status 2xx). */
export function download(_options: DownloadOptions): Promise<{ status: number; file: LocalFile | '' }> {
  return Promise.reject(failure('unsupported'))
}
