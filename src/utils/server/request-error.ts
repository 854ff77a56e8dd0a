import { isFailure } from '@/platform/failures'
import { firstOf } from './replies'

/** What every failed request rejects with. */
export class RequestError extends Error {
  override name = 'RequestError'
  constructor(
    message: string,
    /** The HTTP status; absent when no reply came. */
    readonly status?: number,
    /** The whole reply body, or the platform's failure. */
    readonly detail?: unknown,
  ) {
    super(message)
  }
}

/** The server's own words when it has some. */
export function refusal(status: number, body: unknown, otherwise = `HTTP ${status}`): RequestError {
  const words = ['message', 'detail', 'detail.message']
    .map((field) => firstOf(body, [field], 'filled'))
    .find((value) => typeof value === 'string')
  return new RequestError((words as string | undefined) ?? otherwise, status, body)
}

/** A request without a reply. */
export function noReply(error: unknown, otherwise: string): RequestError {
  const text = isFailure(error) || error instanceof Error ? error.message : ''
  return new RequestError(text || otherwise, undefined, error)
}
