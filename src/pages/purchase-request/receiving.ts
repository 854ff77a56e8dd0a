/** The sheet in which arrived goods are booked. */
import { computed, reactive, ref, toRaw, watch } from 'vue'
import { parseLabel, scanCode } from '@/composables/asking/scan'
import { useStockList } from '@/composables/materials/spare-parts'
import { useBusy } from '@/composables/screen/busy'
import { useExclusiveOpen } from '@/composables/screen/exclusive-open'
import { useDraft } from '@/composables/writing/drafts'
import { failureWords } from '@/composables/writing/failure-words'
import { newTried, useSureWrite, type Tried } from '@/composables/writing/sure-write'
import { loading } from '@/platform/messages/loading'
import { toast } from '@/platform/messages/toast'
import { readPartLabel } from '@/records/part-label'
import type { SparePartOption } from '@/types'
import { addPurchaseReceipt, getPurchaseRequestReceipts, getSpareParts } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { readList } from '@/utils/server/replies'
import { anyHolds } from '@/utils/text/match'
import { buildOptions } from '@/utils/text/options'
import { typedNumber } from '@/utils/text/typed-number'
import { soon } from '@/utils/within'
import type { ShownRequest } from './detail'
import {
  findLine,
  findReceipt,
  receiptBody,
  receiptId,
  receiptLines,
  receiptProblem,
  withReceipt,
  type ReceiptBody,
  type ReceiptLine,
} from './receipt'
import { t } from './texts'

const idFields = ['value', 'location_id', 'storage_location_id', 'id']
const nameFields = ['label', 'full_path', 'location_name', 'name']

interface TriedReceipt extends Tried {
  /** What was sent last. */
  sent?: ReceiptBody
  /** Receipts that were there when the lines were read: an equal one that comes later was sent from here. */
  known?: string[]
}

/** The server may know the part by another of its codes. */
async function searchLine(lines: readonly ReceiptLine[], keyword: string) {
  const parts = await soon(getSpareParts({ keyword, size: 5 }))
  // Many parts are "for" another one: a name that holds the code names no part.
  const found = readList<Partial<SparePartOption>>(parts, ['items', 'data', 'history']).find(
    (part) =>
      anyHolds([part.spare_part_id, part.part_no, part.part_number], keyword) ||
      !anyHolds([part.name, part.spare_part_name], keyword),
  )
  if (!found) return undefined
  return lines.find(
    (line) =>
      line.spare_part_id === found.spare_part_id || (line.part_no !== '' && line.part_no === found.part_no),
  )
}

