import { readonly, ref } from 'vue'
import * as bus from '@/platform/bus'
import type { Page } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { translate as t } from '@/utils/i18n'
import { hasSocket } from './realtime'

/** The root owns the connection: it is asked, told, and reports. */
export function useRealtimeSwitch(page: Pick<Page, 'onShow'>) {
  const wsConnected = ref(false)
  bus.useBus('ws-status-changed', (isOpen) => (wsConnected.value = Boolean(isOpen)))
  page.onShow(() => bus.emit('ws-status-query'))
  return {
    wsConnected: readonly(wsConnected),
    toggleWs(): void {
      const text = wsConnected.value ? 'notification.wsDisconnected' : 'notification.wsConnecting'
      // While it is still opening, "connect" would end that, and the poll with it.
      if (wsConnected.value || !hasSocket()) bus.emit('ws-toggle')
      toast(t(text))
    },
  }
}
