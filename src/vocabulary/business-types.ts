/** What an approval can be about. */
import { vocabulary } from './vocabulary'

export const businessType = vocabulary({
  work_order: { key: 'approval.typeWorkOrder', sent: ['work_order_create', 'work_order_complete'] },
  work_order_group: { key: 'approval.typeWorkOrderGroup' },
  purchase_request: { key: 'approval.typePurchaseRequest' },
  quotation: { key: 'approval.typeQuotation' },
  aggregate_report: { key: 'approval.typeAggregateReport' },
  equipment: { key: 'approval.typeEquipment' },
  maintenance: { key: 'approval.typeMaintenance' },
  spare_part_out: { key: 'approval.typeSparePartOut' },
})
