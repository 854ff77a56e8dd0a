/*
 * Checks when the search for reports starts without a tap, with the request replaced by one that
 * finds a single report. The form is exchanged as a whole, as happens when a kept one is opened.
 */
import { flushPromises } from '@vue/test-utils'
import { effectScope, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import { apiRequest } from '@/utils/api'
import { emptyForm } from './form'
import { useSourceReports } from './source-reports'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest: vi.fn() }))

test('a form that comes with its customer looks for reports by itself, unless it has some', async () => {
  vi.mocked(apiRequest).mockResolvedValue({ items: [{ report_id: 'R-1' }] })
  const form = ref(emptyForm())
  // The scope stands in for a component, which the watcher would otherwise belong to.
  const reports = effectScope().run(() => useSourceReports(form, 'Q-1'))!
  const period = (choice: string) => ({ ...emptyForm().period, choice })
  form.value = { ...emptyForm(), period: period('C-1'), reports: [{ report_id: 'R-2' }] }
  await flushPromises()
  expect(apiRequest).not.toHaveBeenCalled()
  // Leaving out the last report starts the search. No row came from it, so nobody is asked.
  reports.toggle({ report_id: 'R-2' })
  await flushPromises()
  expect(reports.reports.value).toEqual([{ report_id: 'R-1' }])

  form.value = { ...emptyForm(), period: period('C-2') }
  await flushPromises()
  expect(reports.reports.value).toEqual([{ report_id: 'R-1' }])
})
