/** Everything that talks to the server: the request functions, its address, and one function for each endpoint. */
export * from './endpoints/approvals'
export * from './endpoints/equipment'
export * from './endpoints/knowledge'
export * from './endpoints/materials'
export * from './endpoints/notifications'
export * from './endpoints/people'
export * from './endpoints/procurement'
export * from './endpoints/reports'
export * from './endpoints/signatures'
export * from './endpoints/work-orders'
export * from './endpoints/workbench'
export type * from './endpoints/replies'
export {
  apiRequest,
  downloadWithRetry,
  RequestError,
  resolveRequestTenantId,
  uploadImage,
  uploadWorkOrderFile,
  type ApiOptions,
  type WorkOrderFileKind,
} from './request'
export * from './server-address'
