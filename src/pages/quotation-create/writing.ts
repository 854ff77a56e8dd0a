/** Writes a new quotation, or changes one. */
import { computed, ref } from 'vue'
import { readFindings } from '@/components/quotation/findings'
import { idOf } from '@/components/quotation/quotation'
import { useLoad } from '@/composables/reading/load'
import { useBusy } from '@/composables/screen/busy'
import { backOr } from '@/composables/screen/leave'
import { useDraft } from '@/composables/writing/drafts'
import { failureWords } from '@/composables/writing/failure-words'
import { newTried } from '@/composables/writing/sure-write'
import { redirect, type Page } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { getQuotation } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { failureText, statusOf } from '@/utils/server/failure'
import { emptyForm, formOf, formProblem, quotationBody, type QuotationForm } from './form'
import { useRowPhotos } from './row-photos'
import { useSaving, type TriedQuotation } from './saving'
import { useSourceReports } from './source-reports'

/** After a success and after a failed start, in milliseconds. */
const timeToRead = { saved: 600, failed: 400 }

const t = (key: string) => translate(`quotationCreateMobile.${key}`)
const log = (what: string, error: unknown) =>
  writeLog('warn', 'pages/quotation-create', `[Quotation] ${what}:`, error)

export const leave = () => backOr(() => redirect('quotation'))

export function useWriting(page: Page, opened: string) {
  /** The quotation that is changed; '' for a new one. */
  const stored = ref(opened)
  const form = ref(emptyForm())
  const content = () => JSON.stringify(form.value)
  const begun = ref(content())
  const isReady = ref(!opened)
  const isDone = ref(false)
  const isChanged = () => isReady.value && !isDone.value && content() !== begun.value

  const tried = newTried<TriedQuotation>()
  /** The quotation as it was opened, and as it was sent from here. */
  let known: readonly QuotationForm[] = []
  const draft = useDraft({
    type: 'quotation',
    tried,
    read: () => ({ form: form.value, known }),
    show(kept) {
      form.value = kept.form
      // Older versions haven't kept it.
      known = kept.known ?? known
    },
    isStarted: isChanged,
  })

  const reports = useSourceReports(form, opened)
  const photos = useRowPhotos(() => form.value.rows, draft.keep)

  /** Older items name their report, but not their work order. */
  const origins = useLoad(async () => {
    const ids = form.value.rows.flatMap((row) => (row.source_work_order_id ? [] : row.source_report_id || []))
    const found = await Promise.all([...new Set(ids)].map((id) => readFindings(id).catch(() => [])))
    return found.flat()
  })

  async function begin(): Promise<void> {
    if (opened) {
      try {
        const quotation = await getQuotation(opened)
        if (!idOf(quotation)) throw new Error('no quotation')
        form.value = formOf(quotation!)
        known = [formOf(quotation!)]
      } catch (error) {
        log('load', error)
        const texts = {
          status: { 403: translate('quotationView.noPermission') },
          server: true,
          fallback: translate('quotationView.loadFailed'),
        }
        toast(failureText(error, texts)!)
        page.later(timeToRead.failed, () => void leave())
        return
      }
      begun.value = content()
      isReady.value = true
      void origins.load()
    }
    await draft.open(opened || 'new')
  }
  void begin()

  const saving = useSaving(tried)
  const { busy, run } = useBusy()

  async function save(): Promise<boolean> {
    const say = failureWords()
    await reports.settled()
    const problem = formProblem(form.value) || (await photos.send())
    if (problem) {
      toast(problem)
      return false
    }
    const bodyOf = (written: QuotationForm) => quotationBody(written, origins.value.value ?? [])
    const editing = stored.value
    let id: string
    try {
      if (editing) {
        const body = await saving.withOthers(editing, bodyOf, form.value, known)
        if (!body) return false
        known = [...known, JSON.parse(content()) as QuotationForm]
        void draft.keep()
        id = await saving.update(editing, body)
      } else id = await saving.create(bodyOf(form.value))
    } catch (error) {
      log('save', error)
      const status = { 403: t(editing ? 'noPermissionUpdate' : 'noPermissionCreate') }
      toast(say(error, t(editing ? 'updateFailed' : 'createFailed'), status))
      // A colleague has deleted it: what was entered can still be saved as a new one.
      if (statusOf(error) === 404) stored.value = ''
      return false
    }
    isDone.value = true
    void draft.drop()
    toast(t(editing ? 'updateSuccess' : 'createSuccess'), { icon: 'success' })
    page.opener.emit('saved')
    // The screen that shows a changed one lies below.
    const isNew = id && id !== opened
    page.later(timeToRead.saved, () => void (isNew ? redirect('quotation-view', { id }) : leave()))
    return true
  }

  return {
    stored,
    form,
    isReady,
    isChanged,
    reports,
    photos,
    busy,
    problem: computed(() => formProblem(form.value)),
    /** The button stays busy until the screen goes. */
    save: () => run(() => draft.send(save, !stored.value), { hold: Boolean }),
    async discard(): Promise<void> {
      await draft.drop()
      await leave()
    },
  }
}
export type Writing = ReturnType<typeof useWriting>
