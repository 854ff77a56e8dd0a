import { mount } from '@vue/test-utils'
import { beforeAll, expect, it } from 'vitest'
import { effectScope } from 'vue'
import { sendOrQueue } from '@/composables/writing/offline-queue'
import * as store from '@/platform/storage/store'
import { ensureTexts } from '@/utils/i18n'
import { OfflineStorage } from '@/utils/offline-storage'
import { useOrder } from './order'
import { useRating } from './rating'
import RatingSection from './RatingSection.vue'

beforeAll(() => ensureTexts())

it('shows a rating that still waits on the phone in place of the form, until it is gone', async () => {
  store.set('kalvio_permissions', '["workorder:rate"]')
  const body = { rating: 4, feedback: '等了两天' }
  await sendOrQueue(null, { url: '/api/v1/work-orders/WO-1/rate', body, type: 'rating', workOrderId: 'WO-1' })
  const scope = effectScope()
  const { shown, rating } = scope.run(() => {
    const order = useOrder('WO-1')
    return { shown: order, rating: useRating(order) }
  })!
  shown.load.set({ work_order_id: 'WO-1', status: 'completed' })
  const card = mount(RatingSection, { props: { shown, rating } })
  await rating.renew()
  expect(card.text()).toMatch(/4分.*离线.*等了两天/)
  expect(card.find('textarea').exists()).toBe(false)
  await OfflineStorage.clearAll()
  await rating.renew()
  expect(card.find('textarea').exists()).toBe(true)
  card.unmount()
  scope.stop()
})
