/** Writes a new request, or changes one. */
import { useRecordForm } from '@/composables/writing/record-form'
import { toast } from '@/platform/messages/toast'
import type { PurchaseRequest } from '@/types'
import {
  apiRequest,
  createPurchaseRequest,
  getPurchaseRequest,
  getPurchaseRequests,
  updatePurchaseRequest,
} from '@/utils/api'
import { path } from '@/utils/server/address'
import { rounded } from '@/utils/decimals'
import { soon } from '@/utils/within'
import { useChoices } from './choices'
import {
  emptyForm,
  emptyLine,
  formOf,
  formProblem,
  requestBody,
  takeDefaults,
  takePart,
  type FormLine,
  type PartDefaults,
  type RequestBody,
  type RequestForm,
} from './form'
import { isOpen } from './rules'
import { t } from './texts'

/** The request as it was saved, until it is read again: what a colleague has chosen in it isn't named here. */
const savedAs = (form: RequestForm, body: RequestBody): Partial<PurchaseRequest> => ({
  ...body,
  department_name: body.department_id === form.department_id ? form.department_label : undefined,
  equipment_name: body.equipment_id === form.equipment_id ? form.equipment_label : undefined,
  work_order_title: body.work_order_id === form.work_order_id ? form.work_order_label : undefined,
  supplier_name: body.supplier_id === form.supplier_id ? form.supplier_label : undefined,
  total_amount: rounded(
    body.items.reduce((sum, line) => sum + line.quantity * line.unit_price, 0),
    2,
  ),
})

/** `saved` gets the request's id, '' when the server didn't tell it. */
export function useWriting(saved: (id: string, request: Partial<PurchaseRequest>) => unknown) {
  const choices = useChoices()
  /** What is usual for the chosen parts is on its way. */
  let filling: Promise<unknown> = Promise.resolve()

  const writing = useRecordForm<RequestForm, PurchaseRequest, RequestBody>({
    draft: 'purchase_request',
    empty: emptyForm,
    bodyOf: requestBody,
    // A request from the server takes the same way through the form as a typed one, so both sides
    // have the same shape when they are compared.
    said: (request) => requestBody(formOf(request)),
    labels: () => ({
      title: { name: t('titleLabel'), isText: true },
      priority: t('urgency'),
      department_id: t('department'),
      equipment_id: t('equipment'),
      work_order_id: t('workOrder'),
      supplier_id: t('supplier'),
      expected_date: t('expectedDate'),
      remark: { name: t('remark'), isText: true },
      items: {
        name: t('itemsTitle'),
        lines: {
          // Lines are matched by their part, not by their position, so moving a line doesn't make
          // it another one.
          key: (line) => line.spare_part_id,
          name: (line) => line.spare_part_name,
          follows: ['spare_part_name'],
        },
      },
    }),
    // Taken from the body, not from the field: a blank title shows as the one made of the part
    // names.
    name: (form) => requestBody(form).title,
    // A part that was just chosen would be asked for without a price.
    ready: async () => void (await soon(filling)),
    problem: formProblem,
    server: {
      newest: async () => (await getPurchaseRequests({ page: 1, page_size: 20 })).rows,
      idOf: ({ request_id }) => request_id,
      read: getPurchaseRequest,
      create: async (body) =>
        (await createPurchaseRequest({ ...body, trigger_type: 'manual' }))?.request_id ?? '',
      update: (id, body) =>
        // A server that only changes what it gets would leave an emptied remark as it was.
        updatePurchaseRequest(id, { ...body, trigger_type: 'manual', remark: body.remark ?? '' }),
    },
    // Once it is neither a draft nor returned, it can't be changed any more.
    isClosed: (request) => !isOpen(request),
    failure: () => [t('saveFailed')],
    saved({ id, body, isNew }) {
      toast(t(isNew ? 'quickCreateCreated' : 'quickCreateUpdated'), { icon: 'success' })
      // The labels come from the form and the ids from the body, which may differ after a merge;
      // `savedAs` names only those that still agree.
      saved(id, savedAs(writing.form.value, body))
    },
  })
  const { form } = writing

  // Opens an empty form, or that of `opened`. The lists load alongside and nothing waits for them,
  // so a label may have to be found without them.
  function begin(opened?: PurchaseRequest): void {
    for (const list of [choices.departments, choices.equipment, choices.orders, choices.suppliers])
      void list.ensure()
    void choices.parts.loadBasics()
    if (!opened) return void writing.open()
    const written = formOf(opened)
    // A request without a date gets the one a new form would have.
    written.expected_date ||= emptyForm().expected_date
    void writing.open(opened.request_id, written, opened)
  }

  // The part is in the line at once; its usual quantity, price and supplier follow when the server
  // answers. By then the line may have been edited, removed or given another part, hence the
  // checks after the wait.
  async function fillIn(line: FormLine, part: { value: string; label: string }): Promise<void> {
    const isAnother = takePart(line, part)
    // Must be copied after `takePart` and before the request. If the price is typed as '30' during
    // the wait, it differs from this copy and stays, while an untouched quantity is still filled.
    const before = { ...line }
    // A failure only means no defaults: the chosen part stays and nothing is reported.
    const usual = await apiRequest<PartDefaults | null>(
      path`/api/v1/spare-parts/${part.value}/quick-create-defaults`,
    ).catch(() => null)
    const next = form.value
    // The line was removed, or the form was replaced by another one, during the wait.
    if (!usual || !next.items.includes(line)) return
    // Nobody would see another quantity any more.
    if (writing.busy.value) delete usual.suggested_quantity
    takeDefaults(line, before, isAnother, usual)
    const supplier = usual.default_supplier_id
    // The supplier belongs to the whole request, so the first part that brings one decides, and a
    // chosen one is kept. A line that has changed its part meanwhile brings none.
    if (!supplier || next.supplier_id || line.spare_part_id !== before.spare_part_id) return
    next.supplier_id = supplier
    // Falls back to the id while the list of suppliers isn't there or doesn't hold this one.
    next.supplier_label =
      choices.suppliers.options.value.find(({ value }) => value === supplier)?.label ?? supplier
  }

  return {
    ...writing,
    choices,
    // Wrapped so that an argument from the caller, such as a click event, isn't taken for a
    // request to open.
    create: () => begin(),
    edit: begin,
    addLine: () => void form.value.items.push(emptyLine()),
    removeLine(line: FormLine) {
      // The last line stays, so the form has at least one to fill in.
      if (form.value.items.length > 1) form.value.items = form.value.items.filter((one) => one !== line)
    },
    /** An order brings its equipment, unless one was chosen. */
    chooseOrder(option: { value: string; label: string; raw: Record<string, unknown> }) {
      const next = form.value
      next.work_order_id = option.value
      next.work_order_label = option.label
      // A missing equipment becomes '' here; `String` alone would make it the text "undefined".
      const equipment = String(option.raw.equipment_id || '')
      if (next.equipment_id || !equipment) return
      next.equipment_id = equipment
      next.equipment_label =
        choices.equipment.options.value.find(({ value }) => value === equipment)?.label ?? equipment
    },
    choosePart(line: FormLine, part: { value: string; label: string }) {
      // Joined with what is already on its way: if only the latest were kept, `ready` would no
      // longer wait for a slower part chosen earlier.
      filling = Promise.all([filling, fillIn(line, part)])
    },
  }
}
export type Writing = ReturnType<typeof useWriting>
