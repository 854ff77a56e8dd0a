/** The hours that were worked, as somebody types them. */
import { ref, type Ref } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import type { WorkOrder } from '@/types'
import { translate as t } from '@/utils/i18n'
import { showSizedToast } from '@/utils/text/sized-toast'
import { plainDigits, typedNumber } from '@/utils/text/typed-number'

const unit = /(\d)\s*(h|hrs?|hours?|个?[小工]?时|時間)$/i

/** None for an empty field, null for what is no number of hours: "90 min" would be 90. */
export function readHours(text: string): number | undefined | null {
  if (!text.trim()) return undefined
  const hours = typedNumber(plainDigits(text).replace(',', '.').replace(unit, '$1'))
  return Number.isNaN(hours) ? null : hours
}

export interface HoursQuestion {
  message: string
  /** None where no order takes hours: then nobody is asked for them. */
  hint?: string
  text?: Ref<string>
}

/** Asks whether to submit, and for the hours. False when the user declined. */
export async function askHours({
  message,
  hint,
  text = ref(''),
}: HoursQuestion): Promise<{ hours?: number } | false> {
  const answer = await confirm({
    title: t('inspection.confirmSubmitTitle'),
    message,
    input: hint
      ? {
          label: t('inspection.actualHoursLabel'),
          placeholder: t('inspection.actualHoursPlaceholder'),
          hint,
          decimal: true,
          text,
        }
      : undefined,
    run: async (typed) => {
      if (readHours(typed) !== null) return true
      showSizedToast(t('inspection.invalidHours'))
      return false
    },
  })
  return answer === false ? false : { hours: readHours(answer) ?? undefined }
}

/** What a success adds when other hours stand in the order than were entered: a colleague has submitted it before. */
export function otherHours(order: WorkOrder | null | undefined, entered: number | undefined): string {
  const hours = order?.actual_hours as number | string | null | undefined
  if (entered === undefined || (hours ?? '') === '' || Number(hours) === entered) return ''
  return ` · ${t('inspection.hoursOnRecord', { hours })}`
}
