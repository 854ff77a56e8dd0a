/** A websocket with a limit on the time that it takes to open. */
import { failure } from './failures'

export interface Socket {
  send(text: string): void
  close(): void
}

export interface SocketListeners {
  open(): void
  message(text: string): void
  close(): void
  error(error: unknown): void
}

/** Throws on an address that isn't one. */
export function socket(_url: string, _listeners: SocketListeners): Socket {
  throw failure('unsupported')
}
