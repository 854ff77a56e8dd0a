/** The tenant that the user works in, and those that the user may enter. */
import * as bus from '@/platform/bus'
import * as store from '@/platform/storage/store'
import type { Tenant, TenantInfo } from '@/types'
import { translate } from './i18n'
import { writeLog } from './log'
import { readJson } from './read-json'
import { defaultTenantId, resolveRequestTenantId } from './session/owner'

const defaultName = '默认账套'
const defaultCode = 'default'

/** A tenant's name on the screen. What is stored and sent stays as it is. */
export const tenantLabel = (name: string): string =>
  name === defaultName ? translate('login.defaultTenant') : name

let tenants: Tenant[] = []

const getTenantName = (): string => store.get('kalvio_tenant_name') || defaultName
const getTenantCode = (): string => store.get('kalvio_tenant_code') || defaultCode

const getTenantInfo = (): Required<TenantInfo> => ({
  tenantId: resolveRequestTenantId(),
  tenantName: getTenantName(),
  tenantCode: getTenantCode(),
})

const isValidTenant = (): boolean => resolveRequestTenantId() !== defaultTenantId

function buildCurrentTenantFallback(): Tenant {
  const { tenantId, tenantName, tenantCode } = getTenantInfo()
  return {
    tenant_id: tenantId,
    tenant_name: tenantName,
    tenant_code: tenantCode,
    is_default_fallback: tenantId === defaultTenantId,
  }
}

/** The tenants that the sign-in brought, else only the current one. `force` reads what was saved since. */
async function loadTenantList(force = false): Promise<Tenant[]> {
  if (tenants.length && !force) return tenants
  const list = readJson(store.get('kalvio_accessible_tenants'))
  tenants = Array.isArray(list) && list.length ? list : [buildCurrentTenantFallback()]
  return tenants
}

/** False when the device has no room for it: the old tenant is then still in force. */
const keepTenant = (id: string, name?: string | null, code?: string | null): boolean =>
  store.setAll({
    kalvio_tenant_id: id || defaultTenantId,
    kalvio_tenant_name: name || defaultName,
    kalvio_tenant_code: code || defaultCode,
  })

function setTenant(id: string, name?: string | null, code?: string | null): boolean {
  if (!keepTenant(id, name, code)) {
    writeLog('error', 'utils/mobile-tenant', '[Tenant] 保存租户信息失败:', id)
    return false
  }
  bus.emit('tenant-changed', getTenantInfo())
  return true
}

/** False, with the old tenant still in force, when the device refused to store the new one. */
async function switchTenant(id: string, name?: string, code?: string): Promise<boolean> {
  if (!setTenant(id, name, code)) return false
  bus.emit('tenant-switched', { tenantId: id, tenantName: name, tenantCode: code })
  return true
}

function saveTenantList(list?: Tenant[] | null): boolean {
  tenants = list ?? []
  return store.set('kalvio_accessible_tenants', JSON.stringify(tenants))
}

function clear(): void {
  store.remove('kalvio_tenant_id', 'kalvio_tenant_name', 'kalvio_tenant_code', 'kalvio_accessible_tenants')
  tenants = []
}

/** For a developer's console: what the app believes about tenants, and what is stored. */
function debugTenantState(): void {
  const stored = readJson(store.get('kalvio_accessible_tenants'))
  const names = (list: unknown) =>
    Array.isArray(list) ? list.map(({ tenant_id, tenant_name }: Tenant) => [tenant_id, tenant_name]) : list
  const log = (...parts: unknown[]) => writeLog('log', 'utils/mobile-tenant', '[Tenant]', ...parts)
  log('current:', getTenantInfo())
  log('in memory:', tenants.length, names(tenants))
  log('stored:', names(stored))
}
Object.assign(globalThis, { debugTenant: debugTenantState })

export const MobileTenant = {
  getTenantId: resolveRequestTenantId,
  getTenantName,
  getTenantCode,
  getTenantInfo,
  isValidTenant,
  loadTenantList,
  setTenant,
  switchTenant,
  saveTenantList,
  clear,
  buildCurrentTenantFallback,
  debugTenantState,
}
