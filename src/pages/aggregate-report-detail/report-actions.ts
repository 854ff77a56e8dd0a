/** What can be done about a report: count it anew, hand it in, delete it, read it as a file. */
import { faFilePdf, faPaperPlane, faRotate, faTrashCan } from '@fortawesome/free-solid-svg-icons'
import { computed } from 'vue'
import type { FootAction } from '@/components/base/OutcomeFoot.vue'
import { usePaperActions } from '@/components/paper-approval/paper-actions'
import { backOr } from '@/composables/screen/leave'
import { useSureWrite } from '@/composables/writing/sure-write'
import { replaceAll, type Page } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import type { AggregateReport } from '@/types'
import { apiRequest } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { can } from '@/utils/permissions'
import { path } from '@/utils/server/address'
import { firstText, readRecord } from '@/utils/server/replies'
import { RequestError } from '@/utils/server/request-error'
import { log, readReport, type ShownReport } from './shown-report'

const t = (key: string) => translate(`aggregateReportMobile.${key}`)

export const leave = () => backOr(() => replaceAll('aggregate-report'))

export function useReportActions(page: Page, shown: ShownReport) {
  const { id, report, approval } = shown
  // Names of texts by status. Deleting and recalculating share them; submitting has a text for 403
  // alone.
  const refusals = { 403: 'noPermission', 409: 'lockedByApproval' }
  const actions = usePaperActions(shown.paper, {
    page,
    texts: 'aggregateReportMobile',
    title: () => report.value.value?.title ?? '',
    read: () => readReport(id),
    isInForce: (now) => now.status === 'archived',
    inForce: 'submitArchived',
    refused: { submit: { 403: 'noPermission' }, delete: refusals },
    leave,
    timeToRead: 1200,
    failed: log,
  })

  const rights = computed(() => {
    const current = report.value.value
    // While an approval is under way even deleting is withheld, so the export is the one action
    // that remains.
    if (!current || approval.isUnderWay.value || actions.isDeleted.value) {
      return { recalc: false, submit: false, delete: false }
    }
    // An archived report can still be deleted, but neither counted anew nor submitted. An approved
    // one that isn't archived can be counted anew, but not submitted again.
    const isOpen = current.status !== 'archived'
    return {
      recalc: isOpen && can('aggregate_report:recalc'),
      submit: isOpen && approval.status.value !== 'approved' && can('aggregate_report:submit'),
      delete: can('aggregate_report:delete'),
    }
  })

  const recalculated = useSureWrite<AggregateReport>()
  const recalc = () =>
    actions.ask(
      'Recalc',
      async () => {
        // Has to be taken before the request goes out: afterwards nothing would tell an old count
        // from a new one.
        const before = JSON.stringify(report.value.value)
        // The first function sends the request, the second looks whether it has worked although no
        // good answer came. A report that was stale and no longer is differs from before and
        // counts as done; one that reads the same gives undefined, and the failure is told.
        const fresh = await recalculated(
          'recalculate',
          async () => {
            const address = path`/api/v1/aggregate-reports/${id}/recalculate`
            const reply = await apiRequest(address, { method: 'POST', data: {} })
            // An empty reply is no answer.
            if (!reply) throw new RequestError('')
            return readRecord<AggregateReport>(reply)
          },
          // What agrees with its orders has been counted, but maybe long ago.
          async () => {
            const now = await readReport(id)
            return now?.summary_json && !now.is_stale && JSON.stringify(now) !== before ? now : undefined
          },
        )
        // The new figures are shown at once. The findings belong to the old count and are read
        // again, but the message doesn't wait for them.
        report.set(fresh)
        void shown.findings.load()
        toast(t('recalcSuccess'), { icon: 'success' })
      },
      { refusals, fallback: 'recalcFailed' },
    )

  /** What is due stands out: figures that are out of date are counted anew before anybody approves them. */
  const foot = computed(() => {
    const isStale = Boolean(report.value.value?.is_stale)
    const offered: FootAction[] = [
      {
        kind: 'plain',
        text: t('exportPdf'),
        icon: faFilePdf,
        busy: actions.exporting.value,
        busyText: t('exporting'),
        disabled: actions.isDeleted.value,
        run: () => actions.exportPdf(firstText(report.value.value, ['title', 'report_code'])),
      },
    ]
    const { recalc: mayRecalc, submit: maySubmit, delete: mayDelete } = rights.value
    // What is due becomes the main button, the rest goes under "more". All of them are disabled
    // while one action is running.
    const offer = (text: string, icon: typeof faRotate, isDue: boolean, run: () => unknown) =>
      offered.push({ kind: isDue ? 'main' : 'more', text, icon, disabled: actions.acting.value, run })
    // Stale figures push submitting aside only for those who may count them anew. Without that
    // right, submitting stays the main button, as there would be none otherwise.
    if (maySubmit) offer(t('actionSubmit'), faPaperPlane, !(isStale && mayRecalc), actions.submit)
    if (mayRecalc) offer(t('actionRecalc'), faRotate, isStale, recalc)
    // Pushed directly, since offer() has no way to mark an action as dangerous.
    if (mayDelete) {
      offered.push({
        kind: 'more',
        text: t('actionDelete'),
        icon: faTrashCan,
        danger: true,
        disabled: actions.acting.value,
        run: actions.remove,
      })
    }
    return offered
  })

  return { foot }
}
