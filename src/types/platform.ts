/** Ends a subscription, a timer or an overlay. Calling it again does nothing. */
export type Off = () => void

/** A file on this device, "local://<id>/<name>.<ext>". Never a blob: address, which dies with the page. */
export type LocalFile = string

export type FailureKind =
  | 'cancelled'
  | 'denied'
  | 'timeout'
  | 'network'
  | 'unsupported'
  | 'unavailable'
  /** The device has no room. */
  | 'full'
  | 'failed'

/** Every failure of the platform layer. Code decides by `kind`, never by words in the message. */
export class PlatformError extends Error {
  override name = 'PlatformError'
  constructor(
    readonly kind: FailureKind,
    message: string,
    options?: { cause?: unknown },
  ) {
    super(message, options)
  }
}
