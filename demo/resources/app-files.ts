/** The built app, beside the interface that it calls. */
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono, type MiddlewareHandler } from 'hono'
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { noticeWriters } from '../data/notices'
import { notFound } from '../http'
import { labelSheet } from './labels'

const fresh = 'no-cache'
const forever = 'public, max-age=31536000, immutable'

const docs = `<!doctype html><html lang="en"><meta charset="utf-8"><title>Demo server</title>
<h1>Demo server</h1><p>Sign in with <code>demo</code> / <code>demo</code> (every right, two tenants) or
<code>tech</code> / <code>tech</code> (a technician).</p>
<p>Push a notification: <code>POST /demo/notify</code> with <code>{"business_type", "user"}</code>. Types:</p>
<ul>${Object.keys(noticeWriters)
  .map((type) => `<li><code>${type}</code></li>`)
  .join('')}</ul>
<h2>Labels to scan</h2>${labelSheet()}</html>`

/** Says that the installed package is the newest. Another version can be told for trials of the update dialog. */
export const versionFeed = (version: { name: string; code: number }) => ({
  latestVersion: {
    versionCode: version.code,
    versionName: version.name,
    minSupportedVersionCode: 100,
    forceUpdate: false,
    changelog: ['离线领料更稳定', '设备详情打开更快'],
    apkSize: '24 MB',
    publishTime: new Date().toISOString().slice(0, 10),
    apkFileName: `kalvio-${version.name}.apk`,
  },
})

export function appFiles(dist: string, version: { name: string; code: number }) {
  // Without a build there is nothing to serve: the interface alone is enough for daily work.
  const files: MiddlewareHandler = existsSync(dist)
    ? serveStatic({
        root: dist,
        onFound: (path, ask) => ask.header('Cache-Control', /[\\/]assets[\\/]/.test(path) ? forever : fresh),
      })
    : (_ask, next) => next()
  return new Hono()
    .get('/docs', (ask) => ask.html(docs))
    .get('/app/download/version.json', (ask) =>
      ask.json(versionFeed(version), 200, { 'Cache-Control': fresh }),
    )
    .get('*', files)
    .get('*', async (ask) => {
      // Links from outside, such as /app/open/landing/…, open the app, which reads its own address.
      const page = ask.req.header('Accept')?.includes('text/html')
      const index = page && (await readFile(join(dist, 'index.html'), 'utf8').catch(() => ''))
      if (!index) throw notFound('页面')
      return ask.html(index, 200, { 'Cache-Control': fresh })
    })
}
