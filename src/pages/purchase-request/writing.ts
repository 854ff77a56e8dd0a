/** Writes a new request, or changes one, and saves it once. */
import { computed, ref } from 'vue'
import { typedTotal } from '@/components/goods/goods'
import { useBusy } from '@/composables/screen/busy'
import { useDraft } from '@/composables/writing/drafts'
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import { toast } from '@/platform/toast'
import type { Attempt, PurchaseRequest } from '@/types'
import { apiRequest, getPurchaseRequest, getPurchaseRequests } from '@/utils/api'
import { findArrived } from '@/utils/offline/arrival'
import { path } from '@/utils/server/address'
import { failureText } from '@/utils/server/failure'
import { firstText, readRecord } from '@/utils/server/replies'
import { useChoices } from './choices'
import {
  emptyForm,
  emptyLine,
  formOf,
  formProblem,
  isSaved,
  requestBody,
  takeDefaults,
  takePart,
  type FormLine,
  type PartDefaults,
  type RequestBody,
  type RequestForm,
} from './form'
import { readRequests } from './list'
import { t } from './texts'

const read = async (id: string) => readRecord<PurchaseRequest | null>(await getPurchaseRequest(id))

/** An own request of that time with the same lines. The list may leave them out. */
async function findCreated(body: RequestBody, attempt: Attempt): Promise<string | undefined> {
  const rows = readRequests(await getPurchaseRequests({ page: 1, page_size: 20 }))
  const alike = rows.filter((row) => findArrived([row], body, ['title', 'priority'], attempt))
  const whole = await Promise.all(alike.map((row) => (row.items ? row : read(row.request_id))))
  return whole.find((request) => request && isSaved(request, body))?.request_id
}

/** The request as it was saved, until it is read again. */
const savedAs = (form: RequestForm, body: RequestBody): Partial<PurchaseRequest> => ({
  ...body,
  department_name: form.department_label,
  equipment_name: form.equipment_label,
  work_order_title: form.work_order_label,
  supplier_name: form.supplier_label,
  total_amount: typedTotal(form.items),
})

/** `saved` gets the request's id, '' when the server didn't tell it. */
export function useWriting(saved: (id: string, request: Partial<PurchaseRequest>) => unknown) {
  const choices = useChoices()
  const form = ref(emptyForm())
  const id = ref('')
  const begun = ref('')
  const content = () => JSON.stringify(form.value)
  const isChanged = computed(() => content() !== begun.value)
  const { busy, run } = useBusy()

  const tried: Tried = { unsure: {} }
  const write = useSureWrite<string>(tried)
  // Kept only while it is sent: the session may end on the way.
  const draft = useDraft({
    type: 'purchase_request',
    typing: false,
    read: () => ({ form: form.value, tried }),
    show(kept) {
      form.value = kept.form
      form.value.items.forEach((line) => (line.key = emptyLine().key))
      Object.assign(tried, kept.tried)
    },
    isStarted: () => isChanged.value,
  })

  const lists = () => [choices.departments, choices.equipment, choices.orders, choices.suppliers]
  function begin(next: RequestForm, request: string): void {
    form.value = next
    id.value = request
    begun.value = content()
    for (const list of lists()) void list.ensure()
    void choices.parts.loadBasics()
    void draft.open(request || 'new')
  }

  async function send(): Promise<void> {
    const body = requestBody(form.value)
    const shown = savedAs(form.value, body)
    const editing = id.value
    const writing = write(
      JSON.stringify([editing, body]),
      async () => {
        if (!editing) {
          const reply = await apiRequest('/api/v1/purchase-requests', { method: 'POST', data: body })
          return firstText(reply, ['request_id', 'data.request_id'])
        }
        await apiRequest(path`/api/v1/purchase-requests/${editing}`, { method: 'PUT', data: body })
        return editing
      },
      async (attempt) => {
        if (!editing) return findCreated(body, attempt)
        const request = await read(editing)
        return request && isSaved(request, body) ? editing : undefined
      },
    )
    void draft.keep()
    try {
      const request = await writing
      toast(t(editing ? 'quickCreateUpdated' : 'quickCreateCreated'), { icon: 'success' })
      void draft.drop()
      saved(request, shown)
    } catch (error) {
      toast(failureText(error, { server: true, fallback: t('saveFailed') })!)
    }
  }

  return {
    form,
    id,
    choices,
    isChanged,
    busy,
    create: () => begin(emptyForm(), ''),
    edit: (request: PurchaseRequest) =>
      begin(
        formOf(
          request,
          (list, value) =>
            choices[list].options.value.find((option) => value && option.value === value)?.label ?? '',
        ),
        request.request_id,
      ),
    /** Its user has thrown it away. */
    discard() {
      begun.value = content()
      void draft.drop()
    },
    addLine: () => void form.value.items.push(emptyLine()),
    removeLine(line: FormLine) {
      if (form.value.items.length > 1) form.value.items = form.value.items.filter((one) => one !== line)
    },
    /** An order brings its equipment, unless one was chosen. */
    chooseOrder(option: { value: string; label: string; raw: Record<string, unknown> }) {
      const next = form.value
      next.work_order_id = option.value
      next.work_order_label = option.label
      const equipment = String(option.raw.equipment_id || '')
      if (next.equipment_id || !equipment) return
      next.equipment_id = equipment
      next.equipment_label =
        choices.equipment.options.value.find(({ value }) => value === equipment)?.label ?? equipment
    },
    async choosePart(line: FormLine, part: { value: string; label: string }) {
      const isAnother = takePart(line, part)
      const before = { ...line }
      const usual = await apiRequest<PartDefaults | null>(
        path`/api/v1/spare-parts/${part.value}/quick-create-defaults`,
      ).catch(() => null)
      const next = form.value
      if (!usual || !next.items.includes(line)) return
      takeDefaults(line, before, isAnother, usual)
      const supplier = usual.default_supplier_id
      if (!supplier || next.supplier_id || line.spare_part_id !== before.spare_part_id) return
      next.supplier_id = supplier
      next.supplier_label =
        choices.suppliers.options.value.find(({ value }) => value === supplier)?.label ?? supplier
    },
    async save() {
      const problem = formProblem(form.value)
      if (problem) toast(problem)
      else await run(send)
    },
  }
}
export type Writing = ReturnType<typeof useWriting>
