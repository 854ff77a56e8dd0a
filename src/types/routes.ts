/** Every screen with the query that it reads. Values are texts and arrive as they were handed over. */
export interface Routes {
  login: Record<string, never>
  index: Record<string, never>
  workorders: Record<string, never>
  'workorder-detail': { id: string }
  'pdf-preview': { filePath: string; title?: string }
  calendar: Record<string, never>
  /** The equipment to show goes by one of three names; `id` counts on the map only. */
  equipment: {
    viewMode?: 'grid' | 'map' | 'floorplan'
    equipment_id?: string
    equipmentId?: string
    id?: string
  }
  'equipment-create': { return_view_mode?: string }
  'equipment-edit': { equipment_id: string }
  'equipment-generate': { equipment_id?: string; id?: string; return_view_mode?: string }
  approval: Record<string, never>
  'approval-detail': { id: string }
  profile: Record<string, never>
  inspection: {
    workOrderId?: string
    batch?: 'true'
    groupId?: string
    groupName?: string
    /** Work order ids joined by ",". */
    ids?: string
    from?: string
    focus?: string
  }
  'inspection-create': { equipment_id: string; equipment_name?: string }
  'location-selector': { current?: string }
  notifications: Record<string, never>
  dispatch: { tab?: 'dispatch-mgmt' | 'quick-assign' }
  workbench: Record<string, never>
  inventory: Record<string, never>
  'spare-part-inventory': Record<string, never>
  'shift-handover': Record<string, never>
  /** The list, one request or its form, or the form for a new one. */
  'purchase-request': { id?: string; request_id?: string; edit?: 'true'; create?: 'true' }
  'aggregate-report': Record<string, never>
  'aggregate-report-detail': { id: string }
  'aggregate-report-create': Record<string, never>
  quotation: Record<string, never>
  'quotation-create': { id?: string }
  'quotation-view': { id: string }
  'inventory-alerts': Record<string, never>
  'my-training': { tab?: string }
  manual: Record<string, never>
  'service-signature': {
    technician_id?: string
    customer_id?: string
    service_date?: string
    signature_id?: string
    view?: 'sign'
  }
}

export type RouteName = keyof Routes
/** Whether a route can be opened without a query. */
export type PlainRoute = { [N in RouteName]: Record<string, never> extends Routes[N] ? N : never }[RouteName]
