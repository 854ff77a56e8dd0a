/*
 * Plays several tabs with several forms: each has its own text, scope and `tried`, and what one
 * learns of another goes through the draft in `OfflineStorage`. A test opens a form for a record,
 * types by setting `text`, then keeps, sends, drops or leaves, and often opens a fresh form to see
 * what was stored. Storage is emptied before each test, as several use the same draft, such as
 * `cost_WO-1`.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref, type EffectScope } from 'vue'
import { openQuestion } from '@/composables/asking/confirm'
import * as store from '@/platform/storage/store'
import { OfflineStorage } from '@/utils/offline-storage'
import { forgetSession } from '@/utils/session/session-headers'
import { useDraft } from './drafts'
import { newTried, useSureWrite } from './sure-write'

const signIn = (user: string, tenant = 'T-1') => {
  store.set('kalvio_user', JSON.stringify({ user_id: user }))
  store.set('kalvio_tenant_id', tenant)
}
const scopes: EffectScope[] = []
function openForm() {
  const text = ref('')
  const scope = effectScope()
  scopes.push(scope)
  const tried = newTried()
  const shown = vi.fn()
  const draft = scope.run(() =>
    useDraft({
      type: 'cost',
      tried,
      read: () => ({ text: text.value }),
      show(kept) {
        text.value = kept.text
        shown(kept)
      },
      // An empty text counts as nothing to lose: `keep` then deletes the draft instead of storing
      // it.
      isStarted: () => text.value !== '',
    }),
  )!
  // Leaving stops the scope, and what still waited for a pause in the typing is stored then.
  return { text, shown, draft, write: useSureWrite<string>(tried), leave: () => scope.stop() }
}
/**
 * Reads through a new form, as whoever is signed in by now. Without a draft `show` isn't called,
 * and the text stays ''.
 */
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
  // Lets the watcher see the typing and begin the pause. Without it `leave` would find no pause
  // waiting and store nothing.
  await Promise.resolve()
  // The session goes before anything is stored: `leave` still writes for the owner that `open`
  // noted in the place.
  forgetSession()
  form.leave()
  signIn('U-2')
  expect(await textOf('WO-1')).toBe('')
  signIn('U-1', 'T-2')
  expect(await textOf('WO-1')).toBe('')
  signIn('U-1')
  expect([await textOf('WO-2'), await textOf('WO-1')]).toEqual(['', 'crane hire'])
})

it('gives a form back what it held, and nothing of the tries to send it', async () => {
  const [first, second] = [openForm(), openForm()]
  await first.draft.open('WO-1')
  first.text.value = 'crane hire'
  await first.draft.keep()
  await second.draft.open('WO-1')
  // The stored draft has `tried` beside the text: `open` takes that out before it shows the rest.
  expect(second.shown).toHaveBeenCalledWith({ text: 'crane hire' })
})

it('asks before a form is sent that another tab has sent already, also when it was changed here since', async () => {
  const [first, second] = [openForm(), openForm()]
  await first.draft.open('new')
  first.text.value = 'night shift'
  await first.draft.keep()
  await second.draft.open('new')
  const send = () => second.draft.send(async () => 'sent')
  expect([second.text.value, await send()]).toEqual(['night shift', 'sent'])
  await first.draft.drop()
  second.text.value = 'night shift, crane 3'
  // Stores the draft anew, so looking for it is no longer enough: `edit` finds the old one gone
  // and sets `isTaken`, which stays after a no and is cleared by a yes.
  void second.draft.keep()
  for (const isWanted of [false, true]) {
    const asked = send()
    await vi.waitUntil(() => openQuestion.value)
    void openQuestion.value!.answer(isWanted)
    expect(await asked).toBe(isWanted ? 'sent' : undefined)
  }
  expect(await send()).toBe('sent')
})

it('lets no other tab send it before the phone has forgotten it', async () => {
  const { draft, text } = openForm()
  await draft.open('new')
  text.value = 'night shift'
  await draft.keep()
  let forgotten = () => {}
  const forgetting = vi
    .spyOn(OfflineStorage, 'deleteDraft')
    .mockReturnValueOnce(new Promise((resolve) => (forgotten = resolve)))
  const ended = vi.fn()
  // The work doesn't wait for `drop`, so it is `send` that has to wait for `dropping` before it
  // ends.
  const sending = draft.send(async () => void draft.drop()).then(ended)
  await vi.waitUntil(() => forgetting.mock.calls.length)
  await flushPromises()
  expect(ended).not.toHaveBeenCalled()
  forgotten()
  await sending
})

