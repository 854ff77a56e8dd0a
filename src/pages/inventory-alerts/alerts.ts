/** The stock alerts of one tab, and what is done about them. */
import { computed, ref } from 'vue'
import { confirm, isOvertaken } from '@/composables/asking/confirm'
import { useConfirmed } from '@/composables/reading/confirmed'
import { usePagedList } from '@/composables/reading/paged-list'
import { useReload } from '@/composables/reading/reload'
import { useBusy } from '@/composables/screen/busy'
import { useSureWrite } from '@/composables/writing/sure-write'
import { failureWords } from '@/composables/writing/failure-words'
import * as pages from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { apiRequest } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { writeLog } from '@/utils/log'
import { can } from '@/utils/permissions'
import { path, query } from '@/utils/server/address'
import { statusOf } from '@/utils/server/failure'
import { firstText, readList } from '@/utils/server/replies'
import { newestFirst, readAlert, type LinkedRequest, type StockAlert } from './alert'

export const alertStates = ['active', 'processing', 'resolved', 'all'] as const
type AlertState = (typeof alertStates)[number]

const t = (key: string, params?: Record<string, unknown>) => translate(`inventoryAlerts.${key}`, params)
const log = (level: 'warn' | 'error', what: string, error: unknown) =>
  writeLog(level, 'pages/inventory-alerts', `[InventoryAlerts] ${what}:`, error)

const base = '/api/v1/inventory/alerts'
/**
 * The names are settled before the sorting, which needs createdAt as readAlert fills it.
 */
const readAlerts = async (status: AlertState) =>
  newestFirst(readList<object>(await apiRequest(base + query({ status }))).map(readAlert))

/** Outlives the screen: whoever leaves it before an answer comes doesn't make a second request. */
const write = useSureWrite<LinkedRequest | null>()

export const openRequest = (id: string) => pages.push('purchase-request', { id })

/**
 * Ties the list of the chosen state to the writes on its alerts. A write passes through ask, which
 * puts the question and tells the outcome, then through the shared write, and at last
 * confirmed.change enters the result in the list.
 */
export function useAlerts() {
  const state = ref<AlertState>('active')
  const confirmed = useConfirmed<StockAlert>(({ id }) => id)
  const list = usePagedList<StockAlert>({
    // Without an id the part stands in, which is '-' at worst, so the key is never empty.
    id: ({ id, partId }) => id || partId,
    about: () => state.value,
    kept: () => `stock alerts ${state.value}`,
    async load() {
      // Called before the request goes out, and what it returns is applied to the rows that
      // arrive; the order of the two matters, since a write may be confirmed in between.
      const upToDate = confirmed.asking()
      return { rows: upToDate(await readAlerts(state.value)), more: false }
    },
    failed: (error) => log('error', 'load', error),
  })
  void list.load()
  useReload(list, { lists: ['alerts', 'purchase-requests'], onReturn: true })

  const checking = useBusy()
  async function checkStock(): Promise<void> {
    // Without the permission the check is skipped silently; refresh still reads the list again.
    if (!can(['inventory:manage', 'spare_part:manage'])) return
    try {
      const reply = await apiRequest<object | null>(`${base}/check-all`, { method: 'POST' })
      if (!reply) return
      // The word completes the field's name: 'created' reads alerts_created. A count that wasn't
      // sent shows as 0.
      const count = (word: string) => firstText(reply, [`alerts_${word}`]) || 0
      const counts = { created: count('created'), updated: count('updated'), resolved: count('resolved') }
      toast(t('checkAllResult', counts), { duration: 3200 })
    } catch (error) {
      // No failure leaves this method, so refresh goes on to the list either way. A 403 isn't even
      // logged.
      if (statusOf(error) !== 403) log('warn', 'check', error)
    }
  }

  /** What became of an alert whose write nobody answered. */
  const find = async (id: string) => (await readAlerts('all')).find((alert) => alert.id === id)
  /** Asks first. The question stays for another try when the server refuses. Undefined when the user declined. */
  async function ask<T>(
    what: 'resolve' | 'createPr',
    { id, name }: Pick<StockAlert, 'id' | 'name'>,
    act: () => Promise<T>,
  ): Promise<T | undefined> {
    // Filled from within run, because the outcome of the write is known only there. It stays
    // undefined after a failure as well.
    let result: T | undefined
    await confirm({
      title: t(`card.${what}`),
      about: name,
      message: t(what === 'resolve' ? 'confirmResolve' : 'confirmCreatePr'),
      // Returns whether the question is done with: true after a success, and after a failure only
      // when somebody else has already settled the matter.
      async run() {
        const say = failureWords()
        try {
          result = await act()
          toast(t(`${what}Success`), { duration: 2500 })
          return true
        } catch (error) {
          log('error', what, error)
          toast(say(error, t(`${what}Failed`)), { duration: 2500 })
          return isOvertaken(error, async () => {
            // Looks among the alerts of all states, since one that was resolved meanwhile would be
            // missing from the active ones.
            const now = await find(id)
            // An alert that is gone or resolved leaves nothing to confirm. A linked request ends
            // only the question of buying: an alert with a request can still be resolved.
            return !now || now.status === 'resolved' || (what === 'createPr' && now.request !== null)
          })
        }
      },
    })
    return result
  }

  return {
    state,
    list,
    isRefused: computed(() => statusOf(list.error.value) === 403),
    /** The server looks through the whole stock, which takes its time. */
    checking: checking.busy,
    // The state changes before the load starts, because load and the list's own about and kept
    // read it.
    show(next: AlertState): void {
      state.value = next
      void list.load()
    },
    async refresh(): Promise<void> {
      await checking.run(async () => {
        // The check comes before the reading, so that the list shows what it created, updated or
        // resolved. While the list is still loading, the check is left out and only the list is
        // refreshed.
        if (!list.loading.value) await checkStock()
        await list.refresh()
      })
    },
    resolve: ({ id, name }: StockAlert) =>
      ask('resolve', { id, name }, async () => {
        // The last function finds out what became of a resolve without an answer. Null is a result
        // here and means done; undefined means that the alert isn't known to be resolved.
        await write(
          `resolve ${id}`,
          async () => {
            await apiRequest(path`/api/v1/inventory/alerts/${id}/resolve`, { method: 'PUT' })
            return null
          },
          async () => ((await find(id))?.status === 'resolved' ? null : undefined),
        )
        // Reached only when the write didn't fail, so a refused resolve leaves the row as it was.
        confirmed.change(list, id, { status: 'resolved' })
      }),
    async buy({ id, name }: StockAlert): Promise<void> {
      // Undefined when the user declined, and also when the question closed because a colleague
      // was first. In both cases no request is opened below.
      const request = await ask('createPr', { id, name }, async () => {
        const made = await write(
          `buy ${id}`,
          async () => {
            const reply = await apiRequest(path`/api/v1/inventory/alerts/${id}/create-pr`, { method: 'POST' })
            // The id may come under any of three names. The status isn't read from the reply: a
            // request just made is entered as a draft.
            return { id: firstText(reply, ['request_id', 'id', 'purchase_request_id']), status: 'draft' }
          },
          async () => (await find(id))?.request ?? undefined,
        )
        // Done before the page is opened, so that the card has its request even when the user has
        // moved on and nothing opens.
        confirmed.change(list, id, { request: made })
        return made
      })
      // Whoever has gone on meanwhile finds it on its card.
      if (request?.id && pages.top() === 'inventory-alerts') await openRequest(request.id)
    },
  }
}
