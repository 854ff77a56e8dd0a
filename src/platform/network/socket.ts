/** A websocket with a limit on the time that it takes to open. */
import { failure } from '../failures'

export interface Socket {
  send(text: string): void
  close(): void
}

export interface SocketListeners {
  open(): void
  message(text: string): void
  /** Once at the end, after `error` too and after a `close` of our own. */
  close(): void
  error(error: unknown): void
}

const openWithin = 60_000

/** Throws on an address that isn't one. */
export function socket(url: string, listeners: SocketListeners): Socket {
  const connection = new WebSocket(url)
  const timer = setTimeout(() => {
    listeners.error(failure('timeout'))
    connection.close()
  }, openWithin)
  connection.addEventListener('open', () => {
    clearTimeout(timer)
    listeners.open()
  })
  connection.addEventListener('message', ({ data }) => {
    if (typeof data === 'string') listeners.message(data)
  })
  connection.addEventListener('error', (event) => listeners.error(failure('network', event)))
  connection.addEventListener('close', () => {
    clearTimeout(timer)
    listeners.close()
  })
  return {
    send(text) {
      if (connection.readyState !== WebSocket.OPEN) throw failure('network')
      connection.send(text)
    },
    close: () => connection.close(),
  }
}
