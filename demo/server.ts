/** The server interface of the app on sample data. Everything lives in memory and starts afresh. */
import { serve, type ServerType } from '@hono/node-server'
import { Hono } from 'hono'
import { compress } from 'hono/compress'
import { cors } from 'hono/cors'
import { secureHeaders } from 'hono/secure-headers'
import release from '../package.json' with { type: 'json' }
import { demoBuild } from '../scripts/setup.mjs'
import { noticeWriters } from './data/notices'
import { createFailures } from './failures'
import { notFound, readBody, Refusal, sendNulls, type Env } from './http'
import { createRealtime } from './realtime'
import { aggregateReports } from './resources/aggregate-reports'
import { appFiles } from './resources/app-files'
import { approvals } from './resources/approvals'
import { assignments, qualifications } from './resources/assignments'
import { checklists } from './resources/checklists'
import { comments } from './resources/comments'
import { costs } from './resources/costs'
import { dispatches } from './resources/dispatches'
import { documentLibrary, documents } from './resources/documents'
import { equipment } from './resources/equipment'
import { equipmentChanges } from './resources/equipment-changes'
import { equipmentOptions } from './resources/equipment-options'
import { locations, map } from './resources/equipment-places'
import { media, uploads } from './resources/files'
import { findings } from './resources/findings'
import { shiftHandovers } from './resources/handovers'
import { inspectionAids, knowledge } from './resources/inspection-aids'
import { alerts, notifications } from './resources/notifications'
import { manual } from './resources/manual'
import { customers, departments, users } from './resources/people'
import { purchaseRequests } from './resources/purchase-requests'
import { quotations } from './resources/quotations'
import { recordOptions } from './resources/record-options'
import { reports } from './resources/reports'
import { requireSession, session, signIn } from './resources/session'
import { shiftSchedules } from './resources/shifts'
import { serviceSignatures } from './resources/signatures'
import { siteChecks } from './resources/site-checks'
import { materials, spareParts } from './resources/spare-parts'
import { inventoryAlerts } from './resources/stock-alerts'
import { equipmentInventories, partInventories } from './resources/stock-counts'
import { training } from './resources/training'
import { workOrderGroups, workOrders } from './resources/work-orders'
import { workbench } from './resources/workbench'
import { createWorld } from './world'

/**
 * Every field may be left out. `createDemo` fills in the folder and the version; a missing `push`
 * is handed on as undefined.
 */
export interface DemoOptions {
  /** Folder of the built app. */
  dist?: string
  /** Seconds between pushed notices; see `createRealtime`. */
  push?: number
  /** The version that the update feed offers. */
  version?: { name: string; code: number }
}

/**
 * Builds a complete demo around a world of its own, so two demos in one process can hold different
 * data. Nothing listens yet: requests can go straight to `app`, and ports open only with `listen`.
 */
