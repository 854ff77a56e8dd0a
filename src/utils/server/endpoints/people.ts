/** Users, customers and departments to choose from, and work lent to other tenants. */
import type { User } from '@/types'
import { readList } from '../replies'
import { apiRequest } from '../request'
import { askList, type Reply } from './shared'

export const getPendingCrossTenantDispatches = <T>() => askList<T>('/api/v1/cross-tenant/dispatches/pending')

export const getUserOptions = () => askList<User>('/api/v1/users/options')

export const getCustomerOptions = () => askList('/api/v1/customers/options')

/** The uppermost ones, each with its `children`. */
export const getDepartmentTree = async (): Promise<Reply[]> =>
  readList(await apiRequest('/api/v1/departments/tree'), ['items', 'data', 'children'])

export const getDepartmentOptions = () => askList('/api/v1/departments/options')
