/** The language of the app and its texts. Views that show a text follow a change of language by themselves. */
import { ref, shallowRef } from 'vue'
import * as bus from '@/platform/bus'
import { setFailureWords } from '@/platform/failures'
import * as store from '@/platform/storage/store'
import { system } from '@/platform/device/system'
import type { Locale } from '@/types'
import { deviceFailures } from './device-failures'
import { writeLog } from './log'

/** Texts by file ("./login.json") and by the key below the namespace. */
type Texts = Record<string, Record<string, string>>

const startTexts = import.meta.glob<Texts>('../locales/*/start.ts', { import: 'default' })
const otherTexts = import.meta.glob<Texts>('../locales/*/others.ts', { import: 'default' })

const locale = ref<Locale>('zh-CN')
const version = ref(0)
const texts = shallowRef<Texts>({})
let isComplete = false
let wanted: Locale | undefined

const log = (level: 'log' | 'warn', ...parts: unknown[]) => writeLog(level, 'utils/i18n', ...parts)

export const getCurrentLocale = (): Locale => locale.value

/** "Place: East hall", with the colon of the user's language. Some labels of the catalogue end in one already. */
export const labelled = (label: string, text = ''): string =>
  `${label.replace(/[:：]\s*$/, '')}${getCurrentLocale() === 'en' ? ': ' : '：'}${text}`.trimEnd()

/** "Brake, hook", with the comma of the user's language. */
export const enumerated = (names: readonly string[]): string =>
  names.join(getCurrentLocale() === 'en' ? ', ' : '、')

/** Grows with every change of language. */
export const getI18nVersion = (): number => version.value

export function normalizeLocale(code: string | null | undefined): Locale {
  const language = (code ?? '').toLowerCase()
  if (language.startsWith('en')) return 'en'
  return language.startsWith('ja') ? 'ja' : 'zh-CN'
}

const loadStart = (of: Locale) => startTexts[`../locales/${of}/start.ts`]!()
const loadOthers = (of: Locale) => otherTexts[`../locales/${of}/others.ts`]!()

function apply(next: Locale, loaded: Texts): void {
  texts.value = loaded
  locale.value = next
  version.value++
  setFailureWords(deviceFailures[next])
  system.showLanguage(next)
}

/** Called once at launch: the language chosen last, else the system's. Loads what the sign-in screen needs. */
export async function initLocale(): Promise<void> {
  const next = normalizeLocale(store.get('kalvio_language') || system.language)
  apply(next, await loadStart(next))
  log('log', '[i18n] 初始化语言:', next)
}

/** Resolves when all texts of the current language are there. Awaited before any screen but sign-in opens. */
export async function ensureTexts(): Promise<void> {
  const current = locale.value
  if (isComplete) return
  const others = await loadOthers(current)
  if (isComplete || current !== locale.value) return
  texts.value = { ...texts.value, ...others }
  isComplete = true
}

/** Resolves when every text stands in the new language; rejects, and changes nothing, when its texts can't be loaded. */
export async function setLocale(code: string): Promise<Locale> {
  const next = normalizeLocale(code)
  wanted = next
  const [start, others] = await Promise.all([loadStart(next), loadOthers(next)])
  if (wanted !== next) return next
  isComplete = true
  apply(next, { ...start, ...others })
  store.set('kalvio_language', next)
  log('log', '[i18n] 语言已切换:', next)
  bus.emit('locale-changed', next)
  return next
}

/**
 * Of "{count} task | {count} tasks" the first is for one: by the first number that the text names, else by `count`.
 * Names may hold " | ", too: they are filled in later.
 */
function formFor(text: string, params: Record<string, unknown>): string {
  const [, one, many] = /^(.+?) \| (.+)$/s.exec(text) ?? []
  if (!one || !many) return text
  const named = Array.from(many.matchAll(/\{(\w+)\}/g), ([, param]) => String(params[param!]))
  const number = named.find((value) => /^\d+$/.test(value)) ?? params.count
  return Number(number) === 1 ? one : many
}

/** The text of "namespace.key" with its "{placeholders}" filled in. A key without a text is returned as it is. */
export function translate(key: string, params: Record<string, unknown> = {}): string {
  if (!key) return ''
  const dot = key.indexOf('.')
  const file = `./${key.slice(0, dot)}.json`
  const namespace = Object.hasOwn(texts.value, file) ? texts.value[file] : undefined
  // Still on its way: the view is drawn again when it has come.
  if (!namespace && !isComplete) return ''
  const name = key.slice(dot + 1)
  if (!namespace || !Object.hasOwn(namespace, name)) {
    log('warn', `[i18n] 缺少翻译: ${key}`)
    return key
  }
  return formFor(namespace[name]!, params).replace(/\{(\w+)\}/g, (placeholder, param: string) =>
    Object.hasOwn(params, param) ? String(params[param] ?? placeholder) : placeholder,
  )
}
