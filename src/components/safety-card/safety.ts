/** What endangers people at this work. Demands must not vanish, in whatever form or language they were sent. */
import type { Locale, WorkOrder } from '@/types'
import { isRecord } from '@/utils/server/replies'
import { riskCategory, riskLevel } from '@/vocabulary/inspection-words'
import type { Tone } from '@/vocabulary/tone'

const listOf = (value: unknown): string[] =>
  (Array.isArray(value) ? value : [value])
    .map((entry) => (entry === null || entry === undefined ? '' : String(entry).trim()))
    .filter(Boolean)

/** Several in one text are told apart. */
export const entriesOf = (value: unknown): string[] =>
  listOf(typeof value === 'string' ? value.split(/[\n\r,，、；;]/) : value)

/** In Chinese the plain field goes first, else the entry of the language; what is only there in another one is shown so. */
function localized(order: WorkOrder, field: string, locale: Locale, read = listOf): string[] {
  const plain = read(order[field])
  const map = order[`${field}_i18n`]
  if (!isRecord(map)) return plain
  const chinese = [map.zh, map['zh-CN']].map(read).find((list) => list.length) ?? []
  const own = locale === 'zh-CN' ? [] : read(map[locale])
  const others = Object.values(map).map(read)
  return [own, plain, chinese, ...others].find((list) => list.length) ?? []
}

export interface Safety {
  level: string
  sections: { key: string; tags?: string[]; text?: string }[]
}

export function toneOf({ level }: Safety): Tone {
  const read = riskLevel.read(level)
  return read === 'critical' ? 'danger' : read === 'high' ? 'high' : 'amber'
}

/** Null when nothing was said. */
export function safetyOf(order: WorkOrder, locale: Locale): Safety | null {
  const tags = (key: string, field: string) => ({ key, tags: localized(order, field, locale, entriesOf) })
  /** A permit or a system may have commas in its name. */
  const whole = (key: string, field: string) => ({ key, tags: localized(order, field, locale) })
  const text = (key: string, field: string) => ({ key, text: localized(order, field, locale).join('\n') })
  const level = String(order.risk_level ?? '').trim()
  const sections = [
    {
      key: 'riskCategories',
      tags: entriesOf(order.risk_categories).map((each) => riskCategory.tag(each).text),
    },
    tags('requiredPpe', 'required_ppe'),
    text('safetyNotes', 'safety_notes'),
    text('emergencyMeasures', 'emergency_measures'),
    whole('requiredApprovals', 'required_approvals'),
    whole('affectedSystems', 'affected_systems'),
  ].filter((section) => ('tags' in section ? section.tags.length : section.text))
  return level || sections.length ? { level, sections } : null
}
