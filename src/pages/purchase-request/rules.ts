/** Who may do what with a purchase request, and when. */
import type { PurchaseRequest } from '@/types'
import { can } from '@/utils/permissions'
import { purchaseWord } from '@/vocabulary/stock'

export const isReturned = (request: PurchaseRequest) => purchaseWord(request) === 'returned'
/** A draft, or one that came back. */
export const isOpen = (request: PurchaseRequest) => ['draft', 'returned'].includes(purchaseWord(request))

export const mayCreate = () => can('purchase_request:create')
export const maySubmit = (request: PurchaseRequest) => isOpen(request) && mayCreate()
export const mayEdit = (request: PurchaseRequest) => isOpen(request) && can('purchase_request:update')
export const mayReceive = ({ status = '' }: PurchaseRequest) =>
  ['approved', 'ordered', 'partially_received'].includes(status) && can('purchase_request:receive')
