/**
 * The records that the server sends, as it sends them. Only the fields that screens read are named; every
 * record may carry more. What a status or a priority word means is told in `vocabulary/`.
 */
interface ServerRecord {
  [field: string]: unknown
}

/** A text for each language, keyed by locale code or by its short form. */
export type LocalizedText = Record<string, string | null | undefined>

export interface Tenant extends ServerRecord {
  tenant_id: string
  tenant_name: string
  tenant_code: string
  /** Only on the entry built from the current tenant when no list is known. */
  is_default_fallback?: boolean
}

export interface User extends ServerRecord {
  user_id?: string
  /** Older records carry the id here. */
  id?: string
  username?: string
  name?: string
  display_name?: string
  role?: string
  roles?: { code?: string }[]
  permissions?: string[]
  department_id?: string
  is_global_user?: boolean
  accessible_tenants?: Tenant[]
}

export interface ApprovalStep extends ServerRecord {
  step_id?: string
  approver_id?: string
  created_at?: string
  step_number?: number
  step_name?: string
  approver_name?: string
  status?: string
  approved_at?: string
  comments?: string
}

export interface ApprovalRecord extends ServerRecord {
  record_id?: string
  business_type?: string
  business_id?: string
  business_title?: string
  approval_no?: string
  status?: string
  business_no?: string
  created_by?: string
  created_by_name?: string
  created_at?: string
  completed_at?: string | null
  current_step?: number
  total_steps?: number
  steps?: ApprovalStep[]
  /** Some come as text. */
  extra_data?: Record<string, unknown> | string
}

export interface PurchaseItem extends ServerRecord {
  id?: string
  request_item_id?: string
  spare_part_id?: string
  spare_part_name?: string
  name?: string
  part_no?: string
  quantity?: number
  unit_price?: number
  /** Without one the line costs quantity times price. */
  amount?: number | null
}

export interface PurchaseRequest extends ServerRecord {
  request_id: string
  title?: string
  status?: string
  approval_status?: string | null
  trigger_type?: string
  priority?: string
  created_at?: string
  created_by_name?: string
  department_id?: string
  department_name?: string
  supplier_id?: string
  supplier_name?: string
  equipment_id?: string
  work_order_id?: string
  expected_date?: string
  total_amount?: number | null
  remark?: string
  items?: PurchaseItem[]
}

/** How much of a line of a purchase request has come in. */
export interface ReceiptProgressLine extends ServerRecord {
  request_item_id?: string
  spare_part_id?: string
  spare_part_name?: string
  part_no?: string
  ordered_qty?: number
  received_qty?: number | null
  remaining_qty?: number
  unit_price?: number
}

export interface PurchaseReceipt extends ServerRecord {
  id?: string
  receipt_id?: string
  received_at?: string
  received_by?: string
  received_by_name?: string
  batch_no?: string | null
  storage_location_name?: string
  remark?: string | null
  items?: { spare_part_id?: string; spare_part_name?: string; received_qty?: number }[]
}

/** What has come in for a purchase request. */
export interface Receipts {
  receipts: PurchaseReceipt[]
  progress: ReceiptProgressLine[]
}

/** An inspection that a report counts. */
export interface ReportItem extends ServerRecord {
  source_work_order_id?: string
  source_bill_code?: string
  equipment_id?: string
  equipment_name?: string
  /** Set for what was inspected together. */
  hierarchy_group_id?: string | null
  hierarchy_root_equipment_id?: string | null
  inspection_date?: string
  pass_count?: unknown
  fail_count?: unknown
  abnormal_count?: unknown
}

export interface AggregateReport extends ServerRecord {
  report_id?: string
  report_code?: string
  title?: string
  status?: string
  /** Its orders have changed since it was counted. */
  is_stale?: boolean
  customer_id?: string | null
  customer_name?: string | null
  period_start?: string
  period_end?: string
  report_type?: string
  reporter_name?: string
  reported_at?: string
  notes?: string | null
  /** The figures of a report in a list. */
  health_score?: number | null
  pass_rate?: number | null
  total_abnormal_count?: number | null
  /** Those of a single one. */
  summary_json?: {
    health_score?: number | null
    pass_rate?: number | null
    total_abnormal?: number
    total_pass?: number
    total_fail?: number
    source_count?: number
    top_abnormal?: { category?: string; count?: number }[]
  } | null
  items?: ReportItem[]
}

/** Where an item of a quotation comes from: a finding of an inspection, which a report has brought. */
export interface ItemSource {
  source_report_id?: string | null
  source_work_order_id?: string | null
  source_work_order_title?: string | null
  work_order_summary?: { title?: string } | null
  source_check_item?: string | null
  source_check_item_i18n?: unknown
  mechanism_type?: string | null
  equipment_group_name?: string | null
  equipment_group_name_i18n?: unknown
  component_equipment_id?: string | null
  component_equipment_name?: string | null
  component_equipment_name_i18n?: unknown
}

export interface OfferedPart {
  part_id?: string | null
  part_code?: string | null
  part_name?: string | null
  part_name_i18n?: unknown
  part_spec?: string | null
}

/** Its photos go by many names: see `components/quotation/photos`. */
export interface QuotationItem extends ItemSource, OfferedPart {
  id?: string
  quotation_item_id?: string
  status?: string
  quantity?: unknown
  unit_price?: unknown
  line_amount?: unknown
  _groupKey?: string
  _sourceKey?: string
}

/** A report that a quotation is made of. */
export interface SourceReport {
  report_id?: string
  aggregate_report_id?: string
  id?: string
  report_code?: string
  aggregate_report_code?: string
  title?: string
  period_start?: string
  period_end?: string
  /** It waits to be counted anew. */
  is_stale?: boolean
  already_quoted?: boolean
}

