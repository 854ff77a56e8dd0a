/** The customer's stars for the service. */
import { computed, ref, watch } from 'vue'
import { addToOrders } from '@/components/close-form/close'
import { useBusy } from '@/composables/screen/busy'
import { useLoad } from '@/composables/reading/load'
import { useDraft } from '@/composables/writing/drafts'
import { pendingRows } from '@/composables/writing/offline-queue'
import { useSureWrite } from '@/composables/writing/sure-write'
import { toast } from '@/platform/messages/toast'
import type { WorkOrder } from '@/types'
import { getWorkOrder, rateWorkOrder } from '@/utils/api'
import { failureText, isRefusal, statusOf } from '@/utils/server/failure'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { soon } from '@/utils/within'
import { refusalWords } from '@/vocabulary/refusals'
import type { ShownOrder } from './order'

const t = (key: string) => translate(`workorderDetail.rating.${key}`)

export function useRating(shown: ShownOrder) {
  const stars = ref(0)
  const feedback = ref('')
  const { busy, run } = useBusy()
  const write = useSureWrite<Record<string, unknown> | null>()

  /** Given without a network, from the order's group. */
  const waiting = useLoad(() =>
    pendingRows<Partial<WorkOrder>>('rating', [shown.id], ({ timestamp }, body) => ({
      ...body,
      rated_at: new Date(timestamp).toISOString(),
      offline: true,
    })),
  )
  const given = computed(() => (shown.order.value?.rating ? shown.order.value : waiting.value.value?.at(-1)))

  const draft = useDraft({
    type: 'rating',
    read: () => ({ stars: stars.value, feedback: feedback.value }),
    show(kept) {
      stars.value = kept.stars
      feedback.value = kept.feedback
    },
    isStarted: () => isStarted(),
  })
  void draft.open(shown.id)

  function clear(): void {
    stars.value = 0
    feedback.value = ''
  }

  /** A colleague was faster, and their rating stands where the form was. */
  async function giveWay(title: string): Promise<void> {
    const text = feedback.value.trim()
    const isSaved = text === String(given.value?.feedback ?? '').trim()
    clear()
    if (text && !isSaved) await addToOrders([shown.id], { text }, { title, message: t('addFeedback') })
    void draft.drop()
  }
  const isStarted = () => stars.value > 0 || feedback.value.trim() !== ''
  watch(
    () => Boolean(given.value) && isStarted(),
    (isHidden) => isHidden && !busy.value && void giveWay(t('alreadyRated')),
  )

  async function send(): Promise<void> {
    void draft.keep()
    const body = { rating: stars.value, feedback: feedback.value || null }
    let reply: Record<string, unknown> | null
    try {
      reply = await write(
        JSON.stringify(body),
        () => rateWorkOrder(shown.id, body),
        async () => {
          const now = await getWorkOrder(shown.id)
          // A colleague may have given as many stars, with other words.
          const isOwn = Number(now?.rating) === body.rating && (now?.feedback || null) === body.feedback
          return isOwn ? now! : undefined
        },
      )
    } catch (error) {
      writeLog('error', 'pages/workorder-detail', '评价失败:', error)
      const text = failureText(error, t('ratingFailed'), { contains: refusalWords() })
      toast(text)
      if (!isRefusal(statusOf(error))) return
      // What is refused stays in the form, and what leaves with it needn't come back.
      void draft.drop()
      await soon(shown.renew())
      if (shown.order.value?.rating) await giveWay(text)
      return
    }
    shown.confirm({
      rating: body.rating,
      feedback: feedback.value,
      rated_at: reply?.rated_at ?? new Date().toISOString(),
      status: String(reply?.status || 'rated'),
    })
    clear()
    void draft.drop()
    toast(t('ratingSuccess'), { icon: 'success' })
  }

  return {
    given,
    renew: waiting.renew,
    isStarted,
    /** Its user has thrown it away. */
    discard: draft.drop,
    stars,
    feedback,
    busy,
    async submit(): Promise<void> {
      if (stars.value < 1) toast(t('selectRating'))
      else await run(send)
    },
  }
}
export type Rating = ReturnType<typeof useRating>
