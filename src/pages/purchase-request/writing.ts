/** Writes a new request, or changes one, and saves it once. */
import { computed, ref } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { useDraft } from '@/composables/writing/drafts'
import { failureWords } from '@/composables/writing/failure-words'
import { newTried } from '@/composables/writing/sure-write'
import { toast } from '@/platform/messages/toast'
import type { PurchaseRequest } from '@/types'
import { apiRequest } from '@/utils/api'
import { path } from '@/utils/server/address'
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
import { useSaving, type TriedRequest } from './saving'
import { t } from './texts'

const names = {
  department_id: ['department_name', 'department_label'],
  equipment_id: ['equipment_name', 'equipment_label'],
  work_order_id: ['work_order_title', 'work_order_label'],
  supplier_id: ['supplier_name', 'supplier_label'],
} as const

/** The request as it was saved, until it is read again. `now`: what a colleague has chosen in it is named there. */
const savedAs = (
  form: RequestForm,
  body: RequestBody,
  now?: PurchaseRequest | null,
): Partial<PurchaseRequest> => ({
  ...body,
  ...Object.fromEntries(
    Object.entries(names).map(([field, [name, label]]) => {
      const isOwn = (body[field as keyof typeof names] ?? '') === form[field as keyof typeof names]
      return [name, isOwn ? form[label] : now?.[name]]
    }),
  ),
  total_amount: body.items.reduce((sum, line) => sum + line.quantity * line.unit_price, 0),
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
  /** What is usual for the chosen parts is on its way. */
  let filling: Promise<unknown> = Promise.resolve()

  const tried = newTried<TriedRequest>()
  /** The request as it was opened, and as it was sent from here. */
  let known: readonly RequestBody[] = []
  /** What changes in the form from then on is no other request. */
  let isSaved = false
  const draft = useDraft({
    type: 'purchase_request',
    tried,
    read: () => ({ form: form.value, known }),
    show(kept) {
      form.value = kept.form
      form.value.items.forEach((line) => (line.key = emptyLine().key))
      known = kept.known ?? known
    },
    isStarted: () => !isSaved && isChanged.value,
  })
  const saving = useSaving(tried)

  const lists = () => [choices.departments, choices.equipment, choices.orders, choices.suppliers]
  function begin(next: RequestForm, request: string): void {
    form.value = next
    id.value = request
    isSaved = false
    begun.value = content()
    for (const list of lists()) void list.ensure()
    void choices.parts.loadBasics()
    void draft.open(request || 'new')
  }

  async function fillIn(line: FormLine, part: { value: string; label: string }): Promise<void> {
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
  }

  async function send(): Promise<void> {
    const own = requestBody(form.value)
    let body = own
    let shown = savedAs(form.value, own)
    const editing = id.value
    const say = failureWords()
    try {
      if (editing) {
        const merged = await saving.withOthers(editing, own, known)
        if (!merged) return
        body = merged.body
        shown = savedAs(form.value, body, merged.now)
        known = [...known, own]
        void draft.keep()
      }
      const request = await (editing ? saving.update(editing, body) : saving.create(body))
      toast(t(editing ? 'quickCreateUpdated' : 'quickCreateCreated'), { icon: 'success' })
      isSaved = true
      void draft.drop()
      saved(request, shown)
    } catch (error) {
      toast(say(error, t('saveFailed')))
    }
  }

  return {
    form,
    id,
    choices,
    isChanged,
    busy,
    create: () => begin(emptyForm(), ''),
    edit(request: PurchaseRequest) {
      const opened = formOf(
        request,
        (list, value) =>
          choices[list].options.value.find((option) => value && option.value === value)?.label ?? '',
      )
      known = [requestBody(opened)]
      begin(opened, request.request_id)
    },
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
    choosePart(line: FormLine, part: { value: string; label: string }) {
      filling = Promise.all([filling, fillIn(line, part)])
    },
    save: () =>
      run(async () => {
        // A part that was just chosen would be asked for without a price.
        await soon(filling)
        const problem = formProblem(form.value)
        if (problem) toast(problem)
        else await draft.send(send, !id.value)
      }),
  }
}
export type Writing = ReturnType<typeof useWriting>
