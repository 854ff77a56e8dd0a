/*
 * Fills the database and the store with drafts, then checks which orders reach a mocked
 * sendQuietly and in what order.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { newScreen, stack } from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { OfflineStorage } from '@/utils/offline-storage'
import { sendInspectionsSoon } from './unsent-inspections'

const sendQuietly = vi.hoisted(() => vi.fn(async (_id: string) => true))
vi.mock('@/pages/inspection/opened', () => ({ sendQuietly }))

// The database in memory needs the other timers to keep running.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))

it('sends what only this phone has, once somebody is signed in, and nothing that nobody would take', async () => {
  await OfflineStorage.saveDraft('inspection', { checklist: [] }, 'inspection_WO-1')
  await OfflineStorage.saveDraft('inspection', { mark: { reason: 'locked' } }, 'inspection_marked')
  await OfflineStorage.saveDraft('inspection', { late: [{}] }, 'inspection_late')
  await OfflineStorage.saveDraft('finding', {}, 'finding_WO-1')
  store.set('inspection_draft_WO-2', '[]')
  const sent = () => sendQuietly.mock.calls.map(([id]) => id)

  // No screen is open yet, so this round sends nothing.
  sendInspectionsSoon()
  await vi.runAllTimersAsync()
  stack.value = [newScreen('index')]
  sendInspectionsSoon()
  // Restarts the three seconds of the call before, so both lead to one round.
  sendInspectionsSoon()
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  // Database drafts come first, then WO-2 from the store; the late one and the finding are left
  // out.
  await vi.waitFor(() => expect(sent()).toEqual(['WO-1', 'marked', 'WO-2']))
})
