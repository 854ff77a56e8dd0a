/** Everything that talks to the server: the request functions, its address, and one function for each endpoint. */
export * from './server/endpoints/approvals'
export * from './server/endpoints/equipment'
export * from './server/endpoints/handovers'
export * from './server/endpoints/knowledge'
export * from './server/endpoints/materials'
export * from './server/endpoints/notifications'
export * from './server/endpoints/people'
export * from './server/endpoints/procurement'
export * from './server/endpoints/reports'
export * from './server/endpoints/signatures'
export * from './server/endpoints/stock-counts'
export * from './server/endpoints/work-orders'
export * from './server/endpoints/workbench'
export type * from './server/endpoints/shared'
export {
  apiRequest,
  downloadWithRetry,
  uploadImage,
  uploadWorkOrderFile,
  type ApiOptions,
} from './server/request'
export { RequestError } from './server/request-error'
export { resolveRequestTenantId } from './session/owner'
export type { WorkOrderFileKind } from '@/types'
export * from './session/server-address'
