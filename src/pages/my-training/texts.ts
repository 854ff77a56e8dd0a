import { getCurrentLocale, translate } from '@/utils/i18n'

export const t = (key: string) => translate(`training.${key}`)

/** The language as the training service names it. */
export function resolveTrainingLocale(): string {
  const locale = getCurrentLocale()
  return { 'zh-CN': 'zh-CN', en: 'en-US', ja: 'ja-JP' }[locale]
}
