/** Verdicts, findings and risks of an inspection. */
import type { Locale } from '@/types'
import type { Label, Labels } from './label'
import { asText, isOneOf } from './word'

const passVerdictValues = [
  '正常',
  '合格',
  '是',
  'Normal',
  'Pass',
  'Yes',
  'pass',
  'true',
  'はい',
  '✓ 合格',
  '✓ Pass',
]
const failVerdictValues = [
  '异常',
  '不合格',
  '否',
  'Abnormal',
  'Fail',
  'No',
  'fail',
  'false',
  '異常',
  'いいえ',
  '✗ 不合格',
  '✗ Fail',
]
/** The outcome that an option stands for, to the letter; null for a neutral one. */
export function optionOutcome(value: unknown): 'pass' | 'fail' | null {
  const text = asText(value)
  if (passVerdictValues.includes(text)) return 'pass'
  return failVerdictValues.includes(text) ? 'fail' : null
}

const goodWords = ['OK', '完好', '整洁', 'Good', 'Clean', '良好', '整頓済み']
const flawedWords = ['需修复', '需清理', 'Need Repair', 'Need Cleaning', '修理必要', '清掃必要']

/** The verdict that choosing an option stands for; null for a word that says neither good nor bad. */
export function optionVerdict(value: unknown): 'normal' | 'wear' | 'replace' | null {
  const text = asText(value)
  const outcome = optionOutcome(text)
  if (outcome === 'pass' || goodWords.includes(text)) return 'normal'
  if (outcome === 'fail' || text === 'NG') return 'replace'
  return flawedWords.includes(text) ? 'wear' : null
}

/** An option that says that the check doesn't apply. */
export const isNotApplicable = (value: unknown): boolean =>
  isOneOf(value, ['不适用', 'n/a', 'na', '該当なし'], { trim: true, anyCase: true })

/** Options are stored in Chinese; these are translated, others shown as they are. */
export const inspectionOptionLabelKeys: Labels = {
  正常: { key: 'inspection.normal' },
  异常: { key: 'inspection.abnormal' },
  合格: { key: 'inspection.optionQualified' },
  不合格: { key: 'inspection.optionUnqualified' },
  已停机: { key: 'inspection.optionStopped' },
  完好: { key: 'inspection.optionGood' },
  需修复: { key: 'inspection.optionNeedRepair' },
  不适用: { key: 'inspection.optionNA' },
  整洁: { key: 'inspection.optionClean' },
  需清理: { key: 'inspection.optionNeedClean' },
  是: { key: 'inspection.yes' },
  否: { key: 'inspection.no' },
}

export type Verdict = 'normal' | 'wear' | 'replace' | 'na'

export const verdictLabels: Readonly<Record<Verdict, Label>> = {
  normal: { key: 'inspection.verdictNormal', tone: 'success' },
  wear: { key: 'inspection.verdictWear', tone: 'amber' },
  replace: { key: 'inspection.verdictReplace', tone: 'danger' },
  na: { key: 'inspection.verdictNa', tone: 'neutral' },
}

/** Findings beside the checklist, in the order in which they are offered. */
export const findingSeverities = [
  { value: 'minor', key: 'inspection.severityLow', tone: 'cyan' },
  { value: 'moderate', key: 'inspection.severityMedium', tone: 'cyan' },
  { value: 'critical', key: 'inspection.severityHigh', tone: 'danger' },
  { value: 'urgent', key: 'inspection.severityCritical', tone: 'amber' },
] as const

export const riskLevelLabels: Labels = {
  low: { key: 'workorderDetail.riskLevels.low', tone: 'success-strong' },
  medium: { key: 'workorderDetail.riskLevels.medium', tone: 'amber' },
  high: { key: 'workorderDetail.riskLevels.high', tone: 'critical' },
  critical: { key: 'workorderDetail.riskLevels.critical', tone: 'danger-strong' },
}

const riskCategories: Readonly<Record<string, Readonly<Record<Locale, string>>>> = {
  electrical: { 'zh-CN': '电气作业', en: 'Electrical Work', ja: '電気作業' },
  mechanical: { 'zh-CN': '机械作业', en: 'Mechanical Work', ja: '機械作業' },
  height: { 'zh-CN': '高处作业', en: 'Work at Height', ja: '高所作業' },
  hot_work: { 'zh-CN': '动火作业', en: 'Hot Work', ja: '火気作業' },
  confined_space: { 'zh-CN': '受限空间', en: 'Confined Space', ja: '閉鎖空間作業' },
  chemical: { 'zh-CN': '化学品作业', en: 'Chemical Work', ja: '化学品作業' },
  lifting: { 'zh-CN': '起重吊装', en: 'Lifting Operation', ja: '揚重作業' },
  precision: { 'zh-CN': '精密装配', en: 'Precision Assembly', ja: '精密組立' },
  pressure: { 'zh-CN': '压力容器', en: 'Pressure Vessel', ja: '圧力容器' },
  radiation: { 'zh-CN': '辐射作业', en: 'Radiation Work', ja: '放射線作業' },
  other: { 'zh-CN': '其他', en: 'Other', ja: 'その他' },
}
const riskAliases: Readonly<Record<string, string>> = {
  work_at_height: 'height',
  high_altitude: 'height',
  hotwork: 'hot_work',
  confinedspace: 'confined_space',
  pressure_vessel: 'pressure',
}

/** A risk category in words. The work order detail also reads other spellings of the codes. */
export function riskCategoryLabel(category: unknown, locale: Locale, { aliases = false } = {}): string {
  let code = asText(category, true).toLowerCase()
  if (aliases) {
    code = code.replace(/[\s-]+/g, '_')
    code = Object.hasOwn(riskAliases, code) ? riskAliases[code]! : code
  }
  return Object.hasOwn(riskCategories, code) ? riskCategories[code]![locale] : asText(category)
}
