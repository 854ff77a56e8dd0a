/** What can be done about a report or a quotation: hand it in, delete it, read it as a file. */
import { readonly, ref } from 'vue'
import { submit } from '@/composables/approvals/actions'
import { confirm } from '@/composables/asking/confirm'
import { usePdfExport } from '@/composables/documents/export-pdf'
import { failureWords } from '@/composables/writing/failure-words'
import { useSureWrite } from '@/composables/writing/sure-write'
import { emit } from '@/platform/bus'
import type { Page } from '@/platform/screens/pages'
import { toast } from '@/platform/messages/toast'
import { apiRequest } from '@/utils/api'
import { translate } from '@/utils/i18n'
import { path, query } from '@/utils/server/address'
import { orGone, statusOf } from '@/utils/server/failure'
import { readRecord } from '@/utils/server/replies'
import { soon } from '@/utils/within'
import { isUnderWay, readApproval, type Paper } from './paper-approval'

interface PaperActions<T> {
  page: Page
  /** The namespace of its texts. */
  texts: string
  /** What it is called in a notice. */
  title(): string
  /** Null when the server has it no more. */
  read(): Promise<T | null>
  /** Where no approval is needed, it is in force as soon as it is handed in. */
  isInForce(paper: T): boolean
  /** The text key that tells it. */
  inForce: string
  /** Text keys by status. */
  refused: Record<'submit' | 'delete', Record<number, string>>
  /** Where the way leads once it is deleted, after so many ms to read that. */
  leave(): unknown
  timeToRead: number
  failed(what: string, error: unknown): void
}

export function usePaperActions<T>(paper: Paper, options: PaperActions<T>) {
  const { page, texts, title, read, isInForce, inForce, refused, leave, timeToRead, failed } = options
  const { type, resource, id } = paper
  const t = (key: string) => translate(`${texts}.${key}`)
  const address = path`/api/v1/${resource}/${id}`

  const acting = ref(false)
  /**
   * Asks first. A failure is told, and the question goes. Nobody has to stand in front of a silent server: the question
   * may be closed while it acts, and nothing else can be begun meanwhile. Answers whether it was done.
   */
  async function ask(
    action: string,
    act: () => Promise<unknown>,
    { refusals, fallback, danger }: { refusals: Record<number, string>; fallback: string; danger?: boolean },
  ): Promise<boolean> {
    if (acting.value) return false
    async function send(): Promise<boolean> {
      const say = failureWords()
      acting.value = true
      try {
        await act()
        return true
      } catch (error) {
        failed(action, error)
        const status = Object.fromEntries(Object.entries(refusals).map(([code, key]) => [code, t(key)]))
        // The server has other reasons for a conflict, too, and names them.
        const now = statusOf(error) === 409 && (await soon(readApproval(paper)))
        if (now && !isUnderWay(now)) delete status[409]
        toast(say(error, t(fallback), status))
        return false
      } finally {
        acting.value = false
      }
    }
    let work: Promise<boolean> | undefined
    await confirm({
      title: t(`action${action}`),
      message: t(`confirm${action}`),
      ok: t(`action${action}`),
      danger,
      leaveAtOnce: true,
      async run() {
        work = send()
        await work
        return true
      },
    })
    return work ?? false
  }

  const isDeleted = ref(false)
  const deletion = useSureWrite<true>()
  const pdf = usePdfExport(page.isTop)
  return {
    ask,
    acting,
    submit: () =>
      ask(
        'Submit',
        async () => {
          const { approval_required } = await submit<{ approval_required?: boolean }>(
            { type, id, title: title() },
            async () =>
              readRecord(
                (await apiRequest(`${address}/submit-approval`, { method: 'POST', data: {} })) ?? {},
              ),
            async () => {
              const [now, approval] = await Promise.all([read(), readApproval(paper)])
              if (isUnderWay(approval)) return { approval_required: true }
              return now && isInForce(now) ? { approval_required: false } : undefined
            },
          )
          toast(t(approval_required === false ? inForce : 'submitSuccess'), { icon: 'success' })
        },
        { refusals: refused.submit, fallback: 'submitFailed' },
      ),
    isDeleted: readonly(isDeleted),
    async remove(): Promise<void> {
      isDeleted.value = await ask(
        'Delete',
        async () => {
          await deletion(
            'delete',
            () => orGone(apiRequest(address, { method: 'DELETE' })),
            async () => ((await read()) === null ? true : undefined),
          )
          emit('paper-deleted', id)
          toast(t('deleteSuccess'), { icon: 'success' })
        },
        { refusals: refused.delete, fallback: 'deleteFailed', danger: true },
      )
      if (isDeleted.value) page.later(timeToRead, () => void leave())
    },
    exporting: pdf.busy,
    exportPdf: (name: string, params: Record<string, string> = {}) =>
      pdf.run({
        path: `${address}/export${query({ format: 'pdf', ...params })}`,
        title: t('exportPdf'),
        name,
        texts: {
          401: 'common.sessionExpired',
          403: `${texts}.noPermissionExport`,
          404: `${texts}.pdfNotReady`,
          other: `${texts}.exportFailed`,
        },
      }),
  }
}
