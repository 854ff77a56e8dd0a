/** Texts that a record carries in several languages. Without one in the user's language the plain field counts. */
import { getCurrentLocale } from '@/utils/i18n'

const spellings = {
  'zh-CN': ['zh-CN', 'zh', 'zh_CN', 'zh-cn'],
  en: ['en', 'en-US', 'en_us'],
  ja: ['ja', 'ja-JP', 'ja_jp'],
}

/** The entry in the user's language, else the fallback. */
export function textIn(map: unknown, fallback = ''): string {
  if (typeof map !== 'object' || map === null) return fallback
  const name = spellings[getCurrentLocale()].find((each) => Object.hasOwn(map, each) && (map as never)[each])
  return name ? String((map as Record<string, unknown>)[name]) : fallback
}
