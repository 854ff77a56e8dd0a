/** A purchase request while it is written. */
import { lineProblem } from '@/components/goods/goods'
import type { PurchaseItem, PurchaseRequest } from '@/types'
import { labelled, translate } from '@/utils/i18n'
import { daysAgoYmd, formatTime } from '@/utils/text/format'
import { typedNumber } from '@/utils/text/typed-number'
import { t } from './texts'

export interface FormLine {
  /** Tells the lines apart on the screen. */
  key: number
  spare_part_id: string
  spare_part_name: string
  /** As typed. */
  quantity: string
  unit_price: string
}

/** The labels are for the eye alone. */
export interface RequestForm {
  title: string
  department_id: string
  department_label: string
  equipment_id: string
  equipment_label: string
  work_order_id: string
  work_order_label: string
  priority: string
  supplier_id: string
  supplier_label: string
  /** YYYY-MM-DD */
  expected_date: string
  remark: string
  items: FormLine[]
}

/** Those of an earlier visit were smaller. */
let lines = Date.now()
export const emptyLine = (): FormLine => ({
  key: ++lines,
  spare_part_id: '',
  spare_part_name: '',
  quantity: '1',
  unit_price: '',
})

export const emptyForm = (): RequestForm => ({
  title: '',
  department_id: '',
  department_label: '',
  equipment_id: '',
  equipment_label: '',
  work_order_id: '',
  work_order_label: '',
  priority: 'normal',
  supplier_id: '',
  supplier_label: '',
  expected_date: daysAgoYmd(-7),
  remark: '',
  items: [emptyLine()],
})

/** The day of whatever the server sends, '' when it is none. */
const dayOf = (value: unknown): string =>
  /^\d{4}-\d{2}-\d{2}/.exec(String(value ?? '').trim())?.[0] ??
  formatTime(value, 'date', { empty: '', unreadable: '' })

const lineOf = (item: PurchaseItem): FormLine => ({
  key: ++lines,
  spare_part_id: item.spare_part_id || '',
  spare_part_name: item.spare_part_name || item.name || '',
  quantity: String(Number(item.quantity ?? 1) || 0),
  unit_price: String(item.unit_price ?? 0),
})

export function formOf(request: PurchaseRequest): RequestForm {
  const text = (field: string) => String(request[field] || '')
  return {
    title: text('title'),
    department_id: text('department_id'),
    department_label: text('department_name'),
    equipment_id: text('equipment_id'),
    equipment_label: text('equipment_name'),
    work_order_id: text('work_order_id'),
    work_order_label: text('work_order_title'),
    priority: text('priority') || 'normal',
    supplier_id: text('supplier_id'),
    supplier_label: text('supplier_name'),
    expected_date: dayOf(request.expected_date),
    remark: text('remark'),
    items: request.items?.length ? request.items.map(lineOf) : [emptyLine()],
  }
}

const chosen = ({ items }: RequestForm) => items.filter((line) => line.spare_part_id)

export const lineName = ({ spare_part_name }: FormLine, position: number): string =>
  spare_part_name || `${t('itemsTitle')} #${position + 1}`

const isUntouched = ({ spare_part_name, quantity, unit_price }: FormLine): boolean =>
  !spare_part_name && typedNumber(unit_price) === 0 && [0, 1].includes(typedNumber(quantity))

/** What keeps the request from being saved, '' when nothing does. */
export function formProblem(form: RequestForm): string {
  if (!chosen(form).length) return t('selectAtLeastOneSparePart')
  const problems = form.items.flatMap((line, position) => {
    const name = lineName(line, position)
    // Without its part it isn't sent, but stands in the total.
    if (!line.spare_part_id)
      return isUntouched(line) ? [] : labelled(name, translate('inspection.selectPart'))
    return lineProblem(line, name, { quantity: t('quantity'), price: t('unitPrice') })
  })
  return problems.find(Boolean) ?? ''
}

/** What has no value isn't sent. */
export function requestBody(form: RequestForm) {
  const items = chosen(form).map(
    (line) =>
      ({
        spare_part_id: line.spare_part_id,
        spare_part_name: line.spare_part_name,
        quantity: typedNumber(line.quantity),
        unit_price: typedNumber(line.unit_price),
      }) satisfies Record<Exclude<keyof FormLine, 'key'>, unknown>,
  )
  const names = items.map((item) => item.spare_part_name).join('、')
  return {
    title: form.title.trim() || `${t('defaultTitlePrefix')} - ${names}`,
    priority: form.priority || 'normal',
    items,
    department_id: form.department_id || undefined,
    equipment_id: form.equipment_id || undefined,
    work_order_id: form.work_order_id || undefined,
    supplier_id: form.supplier_id || undefined,
    expected_date: dayOf(form.expected_date) || undefined,
    remark: form.remark || undefined,
  } satisfies Record<Exclude<keyof RequestForm, `${string}_label`>, unknown>
}
export type RequestBody = ReturnType<typeof requestBody>

/** Another part begins at no price; a quantity below 1 is none. Answers whether the line had another part. */
export function takePart(line: FormLine, part: { value: string; label: string }): boolean {
  const isChanged = line.spare_part_id !== '' && line.spare_part_id !== part.value
  line.spare_part_id = part.value
  line.spare_part_name = part.label
  if (typedNumber(line.quantity) < 1) line.quantity = '1'
  if (isChanged) line.unit_price = ''
  return isChanged
}

export interface PartDefaults {
  suggested_quantity?: number | null
  suggested_unit_price?: number | null
  default_supplier_id?: string | null
}

/** What is usual for a part fills in what nobody has typed. `before` is the line as it was when the part was chosen. */
export function takeDefaults(
  line: FormLine,
  before: FormLine,
  isChanged: boolean,
  usual: PartDefaults,
): void {
  if (line.spare_part_id !== before.spare_part_id) return
  const quantity = Number(usual.suggested_quantity)
  if (quantity && line.quantity === before.quantity && typedNumber(line.quantity) <= 1) {
    line.quantity = String(quantity)
  }
  const price = usual.suggested_unit_price ?? null
  if (
    price !== null &&
    line.unit_price === before.unit_price &&
    (isChanged || typedNumber(line.unit_price) <= 0)
  ) {
    line.unit_price = String(Number(price) || 0)
  }
}
