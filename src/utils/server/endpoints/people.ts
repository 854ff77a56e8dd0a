/** Users, customers and departments to choose from, and work lent to other tenants. */
import { apiRequest } from '../request'
import type { ListReply, Reply } from './replies'

export const getPendingCrossTenantDispatches = () =>
  apiRequest<ListReply>('/api/v1/cross-tenant/dispatches/pending')

export const getUserOptions = () => apiRequest<ListReply>('/api/v1/users/options')

export const getCustomerOptions = () => apiRequest<ListReply>('/api/v1/customers/options')

/** The roots, or one root with `children`. */
export const getDepartmentTree = () => apiRequest<Reply[] | Reply>('/api/v1/departments/tree')

export const getDepartmentOptions = () => apiRequest<ListReply>('/api/v1/departments/options')
