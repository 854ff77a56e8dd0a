/** What can be done about a report: count it anew, hand it in, delete it, read it as a file. */
import { faFilePdf, faLock, faPaperPlane, faRotate, faTrashCan } from '@fortawesome/free-solid-svg-icons'
import { computed, ref } from 'vue'
import type { FootAction } from '@/components/base/OutcomeFoot.vue'
import { submit } from '@/composables/approvals/actions'
import { confirm } from '@/composables/asking/confirm'
import { usePdfExport } from '@/composables/documents/export-pdf'
import { backOr } from '@/composables/screen/leave'
import { useSureWrite } from '@/composables/writing/sure-write'
import { replaceAll, type Page } from '@/platform/pages'
import { toast } from '@/platform/toast'
import { apiRequest } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { can } from '@/utils/permissions'
import { path } from '@/utils/server/address'
import { failureText } from '@/utils/server/failure'
import { readRecord } from '@/utils/server/replies'
import type { Report } from './report'
import { log, readApproval, readReport, type ShownReport } from './shown-report'

const t = (key: string) => translate(`aggregateReportMobile.${key}`)
/** After a deletion, in milliseconds. */
const timeToRead = 1200

export const leave = () => backOr(() => replaceAll('aggregate-report'))

export function useReportActions(page: Page, shown: ShownReport) {
  const { id, report, approval } = shown
  const isDeleted = ref(false)
  const status = computed(() => approval.value.value?.approval_status ?? '')
  const isPending = computed(() => status.value === 'pending')
  const rights = computed(() => {
    const current = report.value.value
    if (!current || isPending.value || isDeleted.value) return { recalc: false, submit: false, delete: false }
    const isOpen = current.status !== 'archived'
    return {
      recalc: isOpen && can('aggregate_report:recalc'),
      submit: isOpen && status.value !== 'approved' && can('aggregate_report:submit'),
      delete: can('aggregate_report:delete'),
    }
  })

  /** Asks first. A failure is told, and the question goes. */
  const ask = (
    what: 'Recalc' | 'Submit' | 'Delete',
    act: () => Promise<void>,
    failed: { fallback: string; locked?: boolean },
  ) =>
    confirm({
      title: t(`action${what}`),
      message: t(`confirm${what}`),
      ok: t(`action${what}`),
      danger: what === 'Delete',
      async run() {
        try {
          await act()
        } catch (error) {
          log(what, error)
          const own: Record<number, string> = { 403: t('noPermission') }
          if (failed.locked) own[409] = t('lockedByApproval')
          toast(failureText(error, { status: own, server: true, fallback: t(failed.fallback) })!)
          void shown.renew()
        }
        return true
      },
    })

  const recalculated = useSureWrite<Report>()
  const recalc = () =>
    ask(
      'Recalc',
      async () => {
        const fresh = await recalculated(
          'recalculate',
          async () =>
            readRecord<Report>(
              await apiRequest(path`/api/v1/aggregate-reports/${id}/recalculate`, {
                method: 'POST',
                data: {},
              }),
            ),
          // What agrees with its orders has been counted.
          async () => {
            const now = await readReport(id)
            return now?.summary_json && !now.is_stale ? now : undefined
          },
        )
        report.set(fresh)
        void shown.findings.load()
        toast(t('recalcSuccess'), { icon: 'success' })
      },
      { fallback: 'recalcFailed', locked: true },
    )

  const handIn = () =>
    ask(
      'Submit',
      async () => {
        const { approval_required } = await submit<{ approval_required?: boolean }>(
          { type: 'aggregate_report', id, title: report.value.value?.title ?? '' },
          async () =>
            readRecord(
              (await apiRequest(path`/api/v1/aggregate-reports/${id}/submit-approval`, {
                method: 'POST',
                data: {},
              })) ?? {},
            ),
          async () => {
            const [now, { approval_status }] = await Promise.all([readReport(id), readApproval(id)])
            if (now?.status === 'archived') return { approval_required: false }
            return approval_status === 'pending' ? { approval_required: true } : undefined
          },
        )
        toast(t(approval_required === false ? 'submitArchived' : 'submitSuccess'), { icon: 'success' })
        await Promise.all([report.renew(), approval.renew()])
        void shown.history.renew()
      },
      { fallback: 'submitFailed' },
    )

  const deleted = useSureWrite<true>()
  const remove = () =>
    ask(
      'Delete',
      async () => {
        await deleted(
          'delete',
          async () => {
            await apiRequest(path`/api/v1/aggregate-reports/${id}`, { method: 'DELETE' })
            return true
          },
          async () => ((await readReport(id)) === null ? true : undefined),
        )
        isDeleted.value = true
        toast(t('deleteSuccess'), { icon: 'success' })
        page.later(timeToRead, () => void leave())
      },
      { fallback: 'deleteFailed', locked: true },
    )

  const pdf = usePdfExport(page.isTop)
  const exportPdf = () =>
    pdf.run({
      path: path`/api/v1/aggregate-reports/${id}/export` + '?format=pdf',
      title: t('exportPdf'),
      texts: {
        401: 'common.sessionExpired',
        403: 'aggregateReportMobile.noPermissionExport',
        404: 'aggregateReportMobile.pdfNotReady',
        other: 'aggregateReportMobile.exportFailed',
      },
    })

  /** What is due stands out: figures that are out of date are counted anew before anybody approves them. */
  const foot = computed(() => {
    const isStale = Boolean(report.value.value?.is_stale)
    const actions: FootAction[] = [
      {
        kind: 'plain',
        text: t('exportPdf'),
        icon: faFilePdf,
        busy: pdf.busy.value,
        busyText: t('exporting'),
        disabled: isDeleted.value,
        run: exportPdf,
      },
    ]
    const { recalc: mayRecalc, submit: maySubmit, delete: mayDelete } = rights.value
    const offer = (text: string, icon: typeof faRotate, isDue: boolean, run: () => unknown) =>
      actions.push({ kind: isDue ? 'main' : 'more', text, icon, run })
    if (maySubmit) offer(t('actionSubmit'), faPaperPlane, !(isStale && mayRecalc), handIn)
    if (mayRecalc) offer(t('actionRecalc'), faRotate, isStale, recalc)
    if (mayDelete) {
      actions.push({ kind: 'more', text: t('actionDelete'), icon: faTrashCan, danger: true, run: remove })
    }
    const outcome = isPending.value
      ? { text: t('lockedByApproval'), tone: 'warning' as const, icon: faLock }
      : null
    return { actions, outcome }
  })

  return { foot, status }
}
