/** What an approval can be about. */
import { vocabulary } from './vocabulary'
import { loose } from './word'

const words = {
  work_order: { key: 'approval.typeWorkOrder', sent: ['work_order_create', 'work_order_complete'] },
  work_order_group: { key: 'approval.typeWorkOrderGroup' },
  purchase_request: { key: 'approval.typePurchaseRequest' },
  quotation: { key: 'approval.typeQuotation' },
  aggregate_report: { key: 'approval.typeAggregateReport' },
  equipment: { key: 'approval.typeEquipment' },
  maintenance: { key: 'approval.typeMaintenance' },
  spare_part_out: { key: 'approval.typeSparePartOut' },
}
/** The approval center compares them as sent. */
export const businessType = vocabulary(words)
/** The record of an approval doesn't mind case and blanks. */
export const recordBusiness = vocabulary(words, { form: loose })
