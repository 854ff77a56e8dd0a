/*
 * Mounts the shown report together with its actions and checks which buttons are offered and what
 * is said after a recalculation that fails. open() sets the answers, mounts and hands back the
 * foot; recalculate() goes on from there, presses the button, confirms and returns the last
 * message. Since a failed request may still have done its work, the report that is read afterwards
 * decides which message is due.
 */
import { flushPromises } from '@vue/test-utils'
import { defineComponent, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { openQuestion } from '@/composables/asking/confirm'
import { usePage } from '@/platform/screens/pages'
import { mountScreen } from '@/platform/test-screen'
import { toast } from '@/platform/messages/toast'
import type { AggregateReport } from '@/types'
import { apiRequest, getAggregateReport } from '@/utils/api'
import { ensureTexts } from '@/utils/i18n'
import { RequestError } from '@/utils/server/request-error'
import { useReportActions } from './report-actions'
import { useShownReport } from './shown-report'

vi.mock('@/platform/messages/toast')
// With all rights granted, what is offered depends on the report and its approval alone.
vi.mock('@/utils/permissions', () => ({ can: () => true }))
vi.mock('@/utils/api', async (original) => ({
  ...(await original<object>()),
  apiRequest: vi.fn(async () => ({})),
  getApprovalHistory: vi.fn(async () => []),
  getAggregateReport: vi.fn(),
  getAggregateReportAbnormalItems: vi.fn(async () => ({ rows: [] })),
}))

const counted = { report_id: 'AR-1', status: 'generated', is_stale: false, summary_json: { total_pass: 3 } }

/** Answers what its screen offers. */
async function open(report: AggregateReport, approval = {}) {
  await ensureTexts()
  vi.mocked(getAggregateReport).mockResolvedValue(report)
  vi.mocked(apiRequest).mockResolvedValue(approval)
  let foot!: ReturnType<typeof useReportActions>['foot']
  const view = defineComponent(() => {
    const shown = useShownReport('AR-1')
    foot = useReportActions(usePage('aggregate-report-detail'), shown).foot
    void shown.load()
    return () => h('div')
  })
  mountScreen(view, 'aggregate-report-detail', { id: 'AR-1' })
  await flushPromises()
  return foot
}

/** Answers what its user is told. */
async function recalculate(failure: RequestError, { before = counted, approval = {} } = {}) {
  const foot = await open(before)
  // Set after open(), which has to see a report without an approval, or the button wouldn't be
  // there. The recalculation changes what is read next and then fails, as if its answer had been
  // lost.
  vi.mocked(apiRequest).mockImplementation(async (address) => {
    if (!address.endsWith('/recalculate')) return approval
    vi.mocked(getAggregateReport).mockResolvedValue(counted)
    throw failure
  })
  void foot.value.find(({ text }) => text === '重算')!.run()
  await openQuestion.value!.answer(true)
  await flushPromises()
  return vi.mocked(toast).mock.lastCall![0]
}

// In the first case the report reads the same before and after, so nothing proves a recalculation.
// In the second is_stale goes from true to false, which does.
test('a recalculation without a good answer counts only when the report says something else by now', async () => {
  const error = new RequestError('HTTP 500', 500)
  expect(await recalculate(error)).toBe('重算失败')
  expect(await recalculate(error, { before: { ...counted, is_stale: true } })).toBe('已重新计算')
})

test('a conflict is called an approval only when there is one under way', async () => {
  const error = new RequestError('已归档', 409)
  expect(await recalculate(error)).toBe('已归档')
  expect(await recalculate(error, { approval: { approval_status: 'pending' } })).toBe('审批中，暂不可操作')
})

// The one action left is the export. Back with its submitter, a report can also be submitted,
// recalculated and deleted.
test.each([
  ['pending', 1],
  ['returned_to_node', 1],
  ['returned_to_submitter', 4],
])('what can be done about a report whose approval is %s: %i', async (approval_status, count) => {
  expect((await open(counted, { approval_status })).value).toHaveLength(count)
})
