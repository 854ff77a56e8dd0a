/**
 * Booking spare parts on an order: choosing or scanning a part, then sending it, or keeping it until there is a
 * network. `MaterialFields` draws the form and `MaterialRecords` what was booked.
 */
import { computed, proxyRefs, shallowReactive, watch } from 'vue'
import { closeDropdown } from '@/components/base/dropdown'
import type { BookedMaterials } from '@/composables/materials/booked-materials'
import { useBusy } from '@/composables/screen/busy'
import { useLatest } from '@/composables/reading/latest'
import { useDraft } from '@/composables/writing/drafts'
import { sendOrQueue } from '@/composables/writing/offline-queue'
import { parseLabel, scanCode, type Label } from '@/composables/asking/scan'
import { useBus } from '@/platform/bus'
import { findParts, useStockList } from '@/composables/materials/spare-parts'
import { loading } from '@/platform/messages/loading'
import { toast, type ToastOptions } from '@/platform/messages/toast'
import type { MaterialRecord, WorkOrder } from '@/types'
import { path } from '@/utils/server/address'
import { addWorkOrderMaterials } from '@/utils/api'
import { failureText, notStoredText } from '@/utils/server/failure'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { flattenTree, type TreeOption } from '@/utils/text/options'
import { firstText } from '@/utils/server/replies'
import { inFormWords, RequestError } from '@/utils/server/request-error'
import { refusalWords } from '@/vocabulary/refusals'
import { emptyEntry, isComplete, isStarted, materialBody, shortStock, type MaterialEntry } from './entry'
import { usePartList, type PartList, type PartScope } from './part-list'
import { readLabel, readParts, withOwnWords, type PartFields } from './parts'
import type { MaterialTexts } from './texts'

interface MaterialFormOptions {
  /** The order that the parts are for; null while none is chosen. */
  target(): WorkOrder | null
  records: BookedMaterials
  texts(): MaterialTexts
  /** What the list of waiting writes shows, beside the part's name and the quantity. */
  meta(entry: MaterialEntry, locationName: string): Record<string, unknown>
  /** Booked or queued; the form is empty again. */
  saved(order: WorkOrder): void

  partFields?: PartFields
  /** The price that is sent: the part's, or one that a scanned label may have set. */
  unitCost?: 'part' | 'form'
  /** Sent when nothing was noted. */
  defaultNotes?(): string
  replacedInItems?: boolean
  /** Of a label without a code, the batch that was read counts; else its whole text. */
  keepBatch?: boolean
  /** The next part is likely of the same category. */
  keepCategory?: boolean
  /** A tap on the scope that is chosen already does nothing; else it empties the choice of a part. */
  ignoreSameScope?: boolean
  tell?(text: string, options?: ToastOptions): void
}

export interface MaterialForm {
  readonly entry: MaterialEntry
  readonly texts: MaterialTexts
  readonly parts: PartList
  readonly locations: readonly TreeOption[]
  readonly locationsLoading: boolean
  /** Nobody could ask for them. */
  readonly locationsFailed: boolean
  /** Quotation lines in whose place the part may be booked, after the choice of none. */
  readonly replaceable: readonly { value: string; label: string }[]
  /** The stock when it is too low, else null. */
  readonly shortage: number | null
  readonly complete: boolean
  /** Closing would throw something away. */
  readonly unsaved: boolean
  readonly submitting: boolean

  /** Empties the form and loads what it needs, for the order that is the target now. */
  open(): Promise<void> | undefined
  /** Another target: its own parts and quotation lines; the rest of the entry stays. */
  follow(): Promise<void>
  /** Asks again for lists that are missing: somebody is about to choose from them. */
  completeLists(): void
  /** Ends searches and scans. What was entered is thrown away. */
  close(): void
  setPartScope(scope: PartScope): Promise<void>
  selectSpareCategory(id: string): void
  selectPart(part: MaterialEntry['part']): void
  scan(): Promise<void>
  submitMaterial(): Promise<void>
  /** What a record's part is called, '' when nobody knows. */
  getMaterialName(record: MaterialRecord): string
}

const matchToast = { duration: 2500 }
const nothingSaved = 'workorder.material.add_failed'

