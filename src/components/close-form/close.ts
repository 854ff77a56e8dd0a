/** How an order or a group is closed: with a reason, a remark, and photos that follow the close. */
import { ref, type Ref } from 'vue'
import { confirm } from '@/composables/asking/confirm'
import { useBusy, type Busy } from '@/composables/screen/busy'
import { sendOnce, useDraft } from '@/composables/writing/drafts'
import { sendNote } from '@/composables/writing/notes'
import { photosText, sendOrderPhotos } from '@/composables/writing/photos'
import { useSureWrite } from '@/composables/writing/sure-write'
import { failureWords } from '@/composables/writing/failure-words'
import { inOneTab } from '@/platform/storage/one-tab'
import { toast } from '@/platform/messages/toast'
import type { LocalFile, WorkOrder } from '@/types'
import { apiRequest } from '@/utils/api'
import { failureText, isRefusal, statusOf } from '@/utils/server/failure'
import { inFormWords } from '@/utils/server/request-error'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { currentOwner, isAtWork } from '@/utils/session/owner'
import { soon } from '@/utils/within'
import type { closeReason } from '@/vocabulary/order-forms'

export interface CloseEntry {
  reason: keyof typeof closeReason.words | null
  remark: string
  photos: LocalFile[]
}

export const mostPhotos = 5
const emptyClose = (): CloseEntry => ({ reason: null, remark: '', photos: [] })

/** What is missing, in the user's language; null when nothing is. */
function closeProblem({ reason, remark }: CloseEntry): string | null {
  if (!reason) return translate('workorderDetail.msg.closeReasonRequired')
  return reason === 'other' && !remark.trim() ? translate('workorderDetail.msg.closeRemarkRequired') : null
}

type Reply = Record<string, unknown> | null

export interface Closing<R> {
  /** The record that is closed. */
  id: string
  address: string
  body: object
  /** What to go on with once the server has closed it. */
  read(reply: Reply): R
  /** The orders that get reason, remark and photos. */
  orders: readonly string[]
  /** The same orders as they are once the record is closed, by whomever; undefined while it isn't. */
  closed(): Promise<readonly WorkOrder[] | undefined>
  /** What `read` would have answered, had the answer not been lost. */
  found(orders: readonly WorkOrder[]): R
  /** Whether fewer orders were left to close than the form showed. */
  isPartial?(result: R): boolean
  /** Tells the success, and shows it. */
  done(result: R): string
  failed: string
}

export const isStarted = ({ reason, remark, photos }: CloseEntry): boolean =>
  Boolean(reason || remark.trim() || photos.length)

/** What is kept of a form, by the record that is closed. */
export interface KeptClose {
  entry: CloseEntry
  /** The orders of a group that get it. */
  chosen: string[]
  /** It went out, and nobody has heard how that ended. */
  isSent?: boolean
}

/** Whether the order says that it was closed with this entry. */
export const saysSame = (
  { close_reason, close_remark }: WorkOrder,
  { reason, remark }: CloseEntry,
): boolean => close_reason === reason && String(close_remark ?? '').trim() === remark.trim()

/** The same, as far as the order tells. */
const isClosedAs = (order: WorkOrder, entry: CloseEntry) => !order.close_reason || saysSame(order, entry)

const t = (key: string) => translate(`workorderDetail.msg.${key}`)

/** As a note and as photos. False when the server refuses the note, which is told. */
export async function sendToOrders(
  orders: readonly string[],
  { text, photos = [] }: { text: string; photos?: LocalFile[] },
): Promise<boolean> {
  const notes = await Promise.all(text ? orders.map((order) => sendNote(order, text)) : [])
  const refused = notes.find((outcome) => 'refused' in outcome)
  if (refused) {
    const fallback = translate('workorderDetail.noteAddFailed')
    toast(failureText(refused.refused, fallback), { duration: 3000 })
    return false
  }
  const isWaiting = notes.some((outcome) => 'queued' in outcome)
  const added = isWaiting ? translate('workorderDetail.savedOffline') : t('addedToClosed')
  const left = photosText(await sendOrderPhotos(orders, photos))
  toast(left ? `${added} · ${left}` : added, { duration: 3000 })
  return true
}

/**
 * A colleague was faster, and what they entered holds. What was written and photographed here needn't get lost: it is
 * offered as a note and as photos of the order. Answers whether nothing is left in the form.
 */
export async function addToOrders(
  orders: readonly string[],
  entered: { text: string; photos?: LocalFile[] },
  { title, message }: { title: string; message: string },
): Promise<boolean> {
  if (!entered.text && !entered.photos?.length) {
    toast(title, { duration: 3000 })
    return true
  }
  if ((await confirm({ title, message, ok: t('addToClosed') })) === false) return false
  return sendToOrders(orders, entered)
}

const offerEntry = (orders: readonly string[], { remark, photos }: CloseEntry) =>
  addToOrders(
    orders,
    { text: remark.trim(), photos },
    { title: t('closedByOther'), message: t('closedByOtherAsk') },
  )

/**
 * Closes something, sends its photos, and tells what became of both. `working` is what else it must not overlap, `chosen`
 * the orders of a group.
 */