export interface Quotation {
  id?: string
  quotation_id?: string
  quotation_code?: string
  status?: string
  title?: string
  customer_id?: string | null
  customer_name?: string | null
  brand?: string | null
  period_start?: string | null
  period_end?: string | null
  quotation_date?: string | null
  service_charge?: unknown
  items_amount?: unknown
  total_amount?: unknown
  item_count?: number
  approved_by_name?: string | null
  notes?: string | null
  items?: QuotationItem[]
  aggregate_reports?: SourceReport[]
}

export interface PendingItem {
  item: string
  assignee: string
  status: string
}

export interface ShiftHandover {
  handover_id: string
  handover_date?: string
  shift_type?: string
  status?: string
  leader_id?: string | null
  leader_username?: string
  leader_name?: string
  department_id?: string | null
  department_name?: string
  main_content?: string | null
  abnormal_description?: string | null
  pending_items?: PendingItem[] | null
}

/** What an order has cost, a line. */
export interface CostLine extends ServerRecord {
  id?: string
  cost_item_id?: string
  cost_type?: string
  description?: string | null
  quantity?: number
  unit_price?: number
  amount?: number
  labor_rate_id?: string | null
  supplier_id?: string | null
  receipt_no?: string | null
  cost_date?: string | null
  is_auto_generated?: boolean
}

export interface WorkOrder extends ServerRecord {
  work_order_id: string
  title?: string
  type?: string
  status?: string
  draft_completed?: boolean
  priority?: string
  description?: string
  created_at?: string
  completed_at?: string
  created_by?: string
  assigned_to?: string
  assigned_to_name?: string
  assignee_name?: string
  equipment_id?: string
  equipment_name?: string
  equipment_type_name?: string
  customer_name?: string
  approval_status?: string
  approval_steps?: ApprovalStep[]
  current_step?: number
  total_steps?: number
  hierarchy_group_id?: string
  hierarchy_plan_name?: string
  rating?: number | null
}

export interface GroupStatusSummary extends ServerRecord {
  pending?: number
  'in-progress'?: number
  draft_completed?: number
  completed?: number
}

export interface HierarchyGroup extends ServerRecord {
  hierarchy_group_id: string
  hierarchy_plan_name?: string
  hierarchy_root_equipment_id?: string
  work_orders?: WorkOrder[]
  status_summary?: GroupStatusSummary
  rating_summary?: Record<string, unknown>
  approval_status?: string
  approval_steps?: ApprovalStep[]
  current_step?: number
  total_steps?: number
  created_by?: string
  /** Set on the client's own copies. */
  isGroup?: boolean
}

export interface Equipment extends ServerRecord {
  equipment_id: string
  name?: string
  name_i18n?: LocalizedText
  equipment_type_name?: string
  category_name?: string
  status?: string
  location_id?: string
  location_name?: string
  customer_name?: string
  asset_number?: string
  qr_code?: string
  serial_number?: string
  image_url?: string
  health_score?: number | null
  gps_latitude?: number | string | null
  gps_longitude?: number | string | null
  is_component?: boolean
  parent_equipment_id?: string | null
  structure_template_id?: string | null
  has_children?: boolean
  extra_attributes?: unknown
}

/** Catalogue keys of a notification's title and body, with their parameters. */
export interface NotificationTextKeys {
  title_key?: string | null
  body_key?: string | null
  title_params?: Record<string, unknown> | null
  body_params?: Record<string, unknown> | null
}

export interface Notification extends ServerRecord, NotificationTextKeys {
  id: string
  category?: string
  business_type?: string
  business_id?: string
  record_id?: string
  approval_id?: string
  hierarchy_group_id?: string
  action_url?: string
  title?: string
  body?: string
  is_read?: boolean
  created_at?: string
}

/** What a notice banner or the notice overlay shows, and where a tap on it leads. */
export interface TopNotice extends NotificationTextKeys {
  id?: string
  title?: string
  message?: string
  detail?: string
  tag?: string
  actionText?: string
  category?: string
  business_type?: string
  business_id?: string
  hierarchy_group_id?: string
  record_id?: string
  approval_id?: string
  action_url?: string
  type?: 'success' | 'warning'
  ts?: number
}

export type FavoriteType = 'work_order' | 'work_order_group' | 'equipment' | 'knowledge' | 'pdf_document'

export interface FavoriteTarget {
  target_type: FavoriteType
  target_id: string
  target_title: string
  target_metadata: Record<string, unknown>
}

export interface FavoriteState {
  is_favorited: boolean
  favorite_id: string | null
  loading: boolean
}

export interface MaterialRecord extends ServerRecord {
  id?: string
  material_id?: string
  record_id?: string
  part_id?: string
  part_code?: string
  part_name?: string
  quantity?: number
  batch_no?: string
  unit_cost?: number
  notes?: string
  storage_location_id?: string
  quotation_item_id?: string
  quotation_meta?: { quotation_code?: string } & Record<string, unknown>
  created_at?: string
  /** Waits in the offline queue; its id is then "offline_<queue entry id>". */
  offline?: boolean
}

export interface SparePartOption extends ServerRecord {
  spare_part_id: string
  part_id: string
  name: string
  part_number: string
  category_id?: string
  quantity: number
  unit_price?: number
  storage_location_id?: string
}

export interface Attachment extends ServerRecord {
  id?: string
  file_id?: string
  filename?: string
  file_name?: string
  file_type?: string
  url?: string
  file_url?: string
  created_at?: string
}

/** An entry of a picker. */
export interface Option<R = unknown> {
  value: string
  label: string
  raw: R
}
