/** What the server keeps of one tenant. */
import type {
  ApprovalRecord,
  Attachment,
  Equipment,
  MaterialRecord,
  Notification,
  Tenant,
  WorkOrder,
} from '@/types'
import type { SparePart, StorageLocation } from './parts'
import type { Department, Person } from './people'
import type { Place } from './places'

export interface Company {
  tenant: Tenant
  /** Six digits that stand in every number of this company. */
  series: string
  people: Person[]
  departments: Department[]
  customers: string[]
  places: Place[]
  equipment: Equipment[]
  orders: WorkOrder[]
  approvals: ApprovalRecord[]
  notices: Notice[]
  parts: SparePart[]
  stores: StorageLocation[]
  /** What hangs off a work order, by its id. */
  materials: Map<string, MaterialRecord[]>
  attachments: Map<string, Attachment[]>
  costs: Map<string, CostLine[]>
  comments: Map<string, Comment[]>
  drafts: Map<string, unknown>
  favorites: Favorite[]
  /** Work that other tenants ask this one to do. */
  dispatches: Dispatch[]
  signatures: Signature[]
}

export interface DispatchedOrder {
  source: WorkOrder
  status: 'pending' | 'accepted' | 'rejected' | 'returned'
  responded_at?: string
  reason?: string
  /** The order that was made of it here. */
  order?: WorkOrder
}

export interface Dispatch {
  id: string
  from: Company
  /** Set for a group. */
  plan?: string
  note: string
  created_at: string
  orders: DispatchedOrder[]
}

export interface Favorite {
  favorite_id: string
  user_id: string
  target_type: string
  target_id: string
  target_title: string
  target_metadata: unknown
  created_at: string
}

/** A notification and the person that it is for. */
export type Notice = Notification & { user_id: string; target_user: string; category: string }

export interface CostLine {
  id?: string
  /** In place of `id` on lines that the office entered. */
  cost_item_id?: string
  cost_type: string
  description: string
  quantity: number
  unit_price: number
  amount: number
  labor_rate_id: string | null
  supplier_id: string | null
  receipt_no: string
  cost_date: string
  is_auto_generated: boolean
  created_at: string
}

export interface Comment {
  comment_id: string
  content: string
  comment_type: string
  user_name: string
  created_at: string
}

export interface ServiceDay {
  customer_id: string
  customer_name: string
  technician_id: string
  technician_name: string
  service_date: string
}

export interface Signature extends ServiceDay {
  signature_id: string
  signed_at: string
  customer_signer_name: string | null
  remarks: string | null
  /** Below the folder of uploads. */
  customer_signature_image_path: string | null
  technician_signature_image_path: string | null
}

/**
 * Records that one resource alone looks after: made when they are first asked for, so that a server starts at once, and
 * kept as long as the company.
 */
export function perCompany<T>(create: (company: Company) => T): (company: Company) => T {
  const made = new WeakMap<Company, T>()
  return (company) => {
    if (!made.has(company)) made.set(company, create(company))
    return made.get(company)!
  }
}