export function useClosing({ busy, run, whenFree }: Busy = useBusy(), chosen: Ref<string[]> = ref([])) {
  const entry = ref(emptyClose())
  /** Maybe before the app was closed. */
  let isSent = false
  /** The form closes: what still changes in it, such as the ticks of a group, isn't kept any more. */
  let isOver = false
  const draft = useDraft<KeptClose>({
    type: 'close',
    read: () => ({ entry: entry.value, chosen: chosen.value, isSent }),
    show(kept) {
      entry.value = kept.entry
      chosen.value = kept.chosen
      isSent = kept.isSent ?? false
    },
    isStarted: () => !isOver && isStarted(entry.value),
  })
  function forget(): void {
    isOver = true
    void draft.drop()
  }
  const write = useSureWrite<unknown>()

  async function send<R>(closing: Closing<R>): Promise<boolean> {
    const given = entry.value
    const owner = currentOwner()
    const say = failureWords()
    if (await draft.isTaken()) {
      const orders = await soon(closing.closed())
      // Another tab has sent the same form, with its photos.
      if (orders?.every((order) => isClosedAs(order, given))) {
        forget()
        toast(t('closed'))
        return true
      }
    }
    const wasSent = isSent
    isSent = true
    void draft.keep()
    const findOwn = async () => {
      const orders = await closing.closed()
      return orders?.every((order) => isClosedAs(order, given)) ? closing.found(orders) : undefined
    }
    let text: string
    let isPartial: boolean | undefined
    try {
      // It may take long: one that is given up too soon is told as failed, and its photos are never sent.
      const post = () =>
        apiRequest<Reply>(closing.address, { method: 'POST', data: closing.body, toItsEnd: true })
      const result = await write(closing.id, async () => closing.read(await post()), findOwn).catch(
        async (error: unknown) => {
          // One that went out before the app was closed may have arrived.
          const found = wasSent && isRefusal(statusOf(error)) ? await soon(findOwn()) : undefined
          if (found === undefined) throw error
          return found
        },
      )
      isPartial = closing.isPartial?.(result as R)
      text = closing.done(result as R)
    } catch (error) {
      writeLog('error', 'components/close-form', '[Close] 关闭失败:', closing.id, error)
      // Its owner finds it in the form again.
      if (!isAtWork(owner)) return false
      if (isRefusal(statusOf(error))) {
        isSent = false
        void draft.keep()
      }
      if (isRefusal(statusOf(error)) && (await soon(closing.closed()))) {
        const isDone = await offerEntry(closing.orders, given)
        if (isDone) forget()
        return isDone
      }
      const names = { close_reason: t('closeReasonLabel'), close_remark: t('closeRemarkLabel') }
      toast(say(inFormWords(error, names), closing.failed), { duration: 3000 })
      return false
    }
    // Those that a colleague had closed before got nothing of this form.
    const theirs = ((isPartial && (await soon(closing.closed()))) || [])
      .filter((order) => !isClosedAs(order, given))
      .map((order) => order.work_order_id)
    const own = closing.orders.filter((id) => !theirs.includes(id))
    // Once they wait on the phone the draft goes: they would be offered again.
    const left = photosText(await sendOrderPhotos(own, given.photos, null, owner, forget))
    if (isAtWork(owner)) {
      toast(left ? `${text} · ${left}` : text, left ? { duration: 4000 } : { icon: 'success' })
      if (theirs.length && (given.remark.trim() || given.photos.length)) await offerEntry(theirs, given)
    }
    forget()
    return true
  }

  return {
    entry,
    busy,
    whenFree,
    open(id: string): void {
      entry.value = emptyClose()
      isSent = isOver = false
      void draft.open(id)
    },
    /**
     * A closed order has no form any more. What is left of one, because the app was closed while it was sent, is offered
     * to the orders that it was for. `closed` is that of `Closing`; it gets those that were chosen in a group. Answers
     * whether something was left.
     */
    async offerLeft(
      id: string,
      closed: (chosen: readonly string[]) => Promise<readonly WorkOrder[] | undefined>,
    ): Promise<boolean> {
      const offer = async () => {
        isOver = false
        if (!(await draft.open(id))) return false
        const orders = await soon(closed(chosen.value))
        if (!orders?.length) return true
        const { photos } = entry.value
        const remark = entry.value.remark.trim()
        const isSaved = orders.every(({ close_remark }) => String(close_remark ?? '').trim() === remark)
        const text = isSaved ? '' : remark
        const texts = { title: t('closed'), message: t(text ? 'closedByOtherAsk' : 'closedPhotosAsk') }
        const ids = orders.map(({ work_order_id }) => work_order_id)
        if ((text || photos.length) && !(await addToOrders(ids, { text, photos }, texts))) return true
        entry.value = emptyClose()
        forget()
        return true
      }
      // After a start its photos may be on their way by themselves.
      return (await inOneTab(`send ${id}`, offer)) ?? false
    },
    /** Whether the order may have been closed by this form: a colleague's close may say the same. */
    hasSent: (order: WorkOrder): boolean => isSent && saysSame(order, entry.value),
    /** A colleague has closed it while the form was open. Answers whether nothing is left in it. */
    async giveWay(orders: readonly string[]): Promise<boolean> {
      const isDone = await offerEntry(orders, entry.value)
      if (isDone) forget()
      return isDone
    },
    /** Its user has closed the form: nothing of it stays. */
    cancel: forget,
    /** False when it isn't closed, undefined when something is missing or it is under way already. */
    async close<R>(closing: Closing<R>): Promise<boolean | undefined> {
      const problem = closeProblem(entry.value)
      if (problem) toast(problem)
      return problem ? undefined : run(() => sendOnce(closing.id, () => send(closing)))
    },
  }
}
