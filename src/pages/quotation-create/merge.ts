import { partName } from '@/components/quotation/quotation'
import { merging } from '@/composables/writing/changes'
import { translate } from '@/utils/i18n'
import { versionOf, type QuotationPayload } from './form'
import { photosBody } from './rows'

const t = (key: string) => translate(`quotationCreateMobile.${key}`)

/** Two people change one quotation: what each of them has changed stands. Null when it isn't to be sent. See `merging`. */
export async function merge(
  now: QuotationPayload,
  own: QuotationPayload,
  known: readonly QuotationPayload[],
) {
  const { fields, lines, mayReplace } = merging()
  // Reports and findings belong to their customer: nothing of one goes into the quotation of another.
  if (now.customer_id !== own.customer_id) {
    const [theirs, ours, ...before] = [now, own, ...known].map((one) => ({ version: versionOf(one) }))
    fields(theirs!, ours!, before, { version: t('customerPeriod') })
    return (await mayReplace()) ? own : null
  }
  const header = fields(now, own, known, {
    title: t('title2'),
    quotation_date: t('quotationDate'),
    service_charge: t('serviceCharge'),
    period_start: t('customerPeriod'),
    period_end: t('customerPeriod'),
    aggregate_report_ids: t('refReports'),
  })
  const items = lines(
    now.items,
    own.items,
    known.map((one) => one.items),
    {
      key: (item) =>
        JSON.stringify([
          item.source_report_id,
          item.source_work_order_id,
          item.source_check_item,
          item.part_id,
        ]),
      name: (item) => partName(item) || t('unnamedPart'),
      fields: ['quantity', 'unit_price', 'before_images', 'after_images'],
    },
  ).map((item) => ({ ...item, ...photosBody(item.before_images, item.after_images) }))
  return (await mayReplace()) ? { ...own, ...header, items } : null
}
