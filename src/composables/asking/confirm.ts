/** Questions and notices above everything else on a screen. `components/base/ConfirmHost.vue` draws them. */
import { computed, readonly, ref, shallowRef, type Ref } from 'vue'
import { stack, whenTopCloses, type Screen } from '@/platform/pages'
import { writeLog } from '@/utils/log'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { soon } from '@/utils/within'

export interface ConfirmInput {
  label?: string
  hint?: string
  placeholder?: string
  required?: boolean
  max?: number
  /** One line for a number. */
  decimal?: boolean
  /** Holds the text; give your own when it has to survive closing. */
  text?: Ref<string>
}

export interface ConfirmOptions {
  title: string
  message?: string
  ok?: string
  /** false for a notice, which has one button. */
  cancel?: string | false
  danger?: boolean
  /** False: a tap beside the dialog does nothing. */
  maskCloses?: boolean
  /** May be closed while `run` acts; what it does goes on. */
  leavable?: boolean
  input?: ConfirmInput
  /** Acts while the dialog stands; it closes when this answers true. */
  run?(text: string): Promise<boolean>
  /** Shown on the button while `run` acts. */
  busyText?: string
}

export interface Question extends ConfirmOptions {
  /** The screen that asks. The question hides and ends with it. */
  screen: Screen | undefined
  text: Ref<string>
  answer(ok: boolean): Promise<void>
}

/**
 * For `run`, after a failure: whether nothing is left to confirm, since a colleague was faster. Else the question stays
 * for another try. `look` tells by the record as it is now.
 */
export async function isOvertaken(error: unknown, look: () => Promise<boolean>): Promise<boolean> {
  return isRefusal(statusOf(error)) && ((await soon(look())) ?? false)
}

const question = shallowRef<Question | null>(null)
const acting = ref(false)

export const openQuestion = computed(() => question.value)
export const isActing = readonly(acting)

const waiting: (() => void)[] = []

/** The entered text ('' without a field), or false when the user declined or the screen was left. */
export function confirm(options: ConfirmOptions): Promise<string | false> {
  return new Promise((resolve) => {
    const screen = stack.value.at(-1)
    const text = options.input?.text ?? ref('')
    let over = false

    const stopWatching = whenTopCloses(() => close(false))

    function close(result: string | false): void {
      if (over) return
      over = true
      stopWatching()
      const place = waiting.indexOf(show)
      if (place >= 0) waiting.splice(place, 1)
      if (question.value === own) {
        question.value = null
        acting.value = false
        waiting.shift()?.()
      }
      resolve(result)
    }

    async function answer(ok: boolean): Promise<void> {
      if (over || (acting.value && (ok || !options.leavable))) return
      if (!ok) return close(false)
      const given = text.value.trim()
      if (options.input?.required && !given) return
      if (!options.run) return close(given)
      acting.value = true
      const done = await options.run(given).catch((error: unknown) => {
        writeLog('warn', 'composables/asking/confirm', '[Confirm] the action failed:', error)
        return false
      })
      if (over) return
      acting.value = false
      if (done) close(given)
    }

    const own: Question = { ...options, screen, text, answer }
    const show = () => {
      question.value = own
    }
    if (question.value) waiting.push(show)
    else show()
  })
}