export function createDemo({
  dist = demoBuild,
  push,
  version = { name: release.version, code: release.versionCode },
}: DemoOptions = {}) {
  // The routers, the notice route and the realtime server get this same object, so a change made
  // through one is there for the others.
  const world = createWorld()
  const failures = createFailures()
  const realtime = createRealtime(world, push)
  let server: ServerType | undefined

  // The order of the routes matters, since Hono tries matching handlers in the order they were
  // added. Sign-in stands before `requireSession` because nobody has a session yet; everything
  // after it needs one. Several routers share `/work-orders` or `/`, and where two match the same
  // path, the one mounted first gets the request. The catch-all has to stay last, or it would hide
  // the routes behind it.
  const api = new Hono<Env>()
    .route('/auth', signIn(world))
    .use(requireSession(world))
    .route('/auth', session(world))
    .route('/users', users(world))
    .route('/departments', departments())
    .route('/customers', customers())
    .route('/notifications', notifications(world))
    .route('/sensor-alerts', alerts())
    .route('/training', training())
    .route('/shift-schedules', shiftSchedules())
    .route('/shift-handovers', shiftHandovers())
    .route('/workbench', workbench())
    .route('/', recordOptions())
    .route('/work-orders', assignments(world))
    .route('/work-orders', workOrders(world))
    .route('/work-orders', checklists())
    .route('/work-orders', siteChecks())
    .route('/work-orders', findings())
    .route('/work-orders', materials())
    .route('/work-orders', comments())
    .route('/report', reports())
    .route('/service-signatures', serviceSignatures(world))
    .route('/work-order-groups', workOrderGroups())
    .route('/approvals', approvals(world))
    .route('/purchase-requests', purchaseRequests(world))
    .route('/quotations', quotations(world))
    .route('/aggregate-reports', aggregateReports(world))
    .route('/equipment', equipment())
    .route('/equipment', equipmentChanges())
    .route('/gis', map())
    .route('/locations', locations())
    .route('/', equipmentOptions())
    .route('/', spareParts())
    .route('/equipment-inventories', equipmentInventories())
    .route('/spare-part-inventories', partInventories())
    .route('/inventory/alerts', inventoryAlerts())
    .route('/', inspectionAids())
    .route('/', documents())
    .route('/', costs())
    .route('/qualifications', qualifications())
    .route('/cross-tenant', dispatches(world))
    .route('/upload', uploads(world))
    .all('*', () => {
      // Answers unknown API paths as an error. Without it they would fall through to `appFiles`,
      // which is mounted at the root.
      throw notFound('接口')
    })

  const app = new Hono()
    .use(
      cors({
        origin: '*',
        allowMethods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
        allowHeaders: ['Authorization', 'X-Tenant-ID', 'Content-Type'],
        // A phone's clock may be off.
        exposeHeaders: ['Date'],
      }),
    )
    .use(
      secureHeaders({
        crossOriginResourcePolicy: 'cross-origin',
        referrerPolicy: 'strict-origin-when-cross-origin',
        strictTransportSecurity: false,
      }),
    )
    .use(compress())
    .use('/api/*', failures.meet)
    .use('/media/*', failures.meet)
    .use('/static/docs/*', failures.meet)
    .use('/api/*', sendNulls)
    .route('/api/v1', api)
    .route(
      '/api/pdf-rag',
      new Hono<Env>().use(requireSession(world)).route('/', knowledge()).route('/', documentLibrary()),
    )
    .route('/media', media(world))
    .route('/static', media(world))
    .route('/static/docs', manual())
    .post('/demo/fail', failures.add)
    .post('/demo/notify', async (ask) => {
      // Without a `user` the notice goes to `demo`.
      const { business_type, user = 'demo', tenant_id } = await readBody(ask)
      const type = String(business_type)
      // `hasOwn` leaves out inherited names: `toString` would pass an `in` check although no
      // writer has that name. A missing type becomes the text "undefined" and is refused too, with
      // the known types listed.
      if (!Object.hasOwn(noticeWriters, type)) {
        throw new Refusal(422, 'demo.unknown_type', `business_type: ${Object.keys(noticeWriters).join(', ')}`)
      }
      const person = world.people.find((one) => one.username === user)
      // Without a `tenant_id` the person's first tenant is used. For an unknown person the
      // optional chaining yields undefined, and the check below turns that into a 404.
      const company = world.companies.get(String(tenant_id ?? person?.accessible_tenants[0]!.tenant_id))
      if (!person || !company) throw notFound('用户')
      return ask.json(world.notify(company, person, type), 201)
    })
    .route('/', appFiles(dist, version))

  // Handlers throw a `Refusal` to end a request with a chosen status and detail. Anything else
  // counts as unexpected: it is logged here, and the client gets a general 500 without the error's
  // own text.
  app.onError((error, ask) => {
    if (error instanceof Refusal) {
      return ask.json({ message: error.message, detail: error.detail }, error.status)
    }
    console.error(error)
    return ask.json({ message: '服务器内部错误', detail: 'server.error' }, 500)
  })

  return {
    app,
    /** Resolves when both ports answer. Port 0 takes a free one. */
    async listen(port = 8000, wsPort = 8765) {
      // `serve` reports through callbacks, so they are wrapped in a promise. It rejects when the
      // port can't be opened, for example because it is in use.
      const opened = await new Promise<number>((resolve, reject) => {
        server = serve({ fetch: app.fetch, port }, (info) => resolve(info.port))
        server.once('error', reject)
      })
      // Returns the ports really opened, since the arguments may be 0. The HTTP server is already
      // running when the second port is opened; should that fail, `close` is still needed to stop
      // it.
      return { port: opened, wsPort: await realtime.listen(wsPort) }
    },
    close() {
      realtime.close()
      // There is no server before `listen`, so `close` skips it then. Closing stops new
      // connections, and this method doesn't wait for the open ones to end.
      server?.close()
    },
  }
}
