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

/** Options are stored in Chinese, those of the built-in checklist in any language. Others are shown as they are. */
export const inspectionOption = vocabulary({
  正常: { key: 'inspection.normal', sent: ['Normal'] },
  异常: { key: 'inspection.abnormal', sent: ['Abnormal', '異常'] },
  合格: { key: 'inspection.optionQualified' },
  不合格: { key: 'inspection.optionUnqualified' },
  已停机: { key: 'inspection.optionStopped', sent: ['Stopped', '停止中'] },
  完好: { key: 'inspection.optionGood', sent: ['Good'] },
  // The Japanese word for it is a Chinese one, too, and many checklists offer that.
  良好: { key: 'inspection.optionFine' },
  需修复: { key: 'inspection.optionNeedRepair', sent: ['Need Repair', '修理必要'] },
  不适用: { key: 'inspection.optionNA', sent: ['N/A', '該当なし'] },
  整洁: { key: 'inspection.optionClean', sent: ['Clean', '整頓済み'] },
  需清理: { key: 'inspection.optionNeedClean', sent: ['Need Cleaning', '清掃必要'] },
  是: { key: 'inspection.yes' },
  否: { key: 'inspection.no' },
})

/** The verdict that choosing an option stands for; null for a word that says neither good nor bad. */
export function optionVerdict(value: unknown): 'normal' | 'wear' | 'replace' | null {
  const text = asText(value)
  const outcome = optionOutcome(text)
  if (outcome === 'pass' || text === 'OK' || inspectionOption.is(text, '完好', '良好', '整洁'))
    return 'normal'
  if (outcome === 'fail' || text === 'NG') return 'replace'
  return inspectionOption.is(text, '需修复', '需清理') ? 'wear' : null
}

/** An option that says that the check doesn't apply. */
export const isNotApplicable = (value: unknown): boolean =>
  isOneOf(value, ['不适用', 'n/a', 'na', '該当なし'], { trim: true, anyCase: true })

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

/** What a finding is about. It is stored as the text that was tapped, in the language of whoever did. */
export const findingCategory = vocabulary({
  电气: { key: 'inspection.catElectrical', sent: ['Electrical', '電気'] },
  机械: { key: 'inspection.catMechanical', sent: ['Mechanical', '機械'] },
  液压: { key: 'inspection.catHydraulic', sent: ['Hydraulic', '油圧'] },
  安全隐患: { key: 'inspection.catSafetyHazard', sent: ['Safety Hazard', '安全リスク'] },
  环境: { key: 'inspection.catEnvironmental', sent: ['Environment', '環境'] },
  其他: { key: 'inspection.catOther', sent: ['Other', 'その他'] },
  未分类: { key: 'inspection.uncategorized', sent: ['Uncategorized', '未分類'] },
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
