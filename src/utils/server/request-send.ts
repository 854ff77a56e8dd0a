/** The one way to the server's JSON interface, below all that ask it: what is a reply, and how a failure looks. */
import * as http from '@/platform/network/http'
import { tellChanged } from '../changes'
import { translate } from '../i18n'
import { tidied } from './tidy-reply'
import { noReply, refusal, RequestError } from './request-error'
import { buildApiUrl, isOwnServer } from '../session/server-address'
import { forItsOwner } from '../session/owner'
import { requestHeaders, storedToken } from '../session/session-headers'

export const isSuccess = (status: number) => status >= 200 && status < 300

export interface SendOptions {
  method?: string
  /** Sent as JSON; a text is sent as it is. */
  data?: unknown
  header?: Record<string, string>
  /** Milliseconds, 60000 unless given. */
  timeout?: number
  /** The answer counts also when somebody else is at work by then: the caller goes on for `currentOwner` of before. */
  toItsEnd?: boolean
  /** Ids stay numbers where the server wrote numbers: they go back to it within what is stored as it is. */
  asSent?: boolean
}

/** The reply's body. Rejects with a RequestError. `header` is all that goes with the request. */
export async function send<T>(
  url: string,
  { method = 'GET', data, header, timeout, asSent }: SendOptions,
  isAccepted = isSuccess,
): Promise<T> {
  const reply = await http
    .request({ url, method, headers: header, body: encodeBody(data), timeout, as: 'json' })
    .catch((error: unknown) => {
      throw noReply(error, translate('request.noReply'))
    })
  if (!isAccepted(reply.status)) throw refusal(reply.status, reply.body)
  return (asSent ? reply.body : tidied(reply.body)) as T
}

/** Sends with the session of the moment. `end` is called when the server doesn't know that session any more. */
export async function sendSigned<T>(target: string, options: SendOptions, end: () => void): Promise<T> {
  const url = buildApiUrl(target)
  const token = storedToken()
  const ask = () => send<T>(url, { ...options, header: requestHeaders(url, options.header) })
  const { method = 'GET' } = options
  const writes = method !== 'GET'
  const names = target.split('?')[0]!.split('/')
  try {
    const reply = await (options.toItsEnd ? ask() : forItsOwner(ask, { writes }))
    // What is gone needn't be read again.
    if (method === 'DELETE') names.pop()
    return reply
  } catch (error) {
    if (!(error instanceof RequestError)) throw noReply(error, translate('request.noReply'))
    if (error.status !== 401 || !isOwnServer(url)) throw error
    const current = storedToken()
    // With another token somebody has signed in since the request went out.
    if (!current || current === token) end()
    throw new RequestError(translate('request.signedOut'), 401)
  } finally {
    // One without an answer may have arrived, and a refusal may tell that a colleague was faster.
    if (writes) tellChanged(...names)
  }
}

function encodeBody(data: unknown): string | undefined {
  if (data === undefined || data === null) return undefined
  return typeof data === 'string' ? data : JSON.stringify(data)
}
