import { writeLine, type LogLevel } from '@/platform/log'

/** The error of a request carries the whole reply: a line holds its words only. */
const brief = (part: unknown) =>
  part instanceof Error && 'detail' in part ? `${part.name}: ${part.message}` : part

/**
 * One log line. The first part begins with a bracketed area tag such as "[API]".
 * Never hand in tokens, passwords, request headers or whole bodies.
 */
export function writeLog(level: LogLevel, module: string, ...parts: unknown[]): void {
  const [text, ...details] = parts
  writeLine(level, String(text ?? ''), ...details.map(brief), module)
}
