/** Lets requests fail on demand, so that one can see what a screen makes of it. */
import { setTimeout as wait } from 'node:timers/promises'
import type { HttpBindings } from '@hono/node-server'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { Context, Next } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { readBody, Refusal, textOf } from './http'

interface Failure {
  /** A part of the path. */
  path: string
  method: string
  times: number
  /** Seconds. */
  silent: number
  /** The reply never arrives: the request was carried out, or never came through either. */
  cut?: 'reply' | 'request'
  status?: ContentfulStatusCode
  message: string
}

/** Browsers send a request again when the connection just ends. After bytes that are no reply they don't. */
function cutConnection(ask: Context<{ Bindings: Partial<HttpBindings> }>) {
  const socket = ask.env?.incoming?.socket
  // A test that calls the app without a network.
  if (!socket) throw new Refusal(504, 'demo.cut', '')
  socket.end('\0'.repeat(16))
  return RESPONSE_ALREADY_SENT
}

export function createFailures() {
  const wanted: Failure[] = []
  return {
    /**
     * POST {"path": "ocr/recognize", "method"?: "POST", "times"?: 1}, which refuses the request, or with
     * - "status"?: 503, "message"?: "…": refuses it like this
     * - "silent": 20: holds it for 20 seconds, then answers as usual, or does what else is asked for
     * - "lost": true: carries it out and cuts the connection in place of a reply
     * - "dropped": true: cuts the connection, and nothing is carried out
     */
    async add(ask: Context) {
      const { path, method, times, silent, lost, dropped, status, message } = await readBody(ask)
      if (!textOf(path)) throw new Refusal(422, 'demo.path_required', 'path')
      const cut = lost ? 'reply' : dropped ? 'request' : undefined
      const isRefused = status || message || !(silent || cut)
      wanted.push({
        path: textOf(path),
        method: textOf(method).toUpperCase(),
        times: Number(times) || 1,
        silent: Number(silent) || 0,
        cut,
        status: isRefused ? ((Number(status) || 503) as ContentfulStatusCode) : undefined,
        message: textOf(message) || '服务暂不可用',
      })
      return ask.json({ success: true }, 201)
    },
    async meet(ask: Context, next: Next) {
      const met = wanted.find(
        (one) =>
          one.times > 0 && ask.req.path.includes(one.path) && (!one.method || one.method === ask.req.method),
      )
      if (!met || ask.req.method === 'OPTIONS') return next()
      met.times--
      if (met.silent) await wait(met.silent * 1000, undefined, { ref: false })
      if (met.cut === 'request') return cutConnection(ask)
      if (met.status) throw new Refusal(met.status, 'demo.failure', met.message)
      await next()
      if (met.cut) ask.res = cutConnection(ask)
    },
  }
}
