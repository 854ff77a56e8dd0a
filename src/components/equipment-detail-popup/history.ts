/** The rows and figures of an equipment's history. */
import type { HistoryRow, HistoryTab } from '@/composables/overlay-host/equipment-popup'
import type { HistorySummary } from '@/utils/api'
import { asWritten, grouped } from '@/utils/text/format'
import { getCurrentLocale, translate as t } from '@/utils/i18n'
import { firstText } from '@/utils/server/replies'
import { historyStatus } from '@/vocabulary/order-status'
import type { Tag } from '@/vocabulary/vocabulary'

/** A Chinese reader sees Chinese words as they came. */
export function rowTag({ status }: HistoryRow): Tag {
  const sent = String(status ?? '').trim()
  const tag = historyStatus.tag(sent)
  const stands = getCurrentLocale() === 'zh-CN' && !/[a-z]/i.test(sent)
  return { ...tag, text: (stands ? sent : tag.text) || '-' }
}

/** The order that used a part heads its row; the part stands below, by its number rather than its name. */
export function partTitles(row: HistoryRow): { title: string; part: string } {
  const title = firstText(row, ['work_order_title', 'part_name', 'part_id']) || '-'
  const names = [firstText(row, ['part_id']), firstText(row, ['part_name'])].filter(Boolean)
  return { title, part: names.find((name) => name !== title) ?? names[0] ?? '-' }
}

export const cost = (value: unknown): string => `¥${grouped(value)}`

export interface Figure {
  label: string
  value: string
}

/** Figures that the server hasn't told are "-", not 0. */
export function summaryFigures(tab: HistoryTab, summary: HistorySummary): Figure[] {
  const name = {
    maintenance: 'maintenance_summary',
    repair: 'repair_summary',
    spare: 'spare_usage_summary',
  } as const
  type Counts = Record<string, string | number | null | undefined>
  const counts = summary[name[tab]] as Counts | null | undefined
  const figure = (key: string, value: string) => ({
    label: t(`equipment.${key}`),
    value: counts ? value : '-',
  })
  const total = figure('summaryTotal', String(counts?.total_count || 0))
  if (tab === 'spare') return [total, figure('summaryTotalCost', cost(counts?.total_cost))]
  return [
    total,
    figure('summaryThisYear', String(counts?.this_year_count || 0)),
    figure('summaryRecent', asWritten(counts?.last_date, 10) || '-'),
  ]
}
