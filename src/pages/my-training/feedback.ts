/*
 * Holds the feedback form for one training record and sends it. Opening fills the form with
 * defaults and then looks for a draft of that course; sending successfully or closing clears the
 * record and drops the draft. After a failure the form stays open with what was entered.
 */
import { computed, reactive, shallowRef } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { useDraft } from '@/composables/writing/drafts'
import { toast } from '@/platform/messages/toast'
import type { TrainingRecord } from '@/records/training'
import { apiRequest } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { failureText, mayHaveArrived } from '@/utils/server/failure'
import { resolveTrainingLocale, t } from './texts'

type Difficulty = 'easy' | 'moderate' | 'hard'

/**
 * A function, so that the labels are translated anew at each call.
 */
export const difficultyOptions = (): { value: Difficulty; label: string }[] => [
  { value: 'easy', label: t('feedback.diffEasy') },
  { value: 'moderate', label: t('feedback.diffModerate') },
  { value: 'hard', label: t('feedback.diffHard') },
]

/**
 * Both the values of a fresh form and the measure for isChanged: a field added here is reset and
 * compared without further code.
 */
const untouched = { rating: 5, helpfulness: 5, difficulty_feel: 'moderate' as Difficulty, suggestion: '' }

export function useFeedback() {
  const feedbackRecord = shallowRef<TrainingRecord>()
  const feedbackForm = reactive({ course_id: '', ...untouched })
  const { busy, run, whenFree } = useBusy()
  const isChanged = computed(() =>
    Object.entries(untouched).some(([name, value]) => feedbackForm[name as keyof typeof untouched] !== value),
  )
  const draft = useDraft({
    type: 'feedback',
    read: () => ({ ...feedbackForm }),
    show: (kept) => Object.assign(feedbackForm, kept),
    isStarted: () => Boolean(feedbackRecord.value) && isChanged.value,
  })
  /** The server has it, or its user has thrown it away. */
  function closeFeedback(): void {
    // Without a record isStarted is false, so the form no longer counts as one worth keeping.
    feedbackRecord.value = undefined
    void draft.drop()
  }

  async function send(): Promise<void> {
    // A copy, with the language at the time of sending.
    const data = { ...feedbackForm, locale: resolveTrainingLocale() }
    try {
      await apiRequest('/api/v1/training/feedbacks', { method: 'POST', data })
      toast(t('feedback.thankyou'), { icon: 'success' })
      closeFeedback()
    } catch (error) {
      // Nobody can ask the server for it: whoever sends it again knows that it may be there twice.
      const isUnsure = mayHaveArrived(error)
      const fallback = translate('common.loadFailed')
      toast(isUnsure ? t('feedback.unsure') : failureText(error, fallback), {
        duration: isUnsure ? 4000 : undefined,
      })
    }
  }

  return {
    feedbackRecord,
    feedbackForm,
    submitting: busy,
    isChanged,
    openFeedback: whenFree((record: TrainingRecord) => {
      // The defaults overwrite whatever the record before has left in the shared form. This has to
      // come before the draft is opened, whose values would be lost otherwise.
      Object.assign(feedbackForm, untouched, { course_id: record.course_id ?? '' })
      feedbackRecord.value = record
      if (record.course_id) void draft.open(record.course_id)
    }),
    closeFeedback,
    submitFeedback: () =>
      run(async () => {
        // Without a course nothing is sent, and the form stays as it is.
        if (feedbackForm.course_id) await draft.send(send)
      }),
  }
}

export type Feedback = ReturnType<typeof useFeedback>
