/** What can be done about the quotation that is shown, and by whom. */
import { faFilePdf, faPen, faPaperPlane, faTrashCan } from '@fortawesome/free-solid-svg-icons'
import { computed } from 'vue'
import type { FootAction } from '@/components/base/OutcomeFoot.vue'
import { usePaperActions } from '@/components/paper-approval/paper-actions'
import { backOr } from '@/composables/screen/leave'
import { mayHandIn } from '@/composables/writing/drafts'
import { push, redirect, type Page } from '@/platform/screens/pages'
import { getCurrentLocale, translate } from '@/utils/i18n'
import { can } from '@/utils/permissions'
import { firstText } from '@/utils/server/replies'
import { log, readQuotation, type ShownQuotation } from './shown-quotation'

const t = (key: string) => translate(`quotationView.${key}`)

export const leave = () => backOr(() => redirect('quotation'))

/**
 * usePaperActions carries out submitting, deleting and exporting; this adds when each is offered
 * and to whom. `foot` is computed, so the buttons follow the quotation, the approval and the
 * running action.
 */
export function useQuotationActions(page: Page, shown: ShownQuotation) {
  const { id, quotation, approval } = shown
  const actions = usePaperActions(
    { type: 'quotation', resource: 'quotations', id },
    {
      page,
      texts: 'quotationView',
      // A function, since the quotation is usually not there yet when this is set up.
      title: () => quotation.value.value?.title ?? '',
      read: () => readQuotation(id),
      isInForce: ({ status }) => status !== 'draft',
      inForce: 'submitApproved',
      refused: { submit: { 403: 'noPermissionSubmit' }, delete: { 403: 'noPermissionDelete' } },
      leave,
      timeToRead: 600,
      failed: log,
    },
  )
  const edit = () => push('quotation-create', { id })
  // The server decides while nobody knows how the approval stands.
  const isOpen = computed(
    () => quotation.value.value?.status === 'draft' && !approval.isUnderWay.value && !actions.isDeleted.value,
  )

  // The order of the offers matters: the kind of the export depends on what was listed before it.
  const foot = computed(() => {
    const list: FootAction[] = []
    // Without the right nothing is pushed, so the list holds only what this user may do.
    const offer = (right: string, action: FootAction) => can(`quotation:${right}`) && list.push(action)
    const exporting = actions.exporting.value
    const disabled = actions.acting.value
    if (isOpen.value) {
      offer('submit', {
        kind: 'main',
        text: t('actionSubmit'),
        icon: faPaperPlane,
        disabled,
        // Submits only if mayHandIn agrees; it gets `edit` as well, the way to the form.
        run: async () => (await mayHandIn('quotation', id, edit)) && actions.submit(),
      })
      offer('create', {
        kind: 'plain',
        text: t('actionEdit'),
        icon: faPen,
        disabled,
        run: edit,
      })
    }
    // An approved quotation has an empty list here, so the export is 'plain'. A draft with submit
    // and edit before it makes it 'more', until the export runs.
    offer('export', {
      // What is under way is seen.
      kind: list.length && !exporting ? 'more' : 'plain',
      text: t('exportPdf'),
      icon: faFilePdf,
      busy: exporting,
      busyText: t('exporting'),
      disabled: actions.isDeleted.value,
      // The title names the PDF, or else the code.
      run: () =>
        actions.exportPdf(firstText(quotation.value.value, ['title', 'quotation_code']), {
          locale: getCurrentLocale(),
        }),
    })
    // Asked a second time so that deleting comes after the export.
    if (isOpen.value) {
      offer('delete', {
        kind: 'more',
        text: t('actionDelete'),
        icon: faTrashCan,
        danger: true,
        disabled,
        run: actions.remove,
      })
    }
    return list
  })

  // Until the quotation is loaded its status counts as '', so no photos can be added.
  return {
    foot,
    /** Photos of the finished work. */
    mayAddPhotos: computed(
      () => ['approved', 'used'].includes(quotation.value.value?.status ?? '') && can('quotation:update'),
    ),
  }
}
