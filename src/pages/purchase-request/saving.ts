/** Saves a purchase request once, however often the network fails. */
import { useSureWrite, type Tried } from '@/composables/writing/sure-write'
import type { Attempt } from '@/types'
import {
  createPurchaseRequest,
  getPurchaseRequest,
  getPurchaseRequests,
  updatePurchaseRequest,
} from '@/utils/api'
import { findArrived } from '@/utils/offline/arrival'
import { soon } from '@/utils/within'
import { formOf, isSaved, requestBody, type RequestBody } from './form'
import { merge } from './merge'

/** Kept with the form: whoever comes back later makes no second one either. */
export interface TriedRequest extends Tried {
  /** The new request that nobody has answered. */
  created?: RequestBody
  /** It has arrived after all: what was changed since then goes into it. */
  made?: string
}

export function useSaving(tried: TriedRequest) {
  const write = useSureWrite<string>(tried)

  /** An own request of that time with the same lines. The list may leave them out. */
  async function findCreated(attempt: Attempt): Promise<string | undefined> {
    const { created } = tried
    if (!created) return undefined
    const { rows } = await getPurchaseRequests({ page: 1, page_size: 20 })
    const alike = rows.filter((row) => findArrived([row], created, ['title', 'priority'], attempt))
    const whole = await Promise.all(
      alike.map((row) => (row.items ? row : getPurchaseRequest(row.request_id))),
    )
    return whole.find(
      (request) => request && isSaved({ ...request, ...created, items: request.items }, created),
    )?.request_id
  }

  const update = (id: string, body: RequestBody): Promise<string> =>
    write(
      `update ${id}`,
      async () => {
        // A server that only changes what it gets would leave an emptied remark as it was.
        await updatePurchaseRequest(id, { ...body, remark: body.remark ?? '' })
        return id
      },
      async () => {
        const request = await getPurchaseRequest(id)
        return request && isSaved(request, body) ? id : undefined
      },
    )

  return {
    update,
    /** Answers its id, '' when the server didn't tell it. */
    async create(body: RequestBody): Promise<string> {
      tried.made ??= await write.lookFor('create', findCreated)
      if (tried.made) return update(tried.made, body)
      tried.created = body
      return write('create', async () => (await createPurchaseRequest(body))?.request_id ?? '', findCreated)
    },
    /**
     * What is to be sent of a changed request, with what a colleague has changed in it since; null when it isn't to be
     * sent. `known`: as it was opened, and as it was sent from here.
     */
    async withOthers(id: string, own: RequestBody, known: readonly RequestBody[]) {
      // It only helps: without an answer, the write itself will tell.
      const now = await soon(getPurchaseRequest(id))
      if (!now) return { body: own, now }
      const body = await merge(requestBody(formOf(now, () => '')), own, known)
      return body && { body, now }
    },
  }
}