export function useReceiving({ request, receipts }: ShownRequest) {
  const open = ref(false)
  const form = reactive({ store: '', remark: '', lines: null as ReceiptLine[] | null })
  const scanned = ref('')
  const isChanged = ref(false)
  watch(form, () => (isChanged.value = true), { flush: 'sync' })
  const fields = useExclusiveOpen()
  const stores = useStockList('storage places')
  const { busy, run, whenFree } = useBusy()

  const tried = newTried<TriedReceipt>()
  const write = useSureWrite<boolean>(tried)
  const known = () => new Set(tried.known)
  const draft = useDraft({
    type: 'receipt',
    tried,
    read: () => ({ ...form }),
    // It may have been begun before its lines were there.
    show: (kept) => Object.assign(form, kept, { lines: kept.lines ?? form.lines }),
    isStarted: () => open.value && isChanged.value,
  })

  /** What is still to come may have changed since the request was read. */
  async function readLines() {
    await receipts.load()
    // A silent reload may have taken its place.
    if (receipts.loading.value) await receipts.read()
    const read = receipts.value.value
    // An older progress would offer goods again that were booked since.
    if (!open.value || form.lines || !read || receipts.failed.value) return
    tried.known = read.receipts.map(receiptId)
    const before = isChanged.value
    form.lines = receiptLines(read.progress, request.value.value?.items)
    isChanged.value = before
  }

  /**
   * Goods that a colleague has booked since the lines were read don't come again: of each line only what is left by now
   * can be meant. Answers whether there are any.
   */
  async function followOthers(id: string): Promise<boolean> {
    // It only helps: without an answer, the write itself will tell.
    const now = await soon(getPurchaseRequestReceipts(id))
    if (!now || now.receipts.every((receipt) => known().has(receiptId(receipt)))) return false
    tried.known = now.receipts.map(receiptId)
    for (const line of form.lines ?? []) {
      const left = now.progress.find((one) => one.request_item_id === line.request_item_id)?.remaining_qty
      if (left === undefined) continue
      line.remaining_qty = Number(left) || 0
      if (typedNumber(line.received_qty) > line.remaining_qty) line.received_qty = String(line.remaining_qty)
    }
    return true
  }

  async function findSent(id: string): Promise<true | undefined> {
    const now = await getPurchaseRequestReceipts(id)
    return tried.sent && findReceipt(now.receipts, known(), tried.sent) ? true : undefined
  }

  async function send(id: string, lines: readonly ReceiptLine[]) {
    const body = receiptBody(lines, form.store, form.remark)
    let text = t('receiptSuccess')
    const say = failureWords()
    try {
      const isOther = JSON.stringify(tried.sent) !== JSON.stringify(body)
      if (tried.sent && isOther && (await write.lookFor('receive', () => findSent(id)))) {
        // Sent again as it is now, the same goods would be booked twice.
        text = t('receivedBefore')
      } else {
        tried.sent = body
        const isSent = await write(
          'receive',
          async () => {
            if (await followOthers(id)) return false
            await addPurchaseReceipt(id, body)
            return true
          },
          () => findSent(id),
        )
        if (!isSent) return toast(t('receivedByOther'), { duration: 5000 })
      }
    } catch (error) {
      toast(say(error, t('receiptFailed')))
      // Somebody else may have booked them.
      if (isRefusal(statusOf(error))) await followOthers(id)
      return
    }
    toast(text, text === t('receiptSuccess') ? { icon: 'success' } : { duration: 5000 })
    if (receipts.value.value) receipts.set(withReceipt(receipts.value.value, tried.sent))
    finish()
  }

  /** The server has it, or its user has thrown it away. */
  function finish(): void {
    open.value = false
    void draft.drop()
  }

  function begin(): void {
    Object.assign(form, { store: '', remark: '', lines: null })
    scanned.value = ''
    isChanged.value = false
    Object.assign(tried, { unsure: {}, sent: undefined })
    void readLines()
  }
  /** Goods that had arrived at the server when the app was closed aren't offered again. */
  async function goOn(id: string): Promise<void> {
    if (!(await draft.open(id)) || !tried.sent) return
    const before = JSON.stringify(form)
    if (!(await soon(findSent(id))) || JSON.stringify(form) !== before || busy.value) return
    toast(t('receiptSuccess'), { icon: 'success' })
    void draft.drop()
    begin()
  }

  return {
    open,
    form,
    scanned,
    isChanged,
    fields,
    stores,
    storeOptions: computed(() =>
      buildOptions(stores.options.value, idFields, nameFields).map((option) => ({
        ...option,
        hint: String(option.raw.code ?? ''),
      })),
    ),
    /** Nobody can tell what is still to come. */
    failed: computed(() => receipts.failed.value && !receipts.loading.value),
    busy,
    readLines,
    start: whenFree(() => {
      open.value = true
      begin()
      void stores.ensure()
      void goOn(request.value.value!.request_id)
    }),
    close() {
      fields.close()
      finish()
    },
    /** Ticks the line of a label and takes over its batch. */
    async scan(): Promise<ReceiptLine | undefined> {
      const { lines } = form
      fields.close()
      scanned.value = ''
      const text = await scanCode({ empty: '', failed: t('scanFailedRetry') })
      if (!text || !lines) return undefined
      const end = loading(translate('common.loading'))
      const { partCode, batch } = readPartLabel(text, await parseLabel(text))
      const line = findLine(lines, partCode) ?? (partCode ? await searchLine(lines, partCode) : undefined)
      end()
      // Closed, or opened anew meanwhile.
      if (!open.value || toRaw(lines) !== toRaw(form.lines)) return undefined
      scanned.value = line ? `${t('scanMatched')}: ${line.spare_part_name}` : `${t('scanMismatch')}: ${text}`
      toast(scanned.value, line && { icon: 'success' })
      if (!line) return undefined
      line.isScanned = true
      line.batch_no ||= batch
      return line
    },
    async save() {
      const id = request.value.value?.request_id
      const { lines } = form
      if (!id || !lines) return
      const problem = receiptProblem(lines, form.store)
      if (problem) toast(problem)
      else await run(() => draft.send(() => send(id, lines)))
    },
  }
}
export type Receiving = ReturnType<typeof useReceiving>
