/*
 * Tests how `sendOrQueue` sorts the outcomes of a write, and what `pendingRows` and
 * `strikeArrived` then make of the stored entries. An answer gives `sent`, a refusal or a missing
 * sign-in gives `refused`, and silence or a server in trouble gives `queued`. The tests share one
 * queue, so the first one clears it and the second counts on finding it empty.
 */
import { beforeEach, expect, it } from 'vitest'
import * as store from '@/platform/storage/store'
import { OfflineStorage } from '@/utils/offline-storage'
import { pendingRows, sendOrQueue, strikeArrived } from './offline-queue'

beforeEach(() => void store.set('kalvio_token', 'token'))
/**
 * Without a status it stands for a request that got no answer.
 */
const refusal = (status?: number) => Object.assign(new Error('no'), { status })

const write = { url: '/x', body: { part_id: 'P' }, type: 'material', workOrderId: 'WO' } as const

it('strikes off one of two equal writes when the server lists one', async () => {
  const waiting = () => pendingRows('material', ['WO-2'], () => 1)
  const silent = () => Promise.reject(refusal())
  await sendOrQueue(silent, { ...write, workOrderId: 'WO-2', fields: ['part_id'] })
  await sendOrQueue(silent, { ...write, workOrderId: 'WO-2', fields: ['part_id'] })
  await strikeArrived('material', 'WO-2', { items: [] })
  expect(await waiting()).toHaveLength(2)
  // One listed record accounts for one write. The second, equal in all its fields, still waits, as
  // it may not have arrived.
  await strikeArrived('material', 'WO-2', {
    items: [{ part_id: 'P', created_at: new Date().toISOString() }],
  })
  expect(await waiting()).toHaveLength(1)
  await OfflineStorage.clearOfflineQueue()
})

it('queues what got no answer and hands back refusals', async () => {
  expect(await sendOrQueue(async () => 1, write)).toEqual({ sent: 1 })
  const refuse = (status?: number) => sendOrQueue(() => Promise.reject(refusal(status)), write)
  expect(await refuse(422)).toHaveProperty('refused')
  expect(await refuse(503)).toHaveProperty('queued')
  expect(await refuse()).toHaveProperty('queued')
  // With nobody signed in even a missing answer is handed back to the caller, and no entry stays
  // behind.
  store.remove('kalvio_token')
  expect(await refuse()).toHaveProperty('refused')
  const rows = await pendingRows('material', ['WO'], (_, body) => body.part_id)
  // The two that wait are the 503 and the first one without a status.
  expect(rows).toEqual(['P', 'P'])
  expect(await pendingRows('material', ['other'], () => 1)).toEqual([])

  // The app may be closed while it is on its way.
  await new Promise<void>((resolve) => {
    // `send` is called after the write was stored, and its promise stays open. So three entries
    // are stored, but two count as pending: the third is still being sent.
    void sendOrQueue(() => new Promise(() => resolve()), write)
  })
  expect(await OfflineStorage.getStorageInfo()).toMatchObject({ offlineQueue: { count: 3 } })
  expect(await OfflineStorage.getPendingRequests()).toHaveLength(2)
})
