import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { usePage } from '@/platform/pages'
import { mountScreen } from '@/platform/test-screen'
import { toast } from '@/platform/toast'
import { apiRequest, getAggregateReport } from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import { RequestError } from '@/utils/server/request-error'
import { useReportActions } from './report-actions'
import { useShownReport } from './shown-report'

vi.mock('@/platform/toast')
vi.mock('@/utils/permissions', () => ({ can: () => true }))
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(async () => ({})),
  getApprovalHistory: vi.fn(async () => []),
  getAggregateReport: vi.fn(),
  getAggregateReportAbnormalItems: vi.fn(async () => ({ items: [] })),
}))

const counted = { report_id: 'AR-1', status: 'generated', is_stale: false, summary_json: { total_pass: 3 } }

test.each([
  ['tells a failure though the report had been counted before', counted, counted, '重算失败'],
  ['finds what was counted anew', { ...counted, is_stale: true }, counted, '已重新计算'],
])('a recalculation without a good answer %s', async (_, before, after, told) => {
  vi.mocked(getAggregateReport).mockResolvedValue(before)
  await ensureTexts()
  let foot!: ReturnType<typeof useReportActions>['foot']
  const view = defineComponent(() => {
    const shown = useShownReport('AR-1')
    foot = useReportActions(usePage('aggregate-report-detail'), shown).foot
    void shown.load()
    return () => h('div')
  })
  mountScreen(view, 'aggregate-report-detail', { id: 'AR-1' })
  await flushPromises()

  vi.mocked(apiRequest).mockImplementation(async (address) => {
    if (!address.endsWith('/recalculate')) return {}
    vi.mocked(getAggregateReport).mockResolvedValue(after)
    throw new RequestError('HTTP 500', 500)
  })
  void foot.value.find(({ text }) => text === '重算')!.run()
  await openQuestion.value!.answer(true)
  await flushPromises()
  expect(vi.mocked(toast).mock.lastCall![0]).toBe(told)
})
