/** Whether a code that somebody gives a new equipment is taken. */
import { ref, type Ref } from 'vue'
import { useLatest } from '@/composables/reading/latest'
import { scanCode } from '@/composables/asking/scan'
import type { Page } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { decodeScanned } from '@/records/equipment-label'
import { getEquipment } from '@/utils/api'
import { failureText, statusOf } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import type { EquipmentForm } from './record'

/**
 * '' means that nothing is known: not checked yet, changed since, or not to be seen by this user.
 */
type CodeStatus = 'ok' | 'dup' | ''

export function useCodeCheck(form: Ref<EquipmentForm>, page: Pick<Page, 'isTop'>) {
  const status = ref<CodeStatus>('')
  const checking = ref(false)
  const latest = useLatest()
  // A reply may come when another screen covers the page; then nothing is said.
  const say = (text: string) => page.isTop() && toast(text)

  function write(code: string): void {
    // A check still running was for the old code, so its reply must not mark the new one. That
    // check returns early and never resets `checking`, hence the reset here.
    latest.drop()
    checking.value = false
    status.value = ''
    form.value.equipment_id = code
  }

  async function check(): Promise<void> {
    const code = form.value.equipment_id.trim()
    if (!code) return
    const isCurrent = latest.start()
    checking.value = true
    const found = await look(code)
    if (!isCurrent()) return
    checking.value = false
    // A string is a verdict, '' included; an object carries a failure and leaves the status as it
    // was.
    if (typeof found === 'string') status.value = found
    else say(failureText(found.error, t('equipmentForm.checkFailed')))
    if (found === '') say(t('equipmentForm.codePermissionHint'))
  }

  return {
    status,
    checking,
    write,
    check,
    async scan(): Promise<void> {
      const code = await scanCode({ empty: '', failed: t('equipmentForm.scanFailed') })
      if (!code) return
      // The code has to be written first, as `check` reads it from the form.
      write(decodeScanned(code))
      await check()
    },
  }
}

/** '' when the user may not see what bears the code: then the server checks it on saving. */
async function look(code: string): Promise<CodeStatus | { error: unknown }> {
  // Finding the equipment means the code is taken, and only a 404 proves it free. Other failures,
  // except 403, are handed back rather than thrown.
  try {
    await getEquipment(code)
    return 'dup'
  } catch (error) {
    if (statusOf(error) === 404) return 'ok'
    return statusOf(error) === 403 ? '' : { error }
  }
}
