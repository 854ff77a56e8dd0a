import { partName } from '@/components/quotation/quotation'
import { merging } from '@/composables/writing/changes'
import { translate } from '@/utils/i18n'
import { versionOf, type QuotationPayload } from './form'
import { photosBody } from './rows'

const t = (key: string) => translate(`quotationCreateMobile.${key}`)

/** Two people change one quotation: what each of them has changed stands. See `merging`. */
export function merge(now: QuotationPayload, own: QuotationPayload, known: readonly QuotationPayload[]) {
  // Reports and findings belong to their customer: nothing of one goes into the quotation of another.
  if (now.customer_id !== own.customer_id) {
    const isTheirs = known.every((one) => versionOf(one) !== versionOf(now))
    return { body: own, disputed: isTheirs ? [t('customerPeriod')] : [] }
  }
  const { disputed, fields, lines } = merging()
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
  return { body: { ...own, ...header, items }, disputed: [...disputed] }
}
