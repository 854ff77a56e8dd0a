/** What every walk through the app begins with: a server of its own, a phone, and somebody who signs in. */
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import { join } from 'node:path'
import { test as base, expect, type BrowserContext, type Page } from '@playwright/test'
import { createDemo } from '../demo/server'
import { filmOf } from './camera'

export { expect, type Locator, type Page } from '@playwright/test'

/** A port that stays open while servers behind it come and go: nobody else on the machine can take it. */
async function openGate() {
  let target = 0
  const gate = createServer((phone) => {
    const server = connect(target, '127.0.0.1')
    const end = (from: Socket, to: Socket) =>
      from
        .on('error', () => to.destroy())
        .on('close', () => to.destroy())
        .pipe(to)
    end(phone, server)
    end(server, phone)
  })
  await new Promise<void>((done) => gate.listen(0, '127.0.0.1', done))
  return {
    port: (gate.address() as AddressInfo).port,
    leadTo: (port: number) => (target = port),
    close: () => gate.close(),
  }
}

type Gate = Awaited<ReturnType<typeof openGate>>
type Json = any // oxlint-disable-line typescript/no-explicit-any

/** The demo server of one test. */
export interface Server {
  /** The next request to a path that contains this one fails. `demo/failures.ts` tells how: late, without a reply … */
  fail(path: string, how?: Record<string, unknown>): Promise<void>
  /** Sends somebody a notice; resolves with its id. */
  notify(businessType: string, user?: string): Promise<string>
  /** What the server knows, below `/api/v1/`, as `demo` sees it. */
  read(path: string): Promise<Json>
}

function startServer() {
  const demo = createDemo({ push: 0 })
  const post = async (path: string, body: object): Promise<Json> =>
    (await demo.app.request(path, { method: 'POST', body: JSON.stringify(body) })).json()
  const server: Server = {
    fail: (path, how) => post('/demo/fail', { path, ...how }),
    notify: async (type, user = 'tech') => (await post('/demo/notify', { business_type: type, user })).id,
    async read(path) {
      const session = await post('/api/v1/auth/login', { username: 'demo', password: 'demo' })
      const headers = { Authorization: `Bearer ${session.access_token}` }
      return (await demo.app.request(`/api/v1/${path}`, { headers })).json()
    },
  }
  return { demo, server }
}

/** A test takes its time between two taps: none of them is the second tap of a glove (`platform/screens/double-taps.ts`). */
function tapSlowly() {
  let taps = 0
  const onTap = (event: Event) => {
    const at = event.timeStamp + 1000 * (taps += 1)
    Object.defineProperty(event, 'timeStamp', { value: at })
  }
  addEventListener('click', onTap, true)
}

/** Toasts go after two seconds, sooner than a busy machine may look. */
function noteToasts() {
  const told: string[] = []
  let last = ''
  new MutationObserver(() => {
    const text = document.querySelector('.toast')?.textContent ?? ''
    if (text && text !== last) told.push(text)
    last = text
  }).observe(document, { subtree: true, childList: true, characterData: true })
  Object.assign(globalThis, { told })
}

async function prepare(context: BrowserContext) {
  await context.addInitScript(tapSlowly)
  await context.addInitScript(noteToasts)
  // The map asks a public server for its pictures.
  await context.route(/^https:/, (route) => route.fulfill({ path: 'public/icon-192.png' }))
}

interface Fixtures {
  server: Server
  /** On the same server. */
  otherPhone: Page
}

export const test = base.extend<Fixtures, { gates: { http: Gate; socket: Gate } }>({
  gates: [
    // oxlint-disable-next-line no-empty-pattern
    async ({}, use) => {
      const gates = { http: await openGate(), socket: await openGate() }
      await use(gates)
      gates.http.close()
      gates.socket.close()
    },
    { scope: 'worker' },
  ],
  launchOptions: [
    async ({ launchOptions, gates: { http, socket } }, use, { project, workerIndex }) => {
      await use({
        ...launchOptions,
        args: [
          // The app talks to these two ports of its own host. Nothing else leaves the machine.
          `--host-resolver-rules=MAP localhost:8000 127.0.0.1:${http.port}, MAP localhost:8765 127.0.0.1:${socket.port}, MAP localhost localhost, MAP * ~NOTFOUND`,
          // The camera sees the label of an equipment.
          '--use-fake-ui-for-media-stream',
          '--use-fake-device-for-media-stream',
          `--use-file-for-fake-video-capture=${filmOf('EQ-0001', join(project.outputDir, `worker-${workerIndex}`))}`,
        ],
      })
    },
    { scope: 'worker' },
  ],
  server: [
    async ({ gates }, use) => {
      const { demo, server } = startServer()
      const { port, wsPort } = await demo.listen(0, 0)
      gates.http.leadTo(port)
      gates.socket.leadTo(wsPort)
      await use(server)
      demo.close()
    },
    { auto: true },
  ],
  context: async ({ context }, use) => {
    await prepare(context)
    await use(context)
  },
  async otherPhone({ browser }, use) {
    const context = await browser.newContext()
    await prepare(context)
    await use(await context.newPage())
    await context.close()
  },
})

/** Signs in through the form and waits for the home screen. */
export async function signIn(page: Page, name = 'demo', address = '/') {
  await page.goto(address)
  await page.getByLabel('用户名', { exact: true }).fill(name)
  await page.getByLabel('密码', { exact: true }).fill(name)
  await page.getByRole('button', { name: '登录', exact: true }).tap()
  await page.locator('[data-screen=index]').waitFor()
}

/** Resolves when a toast with these words has come, after the last one that was waited for. */
export const untilTold = (page: Page, words: string) =>
  page.waitForFunction((wanted) => {
    const { told } = globalThis as unknown as { told: string[] }
    const at = told.findIndex((text) => text.includes(wanted))
    return at >= 0 && told.splice(0, at + 1).length
  }, words)

/** From here on the app starts without a network. */
export const untilKeptOffline = (page: Page) =>
  page.evaluate(async () => {
    const { serviceWorker } = navigator
    await serviceWorker.ready
    if (serviceWorker.controller) return
    await new Promise((done) => serviceWorker.addEventListener('controllerchange', done, { once: true }))
  })

/** Answers the question where a photo comes from, which the tap before has asked. */
export async function choosePhoto(page: Page, count = 1) {
  const picking = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: /从相册选择|^相册$/ }).tap()
  await (await picking).setFiles(Array<string>(count).fill('public/icon-192.png'))
}

/** Resolves when a record on the phone has this text, as its name or within. Then it outlives a closed app. */
export const untilStored = (page: Page, text: string) =>
  // `waitForFunction` takes the promise itself for a yes.
  expect
    .poll(() =>
      page.evaluate(
        (wanted) =>
          new Promise<boolean>((resolve) => {
            const opening = indexedDB.open('kalvio')
            opening.onsuccess = () => {
              const all = opening.result.transaction('records').objectStore('records').getAll()
              all.onsuccess = () => {
                opening.result.close()
                resolve(all.result.some((record) => record.id === wanted || record.text.includes(wanted)))
              }
            }
          }),
        text,
      ),
    )
    .toBe(true)
