import { writeLog } from '@/utils/log'

/** For what went wrong without stopping the inspection. */
export const log = (text: string, ...parts: unknown[]): void =>
  writeLog('warn', 'pages/inspection', `[Inspection] ${text}`, ...parts)
