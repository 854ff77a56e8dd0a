/** Problems found beside the checklist: those that the server has, those that wait on this phone, and a new one. */
import { computed, ref } from 'vue'
import { useBusy } from '@/composables/screen/busy'
import { useLoad } from '@/composables/reading/load'
import { pendingRows, sendOrQueue, type Sent } from '@/composables/writing/offline-queue'
import { photosText } from '@/composables/writing/photos'
import { useReload } from '@/composables/reading/reload'
import { usePage } from '@/platform/screens/pages'
import { path } from '@/utils/server/address'
import { apiRequest } from '@/utils/api'
import { failureText } from '@/utils/server/failure'
import { inFormWords } from '@/utils/server/request-error'
import { translate as t } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { MobileAuth } from '@/utils/mobile-auth'
import { readList } from '@/utils/server/replies'
import { showSizedToast } from '@/utils/text/sized-toast'
import type { InspectionCore } from '../screen'
import { log } from '../log'
import { useBegunFinding, type Begun } from './begun-finding'
import { findingBody, photosToSend, waitingFinding, type Finding } from './finding'

const addressOf = (orderId: string) => path`/api/v1/work-orders/${orderId}/additional-findings`

async function readFindings(orderId: string): Promise<Finding[]> {
  const reply = await MobileAuth.get(addressOf(orderId))
  // An odd reply has to count as a failed reading; taken as an empty list it would claim that
  // there are no findings.
  if (!Array.isArray(reply)) throw new Error('no list of findings')
  return reply as Finding[]
}

async function post(orderId: string, body: Record<string, unknown>): Promise<Finding> {
  const reply = await apiRequest<Partial<Finding> | null>(addressOf(orderId), { method: 'POST', data: body })
  if (!reply) throw new Error('no answer')
  // Rows are told apart by their id, so an answer without one gets an id from the clock.
  const finding_id = reply.finding_id || `local_${Date.now()}`
  // What was sent overrides what came back, and the id and the time override both.
  return { ...reply, ...body, finding_id, localTime: new Date().toISOString() }
}

