/** What people wrote about an order. A note without a network waits on the phone. */
import { computed, ref, watch } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { useLoad } from '@/composables/reading/load'
import { useDraft } from '@/composables/writing/drafts'
import { pendingRows, strikeArrived } from '@/composables/writing/offline-queue'
import { notesAddress, sendNote } from '@/composables/writing/notes'
import { toast } from '@/platform/messages/toast'
import { apiRequest } from '@/utils/api'
import { failureText } from '@/utils/server/failure'
import { inFormWords } from '@/utils/server/request-error'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import type { noteType } from '@/vocabulary/order-forms'
import { noneWhenForbidden } from './order'

export interface Note {
  comment_id: string
  content: string
  comment_type: string
  user_name?: string
  created_at?: string
  /**
   * Set on the rows that still wait on the phone. Their comment_id is made from the id in the
   * queue, so row 7 becomes offline_7.
   */
  offline?: boolean
}
type NoteType = keyof typeof noteType.words

/**
 * Joins two lists, the notes that the server has and those that wait on the phone, with the form
 * for a new one. An unsent text is kept as a draft until the note is sent or thrown away.
 */
export function useNotes(orderId: string) {
  const isOpen = ref(false)
  const type = ref<NoteType | null>('general')
  const text = ref('')
  const { busy, run } = useBusy()
  // Spaces alone don't make a note that has been started.
  const isStarted = () => text.value.trim() !== ''
  const draft = useDraft({
    type: 'note',
    read: () => ({ type: type.value, text: text.value }),
    show(kept) {
      type.value = kept.type
      text.value = kept.text
    },
    isStarted,
  })
  // The kept draft is fetched at each opening; closing does nothing here.
  watch(isOpen, (isShown) => isShown && void draft.open(orderId))

  const sent = useLoad(
    async () => {
      const reply = await apiRequest<Note[] | null>(notesAddress(orderId)).catch(noneWhenForbidden)
      return Array.isArray(reply) ? reply : []
    },
    { kept: () => orderId && `notes on ${orderId}` },
  )
  // What has arrived is struck from the queue first, by comparison with the sent notes. Read the
  // other way round, a note could be shown twice, once as sent and once as waiting.
  const waiting = useLoad(async () => {
    await strikeArrived('comment', orderId, sent.value.value)
    return pendingRows<Note>('comment', [orderId], ({ id, metadata, timestamp }, body) => ({
      comment_id: `offline_${id}`,
      content: String(body.content ?? metadata.content ?? ''),
      comment_type: String(body.comment_type ?? metadata.commentType ?? 'general'),
      user_name: t('common.me'),
      created_at: new Date(timestamp).toISOString(),
      offline: true,
    }))
  })

  async function read(how: 'load' | 'renew'): Promise<void> {
    // Started but not awaited yet, so that the waiting notes appear without the network. They are
    // read once more after the reply, if there are any, because the comparison then has the fresh
    // list.
    const reading = sent[how]()
    await waiting.renew()
    await reading
    // Some of them may have turned out to have arrived.
    if (waiting.value.value?.length) await waiting.renew()
  }
  const load = () => read('load')
  const renew = () => read('renew')

  async function send(): Promise<void> {
    // Taken before the first await, to tell later whether the field still holds what was sent.
    const content = text.value
    const outcome = await sendNote(orderId, content, type.value ?? undefined, draft.drop)
    // There are three ends: refused keeps the form open with its text, queued tells that the note
    // is stored on the phone, and otherwise it has been added.
    if ('refused' in outcome) {
      // The text stays in the draft, so a refused note outlives the closing of the app.
      void draft.keep()
      writeLog('error', 'pages/workorder-detail', '添加备注失败:', outcome.refused)
      const names = { content: t('workorderDetail.noteContent'), comment_type: t('workorderDetail.noteType') }
      toast(failureText(inFormWords(outcome.refused, names), t('workorderDetail.noteAddFailed')))
      return
    }
    toast(t('queued' in outcome ? 'workorderDetail.savedOffline' : 'workorderDetail.noteAdded'), {
      icon: 'success',
    })
    // Something else may have been typed since a slow network was left alone.
    if (text.value === content) text.value = ''
    // Closes also when newer text was typed meanwhile; that text stays in the field.
    isOpen.value = false
  }

  return {
    isStarted,
    /** Its user has thrown it away. */
    discard: draft.drop,
    notes: computed(() => [...(sent.value.value ?? []), ...(waiting.value.value ?? [])]),
    isKnown: computed(() => sent.value.value !== undefined),
    failed: sent.failed,
    isOpen,
    type,
    text,
    busy,
    load,
    renew,
    // The draft stands between the button and send: if the same note has already gone out from
    // another tab, it asks first, and after a no nothing is sent.
    submit: () => run(() => draft.send(send)),
  }
}
export type Notes = ReturnType<typeof useNotes>
