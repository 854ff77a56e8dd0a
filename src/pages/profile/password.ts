/*
 * Holds the state of a password form and carries one change through to the server. `mistakeIn`
 * stops bad input before anything is sent. What passes goes out through the sure write, which gets
 * `isChanged` as its means of finding out whether a change without an answer took effect. Success
 * empties and closes the form, while failure leaves it open with a text in `error`.
 */
import { onScopeDispose, reactive, ref } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { failureWords } from '@/composables/writing/failure-words'
import { useSureWrite } from '@/composables/writing/sure-write'
import { statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { requestVerification } from '@/utils/server/credentials'
import { inFormWords } from '@/utils/server/request-error'
import { showSizedToast } from '@/utils/text/sized-toast'

const empty = { oldPassword: '', newPassword: '', confirmPassword: '' }
const leastLength = 6

/** The text key of what is wrong, '' when the server may see it. */
export function mistakeIn({ oldPassword, newPassword, confirmPassword }: typeof empty): string {
  if (!oldPassword) return 'profile.enterOldPassword'
  if (!newPassword) return 'profile.enterNewPassword'
  if (newPassword.length < leastLength) return 'profile.passwordMinLength'
  return newPassword === confirmPassword ? '' : 'profile.passwordMismatch'
}

/** Whether the new one holds by now: who is told that it failed would stand before the next sign-in with the old one. */
async function isChanged(password: string): Promise<true | undefined> {
  // Without a stored username there is no account to try the new password on, so the question
  // stays open.
  const { username } = MobileAuth.getUser() ?? {}
  if (!username) return undefined
  try {
    await requestVerification({ username, password })
    return true
  } catch (error) {
    // A 401 means the new password does not open the account. Other failures tell neither way, so
    // they are thrown on.
    if (statusOf(error) === 401) return undefined
    throw error
  }
}

export function usePasswordChange() {
  const entered = reactive({ ...empty })
  const isOpen = ref(false)
  const error = ref('')
  const { busy, run, whenFree } = useBusy()
  const write = useSureWrite<unknown>()
  const say = failureWords()
  let isGone = false
  onScopeDispose(() => (isGone = true))

  /** No password stays behind, neither when it opens nor when it closes. */
  function show(open: boolean): void {
    // Assigning into the same reactive object keeps the reference that callers were given.
    Object.assign(entered, empty)
    error.value = ''
    isOpen.value = open
  }

  return {
    entered,
    isOpen,
    error,
    busy,
    showChangePassword: whenFree(() => show(true)),
    close: () => show(false),
    handleChangePassword: () =>
      run(async () => {
        const mistake = mistakeIn(entered)
        // An empty key yields an empty text, so a passed check also wipes the error of the last
        // attempt.
        error.value = mistake && t(mistake)
        if (mistake) return
        try {
          // Copied before the wait, because `close` empties `entered` even while the request runs,
          // and `isChanged` would then try an empty password.
          const { oldPassword: old_password, newPassword: new_password } = entered
          await write(
            'password',
            () => MobileAuth.post('/api/v1/users/change-password', { old_password, new_password }),
            () => isChanged(new_password),
          )
          showSizedToast({ title: t('profile.passwordChangeSuccess'), icon: 'success' })
          show(false)
        } catch (failure) {
          // Never the failure itself: the server may have sent back what it got.
          const { message } = failure as Error
          writeLog('error', 'pages/profile/profile', '[Profile] 修改密码失败:', statusOf(failure), message)
          const names = { old_password: t('profile.oldPassword'), new_password: t('profile.newPassword') }
          error.value = say(inFormWords(failure, names), t('profile.passwordChangeFailed'))
          // With the scope disposed, `error` may have nobody left to show it, so the text goes out
          // as a toast as well.
          if (isGone) showSizedToast(error.value)
        }
      }),
  }
}

export type PasswordChange = ReturnType<typeof usePasswordChange>