export function useFindings({ current, addPart }: Pick<InspectionCore, 'current' | 'addPart'>) {
  const isOpen = ref(false)
  const { busy: submitting, run } = useBusy()
  const begun = useBegunFinding()
  // Leaving the page may be the last chance to write the draft, so it is stored at once.
  usePage('inspection').onHide(begun.keepNow)

  const shownId = () => current.value?.id ?? ''
  const saved = useLoad(() => readFindings(shownId()), { about: shownId })
  // The type has to be the one that `send` queues under, or waiting findings would not be found.
  const waiting = useLoad(() => pendingRows('extra_finding', [shownId()], waitingFinding), { about: shownId })
  // `how` concerns the server's list only; the queue is renewed either way.
  const read = (how: 'load' | 'renew') => Promise.all([saved[how](), waiting.renew()])
  const reloadable = { load: () => read('load'), renew: () => read('renew'), failed: saved.failed }
  useReload(reloadable, { onReturn: true })

  addPart('extraFindings', {
    // Only the server's findings go into the snapshot; the waiting ones are read from the queue
    // again.
    read: () => saved.value.value,
    show(kept) {
      // An empty list is kept knowledge too and is set as such; only without a snapshot are both
      // lists cleared, so that no rows of another order remain.
      if (kept) saved.set(kept as Finding[])
      else [saved, waiting].forEach((list) => list.clear())
    },
    load: reloadable.renew,
  })

  /** The answer may come when another order is on the screen. */
  function follow(orderId: string, result: Sent<Finding>): void {
    // Three outcomes: sent, refused, or kept on the phone. The last may carry `ending`, a promise
    // for a request that is still under way.
    if ('sent' in result) {
      const { sent } = result
      const left = photosText(result)
      if (left) showSizedToast(`${t('inspection.findingRecorded')} · ${left}`)
      else showSizedToast({ title: t('inspection.findingRecorded'), icon: 'success' })
      // The list may have been read again meanwhile and hold the finding already. With F-0 and F-1
      // there and F-1 sent, F-1 is taken out and added once.
      const others = saved.value.value?.filter((row) => row.finding_id !== sent.finding_id)
      // Beside findings that could not be read, the new one would look like the only one.
      if (others && orderId === shownId()) saved.set([...others, sent])
    } else if ('refused' in result) {
      log('finding refused:', orderId, result.refused)
      const names = {
        description: t('inspection.descriptionLabel'),
        severity: t('inspection.severityLabel'),
        category: t('inspection.categoryLabel'),
      }
      showSizedToast(failureText(inFormWords(result.refused, names), t('inspection.findingSubmitFailed')))
    } else {
      showSizedToast(t(result.ending ? 'inspection.findingStillSending' : 'inspection.savedOffline'))
      // Comes back here with the final outcome, for the same order, even if the screen shows
      // another by then.
      void result.ending?.then((ending) => follow(orderId, ending))
    }
    // A list that is missing or failed is read again along with the queue; otherwise the queue
    // alone is enough, as a sent finding was added above.
    void (saved.failed.value || !saved.value.value ? reloadable.renew() : waiting.renew())
  }

  async function submit(): Promise<void> {
    const writing = begun.current.value
    // Photos alone make a draft but not a finding: without a description nothing is sent.
    if (writing?.finding.description) await begun.send(writing, () => send(writing))
    else showSizedToast(t('inspection.enterDescription'))
  }

  async function send(writing: Begun): Promise<void> {
    const { finding, workOrder } = writing
    const id = workOrder.work_order_id
    // Filled when the body goes out, by which time the addresses of uploaded photos have come into
    // it.
    let sentPhotos: string[] = []
    const sendBody = (body: Record<string, unknown>) => {
      sentPhotos = readList(body.photo_urls)
      return post(id, body)
    }
    try {
      const result = await sendOrQueue(sendBody, {
        url: addressOf(id),
        body: findingBody(finding, workOrder.equipment_id),
        type: 'extra_finding',
        workOrderId: id,
        meta: { description: finding.description, equipment_name: workOrder.equipment_name },
        files: photosToSend(finding),
        fields: ['description', 'severity', 'category'],
        // From here on the queue owns the finding, and the draft has to go or it could be entered
        // twice.
        kept: () => begun.handOver(writing),
      })
      follow(id, result)
      if ('refused' in result) {
        // The server has them: changed and sent again, the finding needn't bring them a second time.
        if (sentPhotos.length === finding.photos.length) finding.photos = sentPhotos
        // Returns before the form is cleared and closed, so the user can change the finding and
        // send it again.
        return await begun.takeBack(writing)
      }
    } catch (error) {
      writeLog('error', 'pages/inspection', '[Inspection] finding neither sent nor kept:', id, error)
      // Here too the form stays open with its text, the only place that is sure to have it.
      return void showSizedToast(t('inspection.submitFailed'))
    }
    // Reached when the finding was sent and also when it was queued.
    begun.clear(writing)
    isOpen.value = false
  }

  return {
    rows: computed(() => [...(saved.value.value ?? []), ...(waiting.value.value ?? [])]),
    /** Nobody could ask: there may be more. */
    failed: computed(() => saved.failed.value && !saved.value.value),
    retry: () => void reloadable.load(),
    isOpen,
    submitting,
    finding: computed(() => begun.current.value?.finding),

    async openAddFinding(): Promise<void> {
      const inspection = current.value
      if (!inspection) return
      // The inspection's id replaces that of the order, so that the draft, the address and
      // `shownId` all go by the same one.
      await begun.open({ ...inspection.state.order, work_order_id: inspection.id })
      // Opens only once the stored draft has been read, so the form doesn't first appear empty or
      // with another order's finding.
      isOpen.value = true
    },
    submitFinding: () => run(submit),
  }
}

export type Findings = ReturnType<typeof useFindings>
