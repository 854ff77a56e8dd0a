/*
 * Looks up this page's texts, adding the `purchaseRequest.` prefix to short keys.
 */
import { translate } from '@/utils/i18n'

export const t = (key: string, params?: Record<string, unknown>): string =>
  translate(`purchaseRequest.${key}`, params)
