/** Writes a new quotation, or changes one. */
import { computed, ref } from 'vue'
import { readFindings, type ReportFinding } from '@/components/quotation/findings'
import { idOf, partName, type Quotation } from '@/components/quotation/quotation'
import { backOr } from '@/composables/screen/leave'
import { useRecordForm } from '@/composables/writing/record-form'
import { redirect, type Page } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { createQuotation, getQuotation, getQuotations, updateQuotation } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { failureText } from '@/utils/server/failure'
import { todayYmd } from '@/utils/text/format'
import { soon } from '@/utils/within'
import {
  emptyForm,
  formOf,
  formProblem,
  quotationBody,
  type QuotationForm,
  type QuotationPayload,
} from './form'
import { useRowPhotos } from './row-photos'
import { photosBody } from './rows'
import { useSourceReports } from './source-reports'

/** After a success and after a failed start, in milliseconds. */
const timeToRead = { saved: 600, failed: 400 }

const t = (key: string) => translate(`quotationCreateMobile.${key}`)

export const leave = () => backOr(() => redirect('quotation'))

/** Older items name their report, but not their work order. */
async function originsOf({ items = [] }: Quotation): Promise<ReportFinding[]> {
  // Two items of AR-1 without a work order give the id twice, and the set below reads the report
  // once. Items without a report give nothing.
  const ids = items.flatMap((item) => (item.source_work_order_id ? [] : item.source_report_id || []))
  // A report that can't be read counts as one without findings: the quotation opens all the same.
  const found = [...new Set(ids)].map((id) => readFindings(id).catch(() => []))
  // Without an answer in good time there are no origins, rather than no form.
  return (await soon(Promise.all(found)))?.flat() ?? []
}

export function useWriting(page: Page, editing: string) {
  // Read anew whenever a body is built. It has to be filled before the quotation is opened, or
  // bodies built before and after would differ without any change by the user.
  let origins: readonly ReportFinding[] = []
  const bodyOf = (form: QuotationForm) => quotationBody(form, origins)

  const writing = useRecordForm<QuotationForm, Quotation, QuotationPayload>({
    draft: 'quotation',
    empty: emptyForm,
    bodyOf,
    // What the server has goes through the form and back, so both sides are compared in the same
    // shape: a charge of '100.00' there equals a typed '100'.
    said: (quotation) => bodyOf(formOf(quotation)),
    labels: () => ({
      title: { name: t('title2'), isText: true },
      quotation_date: t('quotationDate'),
      service_charge: t('serviceCharge'),
      customer_id: t('customerPeriod'),
      customer_name: { of: 'customer_id' },
      period_start: t('customerPeriod'),
      period_end: t('customerPeriod'),
      // Reports and findings belong to their customer: nothing of one goes into the quotation of another.
      aggregate_report_ids: { name: t('refReports'), of: 'customer_id' },
      items: {
        name: t('items'),
        of: 'customer_id',
        lines: {
          // A line is known by its source and its part, or by the name where it has no part, never
          // by its position. A line that a colleague puts on top therefore doesn't shift the
          // prices of the others.
          key: (item) =>
            JSON.stringify([
              item.source_report_id,
              item.source_work_order_id,
              item.source_check_item,
              item.part_id || partName(item),
            ]),
          name: (item) => partName(item) || t('unnamedPart'),
          follows: [
            'part_code',
            'part_name',
            'part_name_i18n',
            'part_spec',
            'source_key',
            'source_check_item_i18n',
            'mechanism_type',
            'before_photo_urls',
            'after_photo_urls',
          ],
        },
      },
    }),
    name: (form) => form.title || form.period.name,
    async ready(form) {
      // Imports still running may add rows, so the form is judged after them. Photos are sent only
      // if nothing else is wrong, and a text from either is what keeps it from being saved.
      await reports.settled()
      return formProblem(form) || photos.send()
    },
    problem: formProblem,
    server: {
      newest: async ({ customer_id }) => (await getQuotations({ page: 1, page_size: 50, customer_id })).rows,
      idOf,
      read: getQuotation,
      create: async (body) => idOf(await createQuotation(body)),
      async update(id, body) {
        // Each item has its photos in two pairs of fields. Both are set from the image lists
        // again, so that they agree after changes of two people were put together.
        const items = body.items.map((item) => ({
          ...item,
          ...photosBody(item.before_images, item.after_images),
        }))
        return idOf(await updateQuotation(id, { ...body, items }))
      },
    },
    // A quotation that names no status counts as a draft.
    isClosed: ({ status = 'draft' }) => status !== 'draft',
    leaveClosed({ aggregate_report_ids: quoted }) {
      // No other quotation can have its reports.
      if (quoted.length) void leave()
      // With reports the screen is left and the changes wait on the phone. Without any, the answer
      // is false and this function leaves nothing.
      return quoted.length > 0
    },
    failure: (isNew) =>
      isNew
        ? [t('createFailed'), { 403: t('noPermissionCreate') }]
        : [t('updateFailed'), { 403: t('noPermissionUpdate') }],
    // A quotation with an id other than the one opened is shown in place of the form. After a
    // change, or without an id, it goes back. Either way the message can be read first.
    saved({ id, isNew }) {
      toast(t(isNew ? 'createSuccess' : 'updateSuccess'), { icon: 'success' })
      // The screen that shows a changed one lies below.
      page.later(
        timeToRead.saved,
        () => void (id && id !== editing ? redirect('quotation-view', { id }) : leave()),
      )
      return true
    },
  })
  const { form } = writing
  // `ready` above uses `reports` and `photos`, which need the form in turn. So it must not be
  // called before these two lines have run.
  const reports = useSourceReports(form, editing)
  // The rows are fetched through a function, because the form and its list are replaced as a whole
  // now and then.
  const photos = useRowPhotos(() => form.value.rows, writing.keep)
  // A new quotation has nothing to load and is ready at once.
  const isReady = ref(!editing)

  // Sending comes second, since the form that was kept, with the files in it, is there only after
  // the opening.
  async function open(...record: Parameters<typeof writing.open>): Promise<void> {
    await writing.open(...record)
    // Those that were on their way when it was left.
    void photos.send()
  }

  async function begin(): Promise<void> {
    if (!editing) return open()
    try {
      const quotation = await getQuotation(editing)
      // An answer without a quotation takes the same way as a failed request: log, message, and
      // back.
      if (!quotation || !idOf(quotation)) throw new Error('no quotation')
      // Must come before the opening, which builds bodies with these origins.
      origins = await originsOf(quotation)
      const written = formOf(quotation)
      // Only an empty date is filled with today's; a stored one stays.
      written.quotation_date ||= todayYmd()
      void open(editing, written, quotation)
      isReady.value = true
    } catch (error) {
      writeLog('warn', 'pages/quotation-create', '[Quotation] load:', error)
      const status = { 403: translate('quotationView.noPermission') }
      toast(failureText(error, translate('quotationView.loadFailed'), { status }))
      page.later(timeToRead.failed, () => void leave())
    }
  }
  // Not awaited, as `useWriting` has to return at once. `isReady` tells when an existing quotation
  // was loaded.
  void begin()

  return {
    ...writing,
    isReady,
    reports,
    photos,
    problem: computed(() => formProblem(form.value)),
    // Stands after `...writing` and so replaces its `discard`: the same, and then the screen is
    // left.
    async discard(): Promise<void> {
      await writing.discard()
      await leave()
    },
  }
}
export type Writing = ReturnType<typeof useWriting>
