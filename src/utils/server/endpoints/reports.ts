/** Aggregate reports and quotations. */
import type { LocalFile } from '@/types'
import { path, query } from '../address'
import { apiRequest, downloadWithRetry } from '../request'
import { buildApiUrl } from '@/utils/session/server-address'
import type { Params, RecordReply } from './replies'

export const getAggregateReport = async (id: string) =>
  apiRequest<RecordReply>(path`/api/v1/aggregate-reports/${id}`)

export const getAggregateReportAbnormalItems = async (id: string, params: Params = {}) =>
  apiRequest<RecordReply>(path`/api/v1/aggregate-reports/${id}/abnormal-items` + query(params))

export const getQuotation = async (id: string) =>
  apiRequest<RecordReply>(path`/api/v1/quotations/${id}` + query({ with_items: true, with_reports: true }))

export const updateQuotationItemAfterImages = async (quotationId: string, itemId: string, images: unknown) =>
  apiRequest<RecordReply>(path`/api/v1/quotations/${quotationId}/items/${itemId}/after-images`, {
    method: 'PATCH',
    data: { after_images: Array.isArray(images) ? images : [] },
  })

export const exportQuotationPdf = async (id: string, locale = 'zh-CN'): Promise<LocalFile> =>
  downloadWithRetry(buildApiUrl(path`/api/v1/quotations/${id}/export` + query({ format: 'pdf', locale })))
