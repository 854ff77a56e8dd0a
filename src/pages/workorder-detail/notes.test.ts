/*
 * Follows a note through closing, reopening, refusal and sending, with the real draft storage and
 * a mocked server. Each opening gets a scope of its own, which plays an app started anew or a
 * second tab. The last test looks at who may not read the notes.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import * as store from '@/platform/storage/store'
import { OfflineStorage } from '@/utils/offline-storage'
import { RequestError } from '@/utils/server/request-error'
import { useNotes } from './notes'

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this function by then.
 */
const apiRequest = vi.hoisted(() => vi.fn())
vi.mock('@/utils/api', async (original) => ({ ...(await original<object>()), apiRequest }))

beforeEach(() => {
  store.set('kalvio_token', 'T')
  store.set('kalvio_user', JSON.stringify({ user_id: 'U-1' }))
  return OfflineStorage.clearAll()
})

it('has a note again that was being written when the app was closed, until it is sent', async () => {
  const open = async () => {
    const scope = effectScope()
    const notes = scope.run(() => useNotes('WO-1'))!
    notes.isOpen.value = true
    // The draft is fetched by a watcher on isOpen, which runs by the next tick.
    await nextTick()
    await OfflineStorage.getAllDrafts()
    return { notes, close: () => scope.stop() }
  }
  const first = await open()
  first.notes.text.value = '制动器异响'
  await nextTick()
  first.close()

  const again = await open()
  await vi.waitFor(() => expect(again.notes.text.value).toBe('制动器异响'))
  // Opened before the note is sent, so this tab holds the same text as the other.
  const otherTab = await open()
  await vi.waitFor(() => expect(otherTab.notes.text.value).toBe('制动器异响'))
  apiRequest.mockRejectedValueOnce(new RequestError('too long', 422)).mockResolvedValue({})
  await again.notes.submit()
  // The refusal with a 422 leaves the draft where it was, so the second try below still has it.
  await vi.waitFor(async () => expect(await OfflineStorage.getAllDrafts()).toHaveLength(1))
  await again.notes.submit()
  expect(again.notes.text.value).toBe('')
  const calls = apiRequest.mock.calls.length
  // The note has gone out from the other tab by now, so this one asks first. After a no the number
  // of requests stays the same.
  const submitted = otherTab.notes.submit()
  await vi.waitFor(() => expect(openQuestion.value).not.toBeNull())
  void openQuestion.value!.answer(false)
  await submitted
  expect(apiRequest).toHaveBeenCalledTimes(calls)
  otherTab.notes.text.value = ''
  otherTab.close()
  again.close()
  await vi.waitFor(async () => expect(await OfflineStorage.getAllDrafts()).toEqual([]))
})

it('has no notes for who may not see them, and asks for no retry', async () => {
  apiRequest.mockRejectedValue(new RequestError('no', 403))
  const notes = effectScope().run(() => useNotes('WO-2'))!
  await notes.load()
  // A 403 makes the list known and empty, which is something else than not read yet.
  expect([notes.notes.value, notes.isKnown.value, notes.failed.value]).toEqual([[], true, false])
})
