import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref, type EffectScope } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import * as store from '@/platform/store'
import { OfflineStorage } from '@/utils/offline-storage'
import { forgetSession } from '@/utils/session/session-headers'
import { useDraft } from './drafts'

const signIn = (user: string, tenant = 'T-1') => {
  store.set('kalvio_user', JSON.stringify({ user_id: user }))
  store.set('kalvio_tenant_id', tenant)
}
const scopes: EffectScope[] = []
function openForm() {
  const text = ref('')
  const scope = effectScope()
  scopes.push(scope)
  const draft = scope.run(() =>
    useDraft({
      type: 'cost',
      read: () => ({ text: text.value }),
      show: (kept) => (text.value = kept.text),
      isStarted: () => text.value !== '',
    }),
  )!
  return { text, draft, leave: () => scope.stop() }
}
async function textOf(record: string): Promise<string> {
  const { text, draft, leave } = openForm()
  await draft.open(record)
  leave()
  return text.value
}

beforeEach(async () => {
  signIn('U-1')
  await OfflineStorage.clearAll()
})
afterEach(() => scopes.splice(0).forEach((scope) => scope.stop()))

it('brings back what a session that ended has thrown away, to its user and for its record only', async () => {
  const form = openForm()
  await form.draft.open('WO-1')
  form.text.value = 'crane hire'
  await Promise.resolve()
  forgetSession()
  form.leave()
  signIn('U-2')
  expect(await textOf('WO-1')).toBe('')
  signIn('U-1', 'T-2')
  expect(await textOf('WO-1')).toBe('')
  signIn('U-1')
  expect([await textOf('WO-2'), await textOf('WO-1')]).toEqual(['', 'crane hire'])
})

it('asks before a form is sent that another tab has sent already, also when it was changed here since', async () => {
  const [first, second] = [openForm(), openForm()]
  await first.draft.open('new')
  first.text.value = 'night shift'
  await first.draft.keep()
  await second.draft.open('new')
  expect([second.text.value, await second.draft.maySend()]).toEqual(['night shift', true])
  await first.draft.drop()
  second.text.value = 'night shift, crane 3'
  await second.draft.keep()
  for (const isWanted of [false, true]) {
    const asked = second.draft.maySend()
    await vi.waitUntil(() => openQuestion.value)
    void openQuestion.value!.answer(isWanted)
    expect(await asked).toBe(isWanted)
  }
  expect(await second.draft.maySend()).toBe(true)
})

it('is gone once the server has it, whatever is emptied afterwards, and never overwrites what was begun anew', async () => {
  const form = openForm()
  await form.draft.open('WO-1')
  form.text.value = 'old'
  expect(await form.draft.keep()).toBe(true)
  const again = openForm()
  const opened = again.draft.open('WO-1')
  again.text.value = 'new'
  expect([await opened, again.text.value]).toEqual([false, 'new'])
  await again.draft.drop()
  again.text.value = ''
  again.leave()
  expect(await textOf('WO-1')).toBe('')
})
