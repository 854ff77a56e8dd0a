/*
 * Plays a purchase that the server refuses because a colleague was faster. The composable runs in
 * a mounted screen, its list loads one alert, and the question is confirmed twice: once while the
 * alert has no request, once after it has been linked.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import { mountScreen } from '@/platform/test-screen'
import { shownToast } from '@/platform/messages/toast'
import { RequestError } from '@/utils/server/request-error'
import { useAlerts } from './alerts'

const apiRequest = vi.hoisted(() => vi.fn())
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest }))

test('nothing is left to confirm once a colleague has bought for the same alert', async () => {
  let linked_pr: object | null = null
  // Writing is refused each time, while reading tells the linked_pr of that moment. So the same
  // refusal first leaves the question open and later closes it.
  apiRequest.mockImplementation(async (_: string, { method } = { method: 'GET' }) => {
    if (method === 'POST') throw new RequestError('bought already', 409)
    return { items: [{ id: 'A-1', status: 'active', linked_pr }] }
  })
  let alerts!: ReturnType<typeof useAlerts>
  const screen = mountScreen(
    defineComponent(() => ((alerts = useAlerts()), () => h('div'))),
    'inventory-alerts',
  )
  await flushPromises()
  // Not awaited yet: buy ends only when its question is closed.
  const asked = alerts.buy(alerts.list.rows.value[0]!)
  await openQuestion.value!.answer(true)
  expect(openQuestion.value).not.toBeNull()

  linked_pr = { request_id: 'PR-1' }
  await openQuestion.value!.answer(true)
  await asked
  expect([openQuestion.value, shownToast.value?.text]).toEqual([null, 'bought already'])
  screen.close()
})
