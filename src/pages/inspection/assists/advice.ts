/** Asks the server's documents what is known about a finding, and offers the answer as the item's text. */
import { computed, shallowRef } from 'vue'
import { useLoad } from '@/composables/reading/load'
import { failureText } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { showSizedToast } from '@/utils/text/sized-toast'
import { trimmed, type ChecklistItem } from '../checklist/item'
import type { InspectionCore } from '../screen'

/**
 * Nothing in a reply is relied on to be there, so readers of these fields use `?.` and a fallback.
 */
interface Answer {
  answer?: string
  sources?: { doc_name?: string; score?: number }[]
  quality_metrics?: { low_quality_warning?: boolean; avg_score?: number } | null
}

export function useAdvice({ order }: Pick<InspectionCore, 'order'>) {
  // A shallow ref keeps the caller's own item object, so `apply` writes straight into the
  // checklist.
  const item = shallowRef<ChecklistItem | null>(null)
  const reply = useLoad(
    async () => {
      const found = await MobileAuth.post<Answer | null>('/api/pdf-rag/ask', {
        question: item.value!.result_value,
        equipment_type: order.value?.equipment_type || null,
        top_k: 5,
        conversation_id: null,
      })
      // An empty body becomes a failure here. An object without `answer` passes instead, and
      // `content` then offers the retry text.
      if (!found) throw new Error('no answer')
      // A low quality warning only adds a toast; the answer is still returned and can be applied.
      if (found.quality_metrics?.low_quality_warning) {
        showSizedToast({ title: t('inspection.lowQualityRecommendation'), duration: 3000 })
      }
      return found
    },
    {
      about: () => item.value,
      failed: (error) => writeLog('warn', 'pages/inspection', '[Knowledge] no answer:', error),
    },
  )
  const failure = (error: unknown) =>
    failureText(error, t('inspection.getRecommendationFailed'), {
      status: { 401: t('inspection.loginExpired') },
      contains: [
        ['未配置', t('inspection.ragNotConfigured')],
        ['授权', t('inspection.loginExpired')],
      ],
      server: false,
    })

  function close(): void {
    item.value = null
    reply.clear()
  }

  return {
    item,
    reply: reply.value,
    loading: reply.loading,
    suggestion: computed(() => reply.value.value?.answer ?? ''),
    content: computed(() => {
      // The failure is looked at first. After that `||` treats an empty answer like a missing one,
      // so both give the retry text.
      if (reply.failed.value) return failure(reply.error.value)
      return reply.value.value?.answer || t('inspection.noRecommendationRetry')
    }),
    close,
    getKnowledgeRecommendation(about: ChecklistItem): void {
      // One character is too little to ask about: ' 漏 ' counts as 1 once trimmed and ends here
      // with a toast, without a request.
      if (trimmed(about.result_value).length < 2) {
        showSizedToast(t('inspection.enterContentFirst'))
        return
      }
      // Has to be set before `load`, because the request takes its question from `item.value`.
      item.value = about
      void reply.load()
    },
    apply(): void {
      // The answer replaces what was typed rather than being added to it. Without an answer the
      // item keeps its text and the panel just closes.
      if (item.value && reply.value.value?.answer) {
        item.value.result_value = reply.value.value.answer
        showSizedToast({ title: t('inspection.suggestionApplied'), icon: 'success' })
      }
      close()
    },
  }
}
export type Advice = ReturnType<typeof useAdvice>
