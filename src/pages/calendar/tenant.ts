import { toast } from '@/platform/messages/toast'
import { translate } from '@/utils/i18n'
import { MobileTenant } from '@/utils/mobile-tenant'

/**
 * Whether there is a tenant whose data can be read. Who has chosen none and may enter only one enters that: the change
 * itself has the data read.
 */
export async function hasTenant(): Promise<boolean> {
  if (MobileTenant.isValidTenant()) return true
  const tenants = await MobileTenant.loadTenantList(true)
  if (!tenants.length) {
    toast(translate('calendar.selectTenantFirst'), { duration: 2500 })
    return false
  }
  const [{ tenant_id, tenant_name, tenant_code } = {}, ...others] = tenants
  if (others.length || !tenant_id || tenant_id === MobileTenant.getTenantId()) return true
  if (!(await MobileTenant.switchTenant(tenant_id, tenant_name, tenant_code))) return true
  toast(translate('calendar.autoSwitchedTenant'), { icon: 'success', duration: 1200 })
  return false
}
