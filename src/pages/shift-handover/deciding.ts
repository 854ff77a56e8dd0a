/** Submits a draft, or deletes it, once its user has confirmed. */
import { confirm, isOvertaken } from '@/composables/asking/confirm'
import { useSureWrite } from '@/composables/writing/sure-write'
import { failureWords } from '@/composables/writing/failure-words'
import { toast } from '@/platform/messages/toast'
import { apiRequest, getShiftHandover } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { path } from '@/utils/server/address'
import { orGone, orNull } from '@/utils/server/failure'
import { t, titleOf, type ShiftHandover } from './handovers'

/**
 * What differs between the two decisions; `decide` below is the same for both. The texts are keys
 * of this page, except `failed`, which is a full key for `translate`.
 */
const actions = {
  submit: {
    send: (id: string) => apiRequest(path`/api/v1/shift-handovers/${id}/submit`, { method: 'POST' }),
    isDone: async (id: string) => (await getShiftHandover(id)).status === 'submitted',
    title: 'confirmSubmitTitle',
    message: 'confirmSubmit',
    ok: 'confirmSubmitAction',
    done: 'submitSuccess',
    failed: 'common.saveFailed',
  },
  delete: {
    send: (id: string) => orGone(apiRequest(path`/api/v1/shift-handovers/${id}`, { method: 'DELETE' })),
    // A deletion is proved by absence: null in place of the handover counts as done.
    isDone: async (id: string) => (await orNull(getShiftHandover(id))) === null,
    title: 'confirmDeleteTitle',
    message: 'confirmDelete',
    ok: 'confirmDeleteAction',
    done: 'deleteSuccess',
    failed: 'common.deleteFailed',
  },
}
export type Decision = keyof typeof actions

/**
 * `done` is called only after the write has succeeded, with the id taken before the question was
 * asked, so a caller can still find the row of a handover that is deleted by then.
 */
export function useDeciding(done: (decision: Decision, id: string) => unknown) {
  const write = useSureWrite<true>()
  return async function decide(decision: Decision, handover: ShiftHandover): Promise<void> {
    const action = actions[decision]
    const id = handover.handover_id
    await confirm({
      title: t(action.title),
      about: titleOf(handover),
      message: t(action.message),
      ok: t(action.ok),
      danger: decision === 'delete',
      busyText: translate('common.submitting'),
      async run() {
        const say = failureWords()
        try {
          // The key joins decision and id, as in "delete SH-1", so submitting and deleting the
          // same handover are different writes. The last function looks whether the decision has
          // taken effect already; it gives undefined instead of false, because not finding it done
          // is no result of the write.
          await write(
            `${decision} ${id}`,
            async () => {
              await action.send(id)
              return true
            },
            async () => (await action.isDone(id)) || undefined,
          )
        } catch (error) {
          writeLog('error', 'pages/shift-handover', `[Handover] ${decision}:`, error)
          toast(say(error, translate(action.failed)))
          // The failure has been told by now. The same look at the server is handed on here, so
          // that the answer to the question can depend on what has become of the handover
          // meanwhile.
          return isOvertaken(error, () => action.isDone(id))
        }
        toast(t(action.done), { icon: 'success' })
        done(decision, id)
        return true
      },
    })
  }
}