async function send(orderId: string, body: Record<string, unknown>) {
  const reply = await addWorkOrderMaterials(orderId, body)
  const saved = reply?.saved
  if (!reply || Number.parseFloat(String(saved)) <= 0) throw new RequestError(nothingSaved, 400)
  return reply
}

export function useMaterialForm(options: MaterialFormOptions): MaterialForm {
  const { target, records, meta, saved, tell = toast } = options
  const texts = computed(options.texts)
  const entry = shallowReactive(emptyEntry())
  const { busy: submitting, run, whenFree } = useBusy()
  const latestScan = useLatest()

  const draft = useDraft<MaterialEntry>({
    type: 'material',
    read: () => ({ ...entry }),
    show: (kept) => Object.assign(entry, kept),
    isStarted: () => isStarted(entry),
  })
  const openDraft = () => {
    const order = target()
    if (order) void draft.open(order.work_order_id)
  }

  const parts = usePartList({
    equipmentId: () => firstText(target(), ['equipment_id', 'asset_id']),
    category: () => entry.category_id,
    fields: options.partFields,
    failed: () => texts.value.partsFailed && tell(texts.value.partsFailed),
  })
  const places = useStockList('storage places')
  const locations = computed(() =>
    flattenTree(places.options.value, {
      id: ['location_id', 'id'],
      name: ['name'],
      parentId: ['parent_id'],
    }),
  )

  function endSearches() {
    parts.search.clear()
    latestScan.drop()
    closeDropdown()
  }

  function selectPart(part: MaterialEntry['part']) {
    const isAnother = entry.part && entry.part.spare_part_id !== part?.spare_part_id
    if (isAnother && entry.batch_no === entry.scanned_batch) entry.batch_no = ''
    entry.part = part
    entry.unit_cost = part?.unit_price ?? 0
    parts.search.clear()
    takeUsualPlace()
  }

  function takeUsualPlace() {
    const usual = entry.part?.storage_location_id
    if (usual && locations.value.some(({ value }) => value === usual)) entry.storage_location_id = usual
  }
  // The part may have been chosen before the places came.
  watch(locations, () => entry.storage_location_id || takeUsualPlace())

  function reset(category_id = '') {
    Object.assign(entry, emptyEntry(), { category_id })
    endSearches()
  }

  async function follow() {
    endSearches()
    selectPart(null)
    entry.replace_quotation_item_id = ''
    // What was begun goes along to the other order.
    void draft.drop()
    openDraft()
    await parts.follow()
  }

  async function open() {
    reset()
    openDraft()
    await Promise.all([parts.loadBasics(), places.ensure(), target() && parts.follow()])
  }

  function apply(scanned: string, read: Label) {
    const label = withOwnWords(read, parts.known)
    const { recognized, unknownCode, batchFilled } = texts.value
    const meaning = readLabel(label, scanned, {
      // Of a model that nobody could read in time, nobody knows what belongs to it.
      offered: parts.loading ? parts.known : parts.offered,
      known: parts.known,
      categories: parts.wantedCategories,
      keepBatch: options.keepBatch,
    })
    // The label of another part says nothing about the one that stays chosen.
    const isOther = 'outside' in meaning || ('unknown' in meaning && entry.part)
    if (!isOther && options.unitCost === 'form' && label.price !== undefined) entry.unit_cost = label.price
    if ('part' in meaning) selectPart(meaning.part)
    const batch = 'batch' in meaning ? meaning.batch : label.batch
    if (!isOther && batch) entry.batch_no = entry.scanned_batch = batch

    if ('batch' in meaning) {
      tell(batchFilled, { icon: 'success' })
    } else if ('unknown' in meaning) {
      parts.search.text.value = meaning.unknown
      tell(`${unknownCode}: ${meaning.unknown}`, matchToast)
    } else if ('outside' in meaning) {
      const key =
        meaning.outside === 'bom'
          ? 'workorderDetail.material.bomScanMismatch'
          : 'sparePartCategory.scanMismatch'
      tell(t(key), matchToast)
    } else {
      tell(recognized(meaning.part.name, label.batch), matchToast)
    }
  }

  /** After a refusal: a colleague may have taken the part since its stock was read. */
  async function renewStock() {
    const { part } = entry
    if (!part) return
    const rows = await findParts({ keyword: part.name, limit: 50 }).catch(() => [])
    const now = readParts(rows, options.partFields).find((one) => one.spare_part_id === part.spare_part_id)
    if (now && entry.part === part) entry.part = now
  }

  async function book(order: WorkOrder) {
    const { added, queued, notKept, failed } = texts.value
    const id = order.work_order_id
    const body = materialBody(entry, {
      notes: options.defaultNotes?.(),
      replacedInItems: options.replacedInItems,
    })
    const location = locations.value.find(({ value }) => value === entry.storage_location_id)?.label ?? ''
    const result = await sendOrQueue(() => send(id, body), {
      url: path`/api/v1/work-orders/${id}/materials`,
      body,
      type: 'material',
      workOrderId: id,
      meta: { partName: entry.part?.name ?? '', quantity: body.quantity, ...meta(entry, location) },
      fields: ['part_id', 'quantity', 'batch_no', 'storage_location_id', 'notes'],
      kept: draft.drop,
    }).catch((error: unknown) => {
      writeLog('error', 'components/material-form', '[Materials] neither sent nor kept:', error)
      tell(notStoredText(error, notKept))
      return null
    })
    if (!result) return
    if ('refused' in result) {
      void draft.keep()
      writeLog('warn', 'components/material-form', '[Materials] refused:', result.refused)
      const words = texts.value
      const names = {
        part_id: words.part,
        quantity: words.quantity,
        storage_location_id: words.location,
        batch_no: words.batch,
        notes: words.notes,
      }
      tell(failureText(inFormWords(result.refused, names), failed, { contains: refusalWords() }))
      void renewStock()
      return
    }
    if ('sent' in result) {
      tell(added, { icon: 'success' })
      records.add(id, result.sent.items)
    } else {
      tell(queued)
      await records.showWaiting()
      void result.ending?.then((late) => {
        if ('sent' in late) records.add(id, late.sent.items)
        return records.showWaiting()
      })
    }
    reset(options.keepCategory ? entry.category_id : '')
    saved(order)
  }

  useBus('tenant-changed', () => reset())

  const form = {
    entry,
    texts,
    parts,
    locations,
    locationsLoading: places.loading,
    locationsFailed: places.failed,
    replaceable: computed(() => {
      const lines = records.rows
        .filter((record) => record.quotation_item_id && !record.offline)
        .map((record) => {
          const value = String(record.quotation_item_id)
          const name = getMaterialName(record) || record.part_id || t('workorderDetail.material.partDefault')
          return { value, label: `${name} · ${record.quotation_meta?.quotation_code || value}` }
        })
      const none = { value: '', label: t('workorderDetail.material.replaceNone') }
      return [none, ...new Map(lines.map((line) => [line.value, line])).values()]
    }),
    shortage: computed(() => shortStock(entry)),
    complete: computed(() => Boolean(target()) && isComplete(entry)),
    unsaved: computed(() => isStarted(entry)),
    submitting,

    open: whenFree(open),
    follow,
    completeLists() {
      parts.complete()
      void places.ensure()
    },
    close() {
      endSearches()
      void draft.drop()
    },
    async setPartScope(scope: PartScope) {
      if (options.ignoreSameScope && scope === parts.scope) return
      selectPart(null)
      await parts.setScope(scope)
    },
    selectSpareCategory(id: string) {
      entry.category_id = id
      const categories = parts.wantedCategories
      if (entry.part && categories && !categories.has(entry.part.category_id ?? '')) selectPart(null)
    },
    selectPart,
    async scan() {
      const isCurrent = latestScan.start()
      parts.complete()
      const scanned = await scanCode(texts.value.scanning)
      if (!scanned || !isCurrent()) return
      // Booked before it is read, the part would go without its batch.
      const end = loading(t('common.loading'))
      const [label] = await Promise.all([parseLabel(scanned), parts.settled()])
      end()
      if (isCurrent()) apply(scanned, label)
    },
    async submitMaterial() {
      const order = target()
      if (!order || !isComplete(entry)) return tell(texts.value.incomplete)
      await run(() => draft.send(() => book(order)))
    },
    getMaterialName,
  }
  return proxyRefs(form)

  function getMaterialName(record: MaterialRecord): string {
    return record.part_name || (record.part_id ? parts.nameOf(record.part_id) : '')
  }
}
