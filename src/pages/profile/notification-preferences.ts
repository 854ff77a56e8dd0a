/** Which notices the user wants, and when. The server keeps them and gets them back whole. */
import { computed, ref } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { useLatest } from '@/composables/reading/latest'
import { failureWords } from '@/composables/writing/failure-words'
import { useSureWrite } from '@/composables/writing/sure-write'
import { patience } from '@/platform/patience'
import { isCovered } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { apiRequest } from '@/utils/api'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'

/**
 * The records are open: names without a switch here are kept and sent back with the rest.
 */
export interface NotificationPreferences {
  channels: Record<string, boolean>
  categories: Record<string, boolean>
  /** "22:00", null when never set. */
  quiet_hours_start: string | null
  quiet_hours_end: string | null
}

const address = '/api/v1/notifications/preferences'

/** The order of the switches. What the server knows beyond these goes back as it came. */
export const switches = {
  channels: { in_app: 'inApp', email: 'email', wechat: 'wechat', push: 'push' },
  categories: {
    approval: 'approval',
    work_order: 'workOrder',
    dispatch: 'dispatch',
    alert: 'alert',
    system: 'system',
  },
}

/**
 * Fills the gaps in a reply with defaults. The reply is spread last, so its values win and unknown
 * names survive: `{ channels: { email: true } }` turns email on and leaves push at its default of
 * true. `websocket` has a default but no switch.
 */
export const normalizeNotificationPrefs = (
  reply: Partial<NotificationPreferences>,
): NotificationPreferences => ({
  channels: { in_app: true, websocket: true, email: false, wechat: false, push: true, ...reply.channels },
  categories: {
    approval: true,
    work_order: true,
    dispatch: true,
    alert: true,
    system: true,
    ...reply.categories,
  },
  quiet_hours_start: reply.quiet_hours_start ?? null,
  quiet_hours_end: reply.quiet_hours_end ?? null,
})

async function readPreferences(): Promise<Partial<NotificationPreferences>> {
  const reply = await apiRequest<Partial<NotificationPreferences>>(address)
  // A property of a string is just undefined, so without this check a reply of plain text would
  // pass for the defaults. `null` needs its own test because its type is "object" too.
  if (typeof reply !== 'object' || reply === null) throw new TypeError('no preferences')
  return reply
}

/** In one order, whatever the server has made of it. */
const written = ({ channels, categories, quiet_hours_start, quiet_hours_end }: NotificationPreferences) =>
  JSON.stringify([
    Object.entries(channels).toSorted(),
    Object.entries(categories).toSorted(),
    quiet_hours_start,
    quiet_hours_end,
  ])

/**
 * State and actions of the settings panel. `isChanged` compares `notifPrefs` with `saved` as text,
 * so a switch turned on and off again counts as no change. Before the first load `saved` is empty
 * and `isChanged` is true.
 */
export function usePreferences() {
  const notifPrefs = ref(normalizeNotificationPrefs({}))
  const isOpen = ref(false)
  /** As the server holds them. */
  const saved = ref('')
  const loads = useBusy()
  const saves = useBusy()
  const latest = useLatest()
  const write = useSureWrite<unknown>()
  const say = failureWords()
  const log = (text: string, error: unknown) =>
    writeLog('warn', 'pages/profile/profile', `[Profile] ${text}`, error)

  return {
    notifPrefs,
    isOpen,
    isChanged: computed(() => written(notifPrefs.value) !== saved.value),
    loading: loads.busy,
    saving: saves.busy,

    /** Opens only with what the server holds: saving defaults would overwrite it. */
    openNotificationSettings: saves.whenFree(() =>
      loads.run(async () => {
        // Taken before the request, so that an older reply can be told from the latest one.
        const isCurrent = latest.start()
        try {
          const reply = await readPreferences()
          // Its user didn't wait, and is at something else by now.
          if (!isCurrent() || isCovered()) return
          notifPrefs.value = normalizeNotificationPrefs(reply)
          // Made from the filled-in preferences, not from the bare reply: otherwise each default
          // that was added would look like a change by the user.
          saved.value = written(notifPrefs.value)
          isOpen.value = true
        } catch (error) {
          log('加载通知设置失败:', error)
          // An outdated read is logged but not told, as nobody waits for it.
          if (isCurrent()) toast(t('notification.loadFailed'))
        }
      }),
    ),

    saveNotificationSettings: () =>
      saves.run(async () => {
        try {
          const data = notifPrefs.value
          // The last function can tell whether the server already holds the data: it reads the
          // preferences back and compares both sides in the same filled-in, sorted form. A
          // mismatch gives `undefined` instead of `false`.
          await write(
            'preferences',
            () => apiRequest(address, { method: 'PUT', data, timeout: patience }),
            async () =>
              written(normalizeNotificationPrefs(await readPreferences())) === written(data) || undefined,
          )
          // Reached only when the write didn't throw; after a failure the panel stays open with
          // the user's choices. `saved` isn't renewed here, since the next opening reads it again.
          isOpen.value = false
          toast(t('notification.saveSuccess'), { icon: 'success' })
        } catch (error) {
          log('保存通知设置失败:', error)
          toast(say(error, t('notification.saveFailed')))
        }
      }),
  }
}

export type Preferences = ReturnType<typeof usePreferences>
