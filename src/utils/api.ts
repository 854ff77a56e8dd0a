/** Everything that talks to the server: the request functions, its address, and one function for each endpoint. */
export * from './server/endpoints/approvals'
export * from './server/endpoints/equipment'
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
export type * from './server/endpoints/replies'
export {
  apiRequest,
  downloadWithRetry,
  RequestError,
  resolveRequestTenantId,
  uploadImage,
  uploadWorkOrderFile,
  type ApiOptions,
  type WorkOrderFileKind,
} from './server/request'
export * from './session/server-address'
