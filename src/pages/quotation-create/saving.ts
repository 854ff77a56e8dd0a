/** Saves a quotation once, however often the network fails. */
import { idOf, type Quotation } from '@/components/quotation/quotation'
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import { createQuotation, getQuotation, getQuotations, updateQuotation } from '@/utils/api'
import { isRefusal, statusOf } from '@/utils/server/failure'
import { soon } from '@/utils/within'
import { formOf, versionOf, type QuotationForm, type QuotationPayload } from './form'
import { merge } from './merge'

/** Kept with the form: whoever comes back later makes no second one either. */
export interface TriedQuotation extends Tried {
  /** The new quotation that nobody has answered, and those that were there before it. */
  created?: QuotationPayload
  before?: string[]
}

const days = ['period_start', 'period_end', 'quotation_date'] as const

const listed = async ({ customer_id }: QuotationPayload): Promise<Quotation[]> =>
  (await getQuotations({ page: 1, page_size: 50, customer_id })).rows

export const isAlike = (row: Quotation, body: Pick<QuotationPayload, (typeof days)[number] | 'items'>) =>
  days.every((field) => (row[field] || null) === body[field]) && Number(row.item_count) === body.items.length

export function useSaving(tried: TriedQuotation) {
  const write = useSureWrite<string>(tried)

  /** What the customer has now and hadn't before. */
  async function findCreated(): Promise<string | undefined> {
    const { created, before } = tried
    if (!created || !before) return undefined
    const rows = await listed(created)
    const found = rows.find((row) => !before.includes(idOf(row)) && isAlike(row, created))
    return found && idOf(found)
  }

  const update = (id: string, body: QuotationPayload): Promise<string> =>
    write(
      `update ${id}`,
      async () => idOf(await updateQuotation(id, body)) || id,
      async () => {
        const quotation = await getQuotation(id)
        return quotation && versionOf(quotation) === versionOf(body) ? id : undefined
      },
    )

  async function create(body: QuotationPayload): Promise<string> {
    const made = await write.lookFor('create', findCreated)
    // It has arrived after all, and what was changed since then goes into it.
    if (made) return update(made, body)
    tried.created = body
    tried.before = undefined
    return write(
      'create',
      async () => {
        tried.before = await listed(body).then(
          (rows) => rows.map(idOf),
          (error: unknown) => {
            if (isRefusal(statusOf(error))) return undefined
            throw error
          },
        )
        return idOf(await createQuotation(body))
      },
      findCreated,
    )
  }
  /**
   * What is to be sent of a changed quotation, with what a colleague has changed in it since; null when it isn't to be
   * sent. `known`: as it was opened, and as it was sent from here.
   */
  async function withOthers(
    id: string,
    bodyOf: (form: QuotationForm) => QuotationPayload,
    own: QuotationForm,
    known: readonly QuotationForm[],
  ): Promise<QuotationPayload | null> {
    // It only helps: without an answer, the write itself will tell.
    const now = await soon(getQuotation(id))
    return now ? merge(bodyOf(formOf(now)), bodyOf(own), known.map(bodyOf)) : bodyOf(own)
  }
  return { create, update, withOthers }
}
