/** Signing in or out, or changing the tenant, in one tab holds for all: the others must not show the old one's data. */
import * as bus from '@/platform/bus'
import * as pages from '@/platform/screens/pages'
import * as store from '@/platform/storage/store'
import { getStoredUserId, userIdIn } from '@/utils/session/current-user'
import { openHome } from '@/entry/deep-link'
import { writeLog } from '@/utils/log'
import { MobileTenant } from '@/utils/mobile-tenant'

function restartScreens(): void {
  const opening = getStoredUserId() ? openHome() : pages.replaceAll('login')
  opening.catch((error: unknown) =>
    writeLog('warn', 'App', '[tabs] the screens could not start again:', error),
  )
}

export function followOtherTabs(): void {
  store.onChange('kalvio_user', (before) => {
    if (userIdIn(before) === getStoredUserId()) return
    bus.emit('ws-auth-changed')
    restartScreens()
  })
  store.onChange('kalvio_tenant_id', () => {
    // A sign-in chooses the tenant first: until it is done, nothing changes here.
    if (!getStoredUserId()) return
    bus.emit('tenant-switched', MobileTenant.getTenantInfo())
    restartScreens()
  })
}
