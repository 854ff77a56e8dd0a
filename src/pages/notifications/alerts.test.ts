/*
 * Reads the same sensor alert three times through a faked apiRequest: once well, once without a
 * network and once refused.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { apiRequest } from '@/utils/api'
import { RequestError } from '@/utils/server/request-error'
import { useAlertDrawers } from './alerts'

vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest: vi.fn() }))

it('leaves an alert open that was read before, unless the server refuses it', async () => {
  const { sensor, sensorOpen, showSensorAlert, close } = effectScope().run(useAlertDrawers)!
  vi.mocked(apiRequest).mockResolvedValueOnce({ message: 'hot' })
  await showSensorAlert('SA-1')
  close()
  vi.mocked(apiRequest).mockRejectedValueOnce(new RequestError('no network'))
  await showSensorAlert('SA-1')
  expect([sensorOpen.value, sensor.value?.message]).toEqual([true, 'hot'])
  // The drawer closes only when no alert is held any more, so this also needs useLoad to drop what
  // it kept on a 403.
  vi.mocked(apiRequest).mockRejectedValueOnce(new RequestError('no right', 403))
  await showSensorAlert('SA-1')
  expect(sensorOpen.value).toBe(false)
})