it('makes one record of a draft that is sent again from elsewhere while the server is silent', async () => {
  const records: string[] = []
  const find = async () => records.at(-1)
  const silent = vi.fn((): Promise<string> => new Promise(() => {}))
  const first = openForm()
  await first.draft.open('new')
  first.text.value = 'night shift'
  await first.draft.keep()
  const second = openForm()
  await second.draft.open('new')
  void first.draft.send(() => first.write('create', silent, find))
  await vi.waitUntil(() => silent.mock.calls.length)
  // Typing on doesn't make the phone forget what another tab has sent.
  second.text.value = 'night shift, crane 3'
  await second.draft.keep()
  const third = openForm()
  await third.draft.open('new')
  first.leave()

  const post = vi.fn(async () => 'R-2')
  const again = [second, third].map((form) => form.draft.send(() => form.write('create', post, find)))
  // Until then `find` answers undefined. 'R-1' can come only from there, as `post` would give
  // 'R-2'.
  setTimeout(() => records.push('R-1'), 500)
  expect([third.text.value, ...(await Promise.all(again))]).toEqual(['night shift, crane 3', 'R-1', 'R-1'])
  expect(post).not.toHaveBeenCalled()
})

it("doesn't take what another form of the same kind has sent for its own", async () => {
  const forms = [openForm(), openForm()]
  await Promise.all(forms.map(({ draft }) => draft.open('new')))
  // Both are stored as `cost_new`, but each form began with a `tried` of its own, and `isThis`
  // keeps them apart. With the first one's tries the second could find 'R-1' instead of posting.
  const sent = forms.map(({ text, draft, write }, at) => {
    text.value = `shift ${at}`
    const post = () => (at ? Promise.resolve('R-2') : new Promise<string>(() => {}))
    return draft.send(() => write('create', post, async () => 'R-1'))
  })
  expect(await sent[1]).toBe('R-2')
})

it('is gone once the server has it, whatever is emptied afterwards, and never overwrites what was begun anew', async () => {
  const form = openForm()
  await form.draft.open('WO-1')
  form.text.value = 'old'
  expect(await form.draft.keep()).toBe(true)
  const again = openForm()
  // Not awaited: 'new' is typed before the phone answers, so `open` finds the form begun, answers
  // false and doesn't show 'old'.
  const opened = again.draft.open('WO-1')
  again.text.value = 'new'
  expect([await opened, again.text.value]).toEqual([false, 'new'])
  await again.draft.drop()
  again.text.value = ''
  again.leave()
  expect(await textOf('WO-1')).toBe('')
})

it('keeps what was typed while the phone was still looking for an older draft', async () => {
  const form = openForm()
  let answer = (_: null) => {}
  vi.spyOn(OfflineStorage, 'getDraft').mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const opened = form.draft.open('WO-1')
  form.text.value = 'crane hire'
  // A `keep` that comes in this time has no place yet: it stores nothing and sets `isOwed`, and
  // `open` makes up for it after the answer.
  await new Promise((resolve) => setTimeout(resolve, 400))
  answer(null)
  await opened
  form.leave()
  expect(await textOf('WO-1')).toBe('crane hire')
})

it('leaves what was kept when the form is closed before it could show it', async () => {
  const form = openForm()
  await form.draft.open('WO-1')
  form.text.value = 'crane hire'
  await form.draft.keep()
  const again = openForm()
  const opened = again.draft.open('WO-1')
  // No place is set yet, so this deletes nothing from the phone.
  await again.draft.drop()
  await opened
  expect(await textOf('WO-1')).toBe('crane hire')
})

it('tells whether the phone has what is being sent', async () => {
  const { text, draft } = openForm()
  await draft.open('WO-9')
  text.value = 'crane hire'
  vi.spyOn(OfflineStorage, 'changeDraft').mockRejectedValueOnce(new Error('no room'))
  expect(await draft.keep()).toBe(false)
  expect(await draft.keep()).toBe(true)
})
