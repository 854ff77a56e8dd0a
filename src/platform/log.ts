/** Console lines of the platform layer; `utils/log` writes its lines through here as well. */
export type LogLevel = 'debug' | 'log' | 'info' | 'warn' | 'error'

export function writeLine(level: LogLevel, text: string, ...details: unknown[]): void {
  // oxlint-disable-next-line no-console
  console[level](text, ...details)
}
