import { merging } from '@/composables/writing/changes'
import type { RequestBody } from './form'
import { t } from './texts'

/** Two people change one request: what each of them has changed stands. Null when it isn't to be sent. See `merging`. */
export async function merge(now: RequestBody, own: RequestBody, known: readonly RequestBody[]) {
  const { fields, lines, mayReplace } = merging()
  const header = fields(now, own, known, {
    title: t('titleLabel'),
    priority: t('urgency'),
    department_id: t('department'),
    equipment_id: t('equipment'),
    work_order_id: t('workOrder'),
    supplier_id: t('supplier'),
    expected_date: t('expectedDate'),
    remark: t('remark'),
  })
  const items = lines(
    now.items,
    own.items,
    known.map((one) => one.items),
    {
      key: (line) => line.spare_part_id,
      name: (line) => line.spare_part_name,
      fields: ['quantity', 'unit_price'],
    },
  )
  return (await mayReplace()) ? { ...own, ...header, items } : null
}
