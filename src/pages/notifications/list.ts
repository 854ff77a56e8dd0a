/** The user's notifications, and which of them were read. */
import { computed, ref } from 'vue'
import { useConfirmed } from '@/composables/reading/confirmed'
import { useBusy } from '@/composables/screen/busy'
import { useSureWrite } from '@/composables/writing/sure-write'
import { usePagedList } from '@/composables/reading/paged-list'
import { loadNotifUnreadCount } from '@/notices/unread-count'
import { toast } from '@/platform/messages/toast'
import type { Notification } from '@/types'
import { query } from '@/utils/server/address'
import { apiRequest, getNotifications, markNotificationRead } from '@/utils/api'
import { failureText, statusOf } from '@/utils/server/failure'
import { readPage } from '@/utils/server/replies'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { currentOwner, isAtWork } from '@/utils/session/owner'

const tabKeys = {
  all: 'notification.tabs.all',
  approval: 'notification.tabs.approval',
  work_order: 'notification.tabs.workOrder',
  dispatch: 'notification.tabs.dispatch',
  alert: 'notification.tabs.alert',
}
export type Tab = keyof typeof tabKeys

const pageSize = 20
/**
 * Also used by readAll to look up what became of its request, so both ask for the same kind of
 * page.
 */
const ask = (page: number, category: Tab) =>
  getNotifications({ page, page_size: pageSize, category, excludeCategory: '' })

export function useNotifications() {
  const tab = ref<Tab>('all')
  // Ids are compared as strings, in case the server sends numbers.
  const idOf = ({ id }: Notification) => String(id)
  const confirmed = useConfirmed(idOf)

  const list = usePagedList<Notification>({
    id: idOf,
    about: () => tab.value,
    kept: () => `notifications ${tab.value}`,
    grows: true,
    async load(page) {
      // The tab may change while the reply is on its way, so it is read once, before asking.
      const category = tab.value
      // Must be taken before the request: what is marked as read from here on is then put over the
      // older reply. If N-1 is read meanwhile, it stays read although the reply says otherwise.
      const upToDate = confirmed.asking()
      const reply = await ask(page, category)
      return { ...readPage(reply, { page, page_size: pageSize }), rows: upToDate(reply?.items ?? []) }
    },
    failed(error) {
      // A refusal isn't logged, but the user is told of it like of any other failure.
      if (statusOf(error) !== 403) writeLog('error', 'pages/notifications', '[Notif]', error)
      return t('common.loadFailed')
    },
  })

  const markRead = (read: readonly Notification[]) =>
    confirmed.change(list, read.map(idOf), { is_read: true })

  const all = useBusy()
  const write = useSureWrite<unknown>()
  async function readAll(): Promise<void> {
    const category = tab.value
    const owner = currentOwner()
    // Remembered before the request, as only notices that were unread then can show that it
    // worked.
    const unread = new Set(list.rows.value.filter(({ is_read }) => !is_read).map(idOf))
    const address = `/api/v1/notifications/read-all${query({ category: category === 'all' ? undefined : category })}`
    try {
      await write(
        address,
        () => apiRequest(address, { method: 'PUT' }),
        async () => {
          // Looks on the first page, of 20 at most, for the notices that were unread before.
          const before = (await ask(1, category))?.items?.filter((one) => unread.has(idOf(one)))
          // every() is true for an empty list, so at least one such notice must be found.
          // Otherwise the answer is undefined, meaning that nothing was proved.
          return (before?.length && before.every(({ is_read }) => is_read)) || undefined
        },
      )
    } catch (error) {
      toast(failureText(error, t('notification.loadFailed')))
      return
    }
    // Another tenant or tab may be shown by now.
    if (!isAtWork(owner)) return
    // If "all" was asked for, or the same tab is still shown, every row is meant. If "alert" was
    // asked for and "all" is shown by now, only the rows of that category are marked.
    const isAll = category === 'all' || category === tab.value
    markRead(list.rows.value.filter((one) => isAll || one.category === category))
    void loadNotifUnreadCount()
    toast(t('notification.markedAllRead'))
  }

  return {
    tab,
    list,
    tabs: computed(() =>
      (Object.keys(tabKeys) as Tab[]).map((value) => ({ value, label: t(tabKeys[value]) })),
    ),
    show(next: Tab): void {
      // The tab comes first: the list reads it to know what to load and under which name it is
      // kept.
      tab.value = next
      void list.load()
    },
    /** A failure leaves it unread. */
    async read(notification: Notification): Promise<void> {
      if (notification.is_read) return
      try {
        await markNotificationRead(notification.id)
      } catch (error) {
        writeLog('warn', 'pages/notifications', '[Notif] not marked as read:', error)
        return
      }
      // Marked only after the server has agreed, and through confirmed, so that a list reply still
      // on its way can't undo it.
      markRead([notification])
      void loadNotifUnreadCount()
    },
    readingAll: all.busy,
    // Runs through the same useBusy that readingAll shows, so a button can follow it.
    readAll: () => all.run(readAll),
  }
}
