/** Aggregate reports and quotations. */
import type { AggregateReport, LocalFile, Quotation } from '@/types'
import { path, query } from '../address'
import { readPage, readRecord, type Page, type PageParams } from '../replies'
import { apiRequest, downloadWithRetry } from '../request'
import { buildApiUrl } from '@/utils/session/server-address'
import type { Body, Params, Reply } from './shared'

export interface PaperParams extends PageParams {
  status?: string
  customer_id?: string | null
  date_from?: string
  date_to?: string
}

export const getAggregateReports = async (params: PaperParams): Promise<Page<AggregateReport>> =>
  readPage(await apiRequest('/api/v1/aggregate-reports' + query(params)), params)

/** Null when the server answers nothing. */
export const getAggregateReport = async (id: string): Promise<AggregateReport | null> =>
  readRecord(await apiRequest(path`/api/v1/aggregate-reports/${id}`))

/** What was made; not every server tells it. */
export const createAggregateReport = async (data: Body): Promise<AggregateReport | null> =>
  readRecord(await apiRequest('/api/v1/aggregate-reports', { method: 'POST', data }))

/** What its inspections have found, all at once. */
export const getAggregateReportAbnormalItems = async <T = Reply>(
  id: string,
  params: Params = {},
): Promise<Page<T>> =>
  readPage(await apiRequest(path`/api/v1/aggregate-reports/${id}/abnormal-items` + query(params)), {})

export const getQuotations = async (params: PaperParams): Promise<Page<Quotation>> =>
  readPage(await apiRequest('/api/v1/quotations' + query(params)), params)

/** Null when the server answers nothing. */
export const getQuotation = async (id: string): Promise<Quotation | null> =>
  readRecord(
    await apiRequest(path`/api/v1/quotations/${id}` + query({ with_items: true, with_reports: true })),
  )

/** What was made; not every server tells it. */
export const createQuotation = async (data: Body): Promise<Quotation | null> =>
  readRecord(await apiRequest('/api/v1/quotations', { method: 'POST', data }))

/** With its items. A server may give the changed one another id. */
export const updateQuotation = async (id: string, data: Body): Promise<Quotation | null> =>
  readRecord(await apiRequest(path`/api/v1/quotations/${id}/full`, { method: 'PUT', data }))

export const updateQuotationItemAfterImages = async (quotationId: string, itemId: string, images: unknown) =>
  readRecord<Reply | null>(
    await apiRequest(path`/api/v1/quotations/${quotationId}/items/${itemId}/after-images`, {
      method: 'PATCH',
      data: { after_images: Array.isArray(images) ? images : [] },
    }),
  )

export const exportQuotationPdf = async (id: string, locale = 'zh-CN'): Promise<LocalFile> =>
  downloadWithRetry(buildApiUrl(path`/api/v1/quotations/${id}/export` + query({ format: 'pdf', locale })))
