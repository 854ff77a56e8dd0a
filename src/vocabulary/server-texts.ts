/**
 * Texts that the server composes of its own words and of names: "备件出库：Brake × 2", "知识库 · Cranes".
 * Its words stand in the user's language, names as they were given.
 */
import { getCurrentLocale, labelled, translate } from '@/utils/i18n'
import { asText } from '@/utils/text/as-text'

/** How such texts begin, and the key of what stands there in other languages. */
const beginnings: [words: RegExp, key: string][] = [
  // What an approval is called.
  [/^组合工单审批/, 'approval.titleGroup'],
  [/^工单审批/, 'approval.titleWorkOrder'],
  [/^备件出库(?=：)/, 'approval.typeSparePartOut'],
  // Its steps, and to whom it can go back.
  [/^重新提交$/, 'approval.resubmit'],
  [/^申请人(?= )/, 'approval.applicant'],
  // What was done about a work order, and by whom.
  [/^创建工单$/, 'inspectionCreate.createdSingle'],
  [/^开始处理$/, 'workorderDetail.startSuccess'],
  [/^完成工单$/, 'workorderDetail.completeSuccess'],
  [/^评价 (?<stars>\d) 星$/, 'workorderDetail.rating.given'],
  [/^系统$/, 'common.system'],
  // The usual shifts.
  [/^早班$/, 'shiftHandover.shiftMorning'],
  [/^中班$/, 'shiftHandover.shiftAfternoon'],
  [/^[晚夜]班$/, 'shiftHandover.shiftNight'],
  // Where a document comes from.
  [/^知识库(?= ·|$)/, 'workbench.favorite.targetTypes.knowledge'],
  [/^安全(?= ·|$)/, 'inspection.categorySafety'],
  [/^点检(?= ·|$)/, 'inspectionCreate.typeInspection'],
]

export function serverText(sent: unknown): string {
  const text = asText(sent)
  if (getCurrentLocale() === 'zh-CN') return text
  for (const [words, key] of beginnings) {
    const found = words.exec(text)
    if (!found) continue
    const beginning = translate(key, found.groups)
    const rest = text.slice(found[0].length)
    return /^[:：]/.test(rest) ? labelled(beginning, rest.slice(1).trim()) : beginning + rest
  }
  return text
}
