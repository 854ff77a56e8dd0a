import type { Locale } from '@/types'

/** Each in its own words, so that everybody finds the way back. */
export const languages: Record<Locale, string> = { 'zh-CN': '简体中文', en: 'English', ja: '日本語' }
