/*
 * Checks which unsent comments are dropped once their requests are looked up. Drafts go through
 * the real offline storage; only the API and the permissions are mocked.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import * as store from '@/platform/storage/store'
import { getApproval } from '@/utils/api'
import { OfflineStorage } from '@/utils/offline-storage'
import { forgetDecidedComments } from './comments'

vi.mock('@/utils/api', () => ({ getApproval: vi.fn() }))
vi.mock('@/utils/permissions', () => ({ can: () => true }))

// The same id as the approver of the waiting step, so that request is still this user's to decide.
beforeEach(() => store.set('kalvio_user', '{"user_id":"U-1"}'))

it('forgets comments on what others have decided, and none that nobody could ask about', async () => {
  const waiting = {
    status: 'pending',
    current_step: 1,
    steps: [{ step_number: 1, approver_id: 'U-1', status: 'pending' }],
  }
  for (const id of ['decided', 'deleted', 'silent', 'waiting'])
    await OfflineStorage.saveDraft('approval', { comments: id }, `approval_${id}`)
  // A draft of another kind, which the clean-up must not touch.
  await OfflineStorage.saveDraft('inspection', {}, 'inspection_WO-1')
  vi.mocked(getApproval).mockImplementation(async (id) => {
    // Status 404 means the request is gone, so its comment goes too; an error without a status
    // proves nothing and keeps it.
    if (id === 'deleted') throw Object.assign(new Error('gone'), { status: 404 })
    if (id === 'silent') throw new Error('no answer')
    return id === 'waiting' ? waiting : { ...waiting, status: 'approved' }
  })
  expect(await forgetDecidedComments()).toBe(true)
  const left = (await OfflineStorage.getAllDrafts()).map(({ id }) => id)
  expect(left.sort()).toEqual(['approval_silent', 'approval_waiting', 'inspection_WO-1'])
  // The silent and the waiting one are asked about again, but neither is decided.
  expect(await forgetDecidedComments()).toBe(false)
})
