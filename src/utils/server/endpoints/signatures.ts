/*
 * Reads and stores the signatures for service days, each named by customer, technician and date.
 * The lists pass through `readRecord`, which takes the record out of its wrapper, and then
 * `readList` with the name of the field that holds the rows: 'groups', 'items' or 'cards'. A
 * single signature and the cards are asked for in the current locale, read anew at each call.
 */
import { path, query } from '../address'
import { getCurrentLocale } from '@/utils/i18n'
import { readList, readRecord, type PageParams } from '../replies'
import { apiRequest } from '../request'

/** A day's work of a technician for a customer. */
export interface ServiceDay {
  customer_id: string
  technician_id: string
  service_date: string
}

export interface PendingSignatureGroup extends ServiceDay {
  customer_name?: string
  technician_name?: string
  card_count?: number
  work_order_count?: number
}

export interface SignatureAbnormalItem {
  equipment_name?: string
  category_name?: string
  item_title?: string
  verdict?: string
}

/**
 * A card can stand for several work orders, so `work_order_ids` may hold more than one id.
 */
export interface SignatureWorkOrderCard {
  card_id: string
  title?: string
  equipment_name?: string
  is_group?: boolean
  is_paid?: boolean
  work_order_count?: number
  hierarchy_group_id?: string
  work_order_ids?: string[]
  primary_work_order_id?: string
  abnormal_items?: SignatureAbnormalItem[]
}

export interface ServiceSignatureRecord extends ServiceDay {
  signature_id: string
  customer_name?: string
  technician_name?: string
  signed_at?: string
  customer_signer_name?: string | null
  remarks?: string | null
  customer_signature_image_path?: string | null
  technician_signature_image_path?: string | null
  has_technician_signature?: boolean
  work_order_cards?: SignatureWorkOrderCard[]
}

/**
 * All four filter fields are required by type, but an empty text is dropped by `query` and then
 * doesn't filter.
 */
interface SignedFilter extends PageParams {
  date_from: string
  date_to: string
  customer_id: string
  technician_id: string
}

/** What was not signed again stays as it was on the server. */
export interface SignatureBody extends ServiceDay {
  customer_signer_name: string | null
  remarks: string | null
  /**
   * The type admits only true, so a body can't be built without asking to overwrite.
   */
  overwrite: true
  customer_signature_base64?: string
  technician_signature_base64?: string
}

/**
 * Written into addresses with a plain template. In a `path` template its slashes would be encoded,
 * which is why `getSignature` spells the address out.
 */
const root = '/api/v1/service-signatures'

export const getPendingSignatures = async () =>
  readList<PendingSignatureGroup>(readRecord(await apiRequest(`${root}/pending`)), ['groups'])

/**
 * The filter is spread last, so its page and size win over the defaults: `{ page: 2 }` asks for
 * page 2 with 50 rows. A `page` given as undefined also wins and then vanishes from the query.
 */
export const getSignatures = async (filter: SignedFilter) =>
  readList<ServiceSignatureRecord>(
    readRecord(await apiRequest(`${root}${query({ status: 'signed', page: 1, page_size: 50, ...filter })}`)),
    ['items'],
  )

export const getSignature = async (id: string) =>
  readRecord<ServiceSignatureRecord>(
    await apiRequest(path`/api/v1/service-signatures/${id}` + query({ locale: getCurrentLocale() })),
  )

/**
 * Picks out the three fields, so a larger record such as a `PendingSignatureGroup` can be passed
 * without its names and counts ending up in the address.
 */
export const getSignatureCards = async ({ customer_id, technician_id, service_date }: ServiceDay) =>
  readList<SignatureWorkOrderCard>(
    readRecord(
      await apiRequest(
        `${root}/work-order-cards${query({ customer_id, technician_id, service_date, locale: getCurrentLocale() })}`,
      ),
    ),
    ['cards'],
  )

/**
 * `success` is not looked at here: a reply of false or null still resolves, and the caller has to
 * check it.
 */
export const addSignature = (data: SignatureBody) =>
  apiRequest<{ success?: boolean; data?: unknown } | null>(root, { method: 'POST', data })
