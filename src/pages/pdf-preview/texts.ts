/*
 * Holds the viewer's labels in three languages and looks one up by the locale that is current at
 * the time of the call.
 */
import { getCurrentLocale } from '@/utils/i18n'

/** The viewer's own words. */
const texts = {
  'zh-CN': {
    loading: '正在加载报告...',
    missing: '报告文件不存在',
    failed: '报告预览加载失败，请点击外部打开。',
    page: '页',
    pages: '页',
    open: '外部打开',
    zoomIn: '放大',
    zoomOut: '缩小',
  },
  en: {
    loading: 'Loading report...',
    missing: 'Report file is missing',
    failed: 'Failed to preview report. Open it with another app.',
    page: 'page',
    pages: 'pages',
    open: 'Open',
    zoomIn: 'Zoom in',
    zoomOut: 'Zoom out',
  },
  ja: {
    loading: 'レポートを読み込み中...',
    missing: 'レポートファイルが見つかりません',
    failed: 'レポートのプレビューに失敗しました。他のアプリで開いてください。',
    page: 'ページ',
    pages: 'ページ',
    open: '外部で開く',
    zoomIn: '拡大',
    zoomOut: '縮小',
  },
}

/**
 * The keys are those of the English table, so a new word needs an entry in each language.
 */
export const text = (key: keyof (typeof texts)['en']): string => texts[getCurrentLocale()][key]
