/** Verdicts, findings and risks of an inspection. */
import { vocabulary } from './vocabulary'
import { asText } from '@/utils/text/as-text'
import { isOneOf, loose } from './word'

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
export const inspectionOption = vocabulary({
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
})

export type Verdict = 'normal' | 'wear' | 'replace' | 'na'

export const verdict = vocabulary<Verdict>({
  normal: { key: 'inspection.verdictNormal', tone: 'success' },
  wear: { key: 'inspection.verdictWear', tone: 'amber' },
  replace: { key: 'inspection.verdictReplace', tone: 'danger' },
  na: { key: 'inspection.verdictNa', tone: 'neutral' },
})

/** Findings beside the checklist, in the order in which they are offered. */
export const findingSeverity = vocabulary({
  minor: { key: 'inspection.severityLow', tone: 'cyan' },
  moderate: { key: 'inspection.severityMedium', tone: 'cyan' },
  critical: { key: 'inspection.severityHigh', tone: 'danger' },
  urgent: { key: 'inspection.severityCritical', tone: 'amber' },
})

export const riskLevel = vocabulary(
  {
    low: { key: 'workorderDetail.riskLevels.low', tone: 'success-strong' },
    medium: { key: 'workorderDetail.riskLevels.medium', tone: 'amber' },
    high: { key: 'workorderDetail.riskLevels.high', tone: 'critical' },
    critical: { key: 'workorderDetail.riskLevels.critical', tone: 'danger-strong' },
  },
  { form: loose },
)

export const riskCategory = vocabulary(
  {
    electrical: { key: 'workorderDetail.risks.electrical' },
    mechanical: { key: 'workorderDetail.risks.mechanical' },
    height: { key: 'workorderDetail.risks.height', sent: ['work_at_height', 'high_altitude'] },
    hot_work: { key: 'workorderDetail.risks.hotWork', sent: ['hotwork'] },
    confined_space: { key: 'workorderDetail.risks.confinedSpace', sent: ['confinedspace'] },
    chemical: { key: 'workorderDetail.risks.chemical' },
    lifting: { key: 'workorderDetail.risks.lifting' },
    precision: { key: 'workorderDetail.risks.precision' },
    pressure: { key: 'workorderDetail.risks.pressure', sent: ['pressure_vessel'] },
    radiation: { key: 'workorderDetail.risks.radiation' },
    other: { key: 'workorderDetail.risks.other' },
  },
  { form: (sent) => loose(sent).replace(/[\s-]+/g, '_') },
)
