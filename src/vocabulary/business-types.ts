/** What an approval can be about. */
import type { Labels } from './label'

export const businessTypeLabels: Labels = {
  work_order: { key: 'approval.typeWorkOrder' },
  work_order_create: { key: 'approval.typeWorkOrder' },
  work_order_complete: { key: 'approval.typeWorkOrder' },
  work_order_group: { key: 'approval.typeWorkOrderGroup' },
  purchase_request: { key: 'approval.typePurchaseRequest' },
  quotation: { key: 'approval.typeQuotation' },
  aggregate_report: { key: 'approval.typeAggregateReport' },
  equipment: { key: 'approval.typeEquipment' },
  maintenance: { key: 'approval.typeMaintenance' },
  spare_part_out: { key: 'approval.typeSparePartOut' },
}
