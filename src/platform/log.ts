/** Console lines of the platform layer; `utils/log` writes its lines through here as well. */
export type LogLevel = 'debug' | 'log' | 'info' | 'warn' | 'error'

export function writeLine(level: LogLevel, text: string, ...details: unknown[]): void {
  console[level](text, ...details)
}
