/** Questions and notices above everything else on a screen. `components/base/ConfirmHost.vue` draws them. */
import { computed, ref, shallowRef, type Ref } from 'vue'
import { toast } from '@/platform/messages/toast'
import { stack, whenTopCloses, type Screen } from '@/platform/screens/pages'
import { writeLog } from '@/utils/log'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { soon } from '@/utils/within'

interface ConfirmInput {
  label?: string
  hint?: string
  placeholder?: string
  /** Takes the cursor. A text is told when the field is empty; else its button is grey until then. */
  required?: boolean | string
  max?: number
  /** One line for a number. */
  decimal?: boolean
  /** Holds the text; give your own when it has to survive closing. */
  text?: Ref<string>
}

export interface ConfirmOptions {
  title: string
  /** The name of the row that it is about: the question covers the list. */
  about?: string
  message?: string
  ok?: string
  /** false for a notice, which has one button. */
  cancel?: string | false
  danger?: boolean
  /** False: a tap beside the dialog does nothing. */
  maskCloses?: boolean
  /** It may be closed as soon as `run` acts, not only when that takes long. After a failure it stays closed. */
  leaveAtOnce?: boolean
  input?: ConfirmInput
  /**
   * Acts while the dialog stands; it closes when this answers true. Nobody has to stand in front of a silent server: after
   * some seconds it may be closed all the same. What it does goes on, and the answer comes with its end; after a failure
   * the question is there again.
   */
  run?(text: string): Promise<boolean>
  /** Shown on the button while `run` acts. */
  busyText?: string
}

export interface Question extends ConfirmOptions {
  /** The screen that asks. The question hides and ends with it. */
  screen: Screen | undefined
  text: Ref<string>
  /** `run` is under way. */
  acting: Ref<boolean>
  answer(ok: boolean): Promise<void>
}

/**
 * For `run`, after a failure: whether nothing is left to confirm, since a colleague was faster. Else the question stays
 * for another try. `look` tells by the record as it is now.
 */
export async function isOvertaken(error: unknown, look: () => Promise<boolean>): Promise<boolean> {
  return isRefusal(statusOf(error)) && ((await soon(look())) ?? false)
}

/** In the order in which they were asked. */
const questions = shallowRef<readonly Question[]>([])

/** The first one of the screen on top. Those of a covered screen wait for its return. */
export const openQuestion = computed(
  () => questions.value.find(({ screen }) => screen === stack.value.at(-1)) ?? null,
)

/** The entered text ('' without a field), or false when the user declined or the screen was left. */
export function confirm(options: ConfirmOptions): Promise<string | false> {
  return new Promise((resolve) => {
    const screen = stack.value.at(-1)
    const text = options.input?.text ?? ref('')
    const acting = ref(false)
    let over = false
    let isLeft = false

    const stopWatching = whenTopCloses(() => close(false))

    const hide = () => (questions.value = questions.value.filter((other) => other !== own))
    function close(result: string | false): void {
      if (over) return
      over = true
      stopWatching()
      hide()
      resolve(result)
    }
    /** What failed while it was closed is asked once more, unless something else is asked by now. */
    function comeBack(): void {
      if (options.leaveAtOnce || questions.value.some((other) => other.screen === screen)) return close(false)
      isLeft = false
      questions.value = [...questions.value, own]
    }

    async function answer(ok: boolean): Promise<void> {
      if (over || (acting.value && ok)) return
      if (!ok && acting.value) {
        isLeft = true
        return void hide()
      }
      if (!ok) return close(false)
      const given = text.value.trim()
      const needed = options.input?.required
      if (needed && !given) return typeof needed === 'string' ? toast(needed) : undefined
      if (!options.run) return close(given)
      acting.value = true
      const done = await options.run(given).catch((error: unknown) => {
        writeLog('warn', 'composables/asking/confirm', '[Confirm] the action failed:', error)
        return false
      })
      if (over) return
      acting.value = false
      if (done) close(given)
      else if (isLeft) comeBack()
    }

    const own: Question = { ...options, screen, text, acting, answer }
    questions.value = [...questions.value, own]
  })
}
