import { reactive, ref } from 'vue'
import { useBusy } from '@/composables/busy'
import { failureText, statusOf } from '@/utils/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { showSizedToast } from '@/utils/sized-toast'

const empty = { current: '', next: '', again: '' }
const leastLength = 6

/** The text key of what is wrong, '' when the server may see it. */
export function mistakeIn({ current, next, again }: typeof empty): string {
  if (!current) return 'profile.enterOldPassword'
  if (!next) return 'profile.enterNewPassword'
  if (next.length < leastLength) return 'profile.passwordMinLength'
  return next === again ? '' : 'profile.passwordMismatch'
}

export function usePasswordChange() {
  const entered = reactive({ ...empty })
  const isOpen = ref(false)
  const error = ref('')
  const { busy, run } = useBusy()

  /** No password stays behind, neither when it opens nor when it closes. */
  function show(open: boolean): void {
    Object.assign(entered, empty)
    error.value = ''
    isOpen.value = open
  }

  return {
    entered,
    isOpen,
    error,
    busy,
    open: () => show(true),
    close: () => show(false),
    change: () =>
      run(async () => {
        const mistake = mistakeIn(entered)
        error.value = mistake && t(mistake)
        if (mistake) return
        try {
          const data = { old_password: entered.current, new_password: entered.next }
          await MobileAuth.post('/api/v1/users/change-password', data)
          showSizedToast({ title: t('profile.passwordChangeSuccess'), icon: 'success' })
          show(false)
        } catch (failure) {
          // Never the failure itself: the server may have sent back what it got.
          const { message } = failure as Error
          writeLog('error', 'pages/profile/profile', '[Profile] 修改密码失败:', statusOf(failure), message)
          error.value = failureText(failure, { server: true, fallback: t('profile.passwordChangeFailed') })!
        }
      }),
  }
}

export type PasswordChange = ReturnType<typeof usePasswordChange>
