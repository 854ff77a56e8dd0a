import { translate } from '@/utils/i18n'
import { failureText } from '@/utils/server/failure'

export const t = (key: string): string => translate(`serviceSignature.mobile.${key}`)

/** The server's reason, except for a missing right. */
export const reason = (error: unknown, fallback: string): string =>
  failureText(error, t(fallback), { status: { 403: t('noPermission') } })
