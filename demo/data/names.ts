/** Chinese, English, Japanese. */
export type Names = readonly [string, string, string]

/**
 * The position in the tuple alone decides the language.
 */
export const languageMap = ([chinese, english, japanese]: Names) => ({
  'zh-CN': chinese,
  en: english,
  ja: japanese,
})
