/** Notifications pushed over websockets to the people who listen. */
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'
import { isRecord } from './http'
import type { World } from './world'

const firstPushAfter = 20_000
const pushed = [
  'work_order_assigned',
  'approval_submit',
  'work_order_batch_assigned',
  'dispatch_created',
  'sensor_alert',
]

interface Listener {
  userId: string
  tenantId: string
}

/** `push` is the time between notices in seconds. Without it each person gets one, 20 s after listening first; 0 sends none. */
export function createRealtime(world: World, push?: number) {
  // Keyed by socket, so one person can listen in several windows, and a second subscription on the
  // same socket replaces the first.
  const listeners = new Map<WebSocket, Listener>()
  const greeted = new Set<string>()
  const timers = new Set<NodeJS.Timeout>()
  let server: WebSocketServer | undefined
  let count = 0

  // Sends nothing itself: sockets are written to in the onNotice callback. The counter is shared
  // by all listeners, so the kinds rotate across people and the sixth notice has the first kind
  // again.
  const notify = ({ userId, tenantId }: Listener) => {
    const company = world.companies.get(tenantId)
    const person = company?.people.find((one) => one.user_id === userId)
    if (company && person) world.notify(company, person, pushed[count++ % pushed.length]!)
  }

  // Remembers people rather than sockets, so connecting again brings no second greeting.
  const greet = (listener: Listener) => {
    if (push !== undefined || greeted.has(listener.userId)) return
    greeted.add(listener.userId)
    timers.add(setTimeout(() => notify(listener), firstPushAfter))
  }

  /** The message names its sender and nothing proves it, so only people with a session are heard. */
  const subscribe = (socket: WebSocket, text: string) => {
    const message: unknown = JSON.parse(text)
    if (!isRecord(message) || message.action !== 'subscribe_notifications') return
    const person = [...world.sessions.values()].find((one) => one.user_id === message.user_id)
    if (!person) return socket.close(1008, 'no session')
    const known = person.accessible_tenants.map((one) => one.tenant_id)
    // A tenant that the person may not enter is not refused; the first accessible one takes its
    // place.
    const tenantId = known.find((id) => id === message.tenant_id) ?? known[0]!
    const listener = { userId: person.user_id, tenantId }
    listeners.set(socket, listener)
    greet(listener)
  }

  world.onNotice((notice, company) => {
    for (const [socket, { userId, tenantId }] of listeners) {
      // Both must match: somebody listening in one tenant hears nothing of notices from another.
      if (userId !== notice.user_id || tenantId !== company.tenant.tenant_id) continue
      socket.send(JSON.stringify({ type: 'notification', data: notice }))
    }
  })

  return {
    listen(port: number) {
      const opened = new WebSocketServer({ port, maxPayload: 10_000 })
      server = opened
      opened.on('connection', (socket) => {
        socket.on('message', (data) => {
          // Text that is no JSON makes subscribe throw. Caught here, it costs the sender the
          // connection and leaves the server running.
          try {
            subscribe(socket, String(data))
          } catch {
            socket.close(1007, 'not understood')
          }
        })
        socket.on('close', () => listeners.delete(socket))
        socket.on('error', () => socket.terminate())
      })
      // Both 0 and undefined skip the interval.
      if (push) {
        timers.add(setInterval(() => new Set(listeners.values()).forEach(notify), push * 1000))
      }
      // Answers with the real port, which matters when 0 was asked for. A port that is taken
      // rejects the promise.
      return new Promise<number>((resolve, reject) =>
        opened.once('listening', () => resolve((opened.address() as AddressInfo).port)).once('error', reject),
      )
    },
    close() {
      // In Node clearTimeout ends intervals as well, so one set holds both kinds of timer.
      timers.forEach(clearTimeout)
      listeners.forEach((_, socket) => socket.terminate())
      server?.close()
    },
  }
}
