/** Codes by which the server refuses what was written about an order, and the keys of what people read. */
import { translate } from '@/utils/i18n'

const keys = {
  not_completed: 'workorderDetail.rating.onlyCompleted',
  already_rated: 'workorderDetail.rating.alreadyRated',
  'inventory.insufficient': 'workorderDetail.msg.insufficientStock',
  insufficient_stock: 'workorderDetail.msg.insufficientStock',
  'workorder.material.invalid_quantity': 'workorderDetail.msg.invalidQuantity',
  'workorder.material.missing_items': 'workorderDetail.msg.missingMaterialData',
  'workorder.material.add_failed': 'workorderDetail.msg.materialAddFailed',
  'inventory.spare_part.not_found': 'workorderDetail.msg.partNotExist',
  'permission.denied': 'common.noPermission',
}

/** For `contains` of `failureText`. */
export const refusalWords = () => Object.entries(keys).map(([code, key]) => [code, translate(key)] as const)
