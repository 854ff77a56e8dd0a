/** Lets requests fail on demand, so that one can see what a screen makes of it. */
import type { Context, Next } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { readBody, Refusal, textOf } from './http'

interface Failure {
  /** A part of the path. */
  path: string
  method: string
  status: ContentfulStatusCode
  message: string
  times: number
}

export function createFailures() {
  const wanted: Failure[] = []
  return {
    /** POST {"path": "ocr/recognize", "method"?: "POST", "status"?: 503, "message"?: "…", "times"?: 1} */
    async add(ask: Context) {
      const { path, method, status, message, times } = await readBody(ask)
      if (!textOf(path)) throw new Refusal(422, 'demo.path_required', 'path')
      wanted.push({
        path: textOf(path),
        method: textOf(method).toUpperCase(),
        status: (Number(status) || 503) as ContentfulStatusCode,
        message: textOf(message) || '服务暂不可用',
        times: Number(times) || 1,
      })
      return ask.json({ success: true }, 201)
    },
    async meet(ask: Context, next: Next) {
      const met = wanted.find(
        (one) =>
          one.times > 0 && ask.req.path.includes(one.path) && (!one.method || one.method === ask.req.method),
      )
      if (met && ask.req.method !== 'OPTIONS') {
        met.times--
        throw new Refusal(met.status, 'demo.failure', met.message)
      }
      await next()
    },
  }
}
